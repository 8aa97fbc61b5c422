#pragma once

#include <optional>

#include "platform/ask/ask.h"

class QWidget;

/// Choosing a document's file. The chooser has the box "View Selected", which shows each file in the File
/// View window while people browse.

/// The files of an application or an extension first, then all files.
[[nodiscard]] QString documentFileFilter(const QString& application, const QString& extension);

enum class FileView { AsLastTime, On };
/// No paths when the choice was cancelled.
[[nodiscard]] QStringList ChooseDocumentFiles(QWidget* owner, const ask::FileChoice& choice,
                                              FileView view = FileView::AsLastTime);

/// A file, and what a person says about it while choosing it.
struct ImportDetails {
    QString file;
    QString DWGNO, SHEETNO, REVDESCRIPTION, TITLE, ISSUE;
    /// The number doesn't end in the revision. The person has been told, and is to be asked again.
    bool invalid = false;
};
/// Starts from the given file, if there is one, and the given details. Nothing when cancelled.
[[nodiscard]] std::optional<ImportDetails> PickImportFile(QWidget* owner, const ImportDetails& given);
