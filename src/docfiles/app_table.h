#pragma once

#include <QString>
#include <optional>

#include "platform/programs/command.h"

/// A row of AppsTable: a program that edits or views files of an extension on this workstation.
struct AppRecord {
    QString AppName, Ext, AppPath, AppRunfile, AppSuffix, CompressType, AppViewer, Export, Import, Plot, Type;
    QString Workflow, IssueCommand, TemplateExt, EditInPlace;
    bool IssueInPlace = false, EmbedText = false;
    qint32 BackColour = 0;
};

/// The row of an application for a use ("EDIT" or "VIEW"), else that of the extension. Nothing, too, when
/// the table can't be read.
[[nodiscard]] std::optional<AppRecord> ReadAppsEntry(const QString& name, const QString& extension,
                                                     const QString& use);
/// The application's first row, whatever its use; an empty record when it has none.
[[nodiscard]] AppRecord ReadAppRecord(const QString& name);
[[nodiscard]] QString GetAppPlotCommand(const QString& name);

/// What opens a file in the application. A row that names no program leaves the choice to the operating
/// system; nothing when that knows none either.
[[nodiscard]] std::optional<programs::Command> commandFor(const AppRecord& application, const QString& file);
/// Whether this workstation has the application for files of that type, or the person agrees: some run a file
/// of another type as commands, and anybody at the office can write into the register what opens a document.
[[nodiscard]] bool mayOpen(const AppRecord& application, const QString& extension);
/// The same for what the operating system opens such files with.
[[nodiscard]] bool mayOpenAssociated(const QString& extension);
/// The same for a utility of the application that is to work on such a file.
[[nodiscard]] bool mayRunUtility(const AppRecord& application, const QString& extension);
/// And for one that converts it, which applications may have for their own files.
[[nodiscard]] bool mayConvert(const QString& utility, const QString& extension);
/// Says what to install so that files of an extension can be opened.
[[nodiscard]] QString installAdvice(const QString& extension);
