#include "docfiles/app_table.h"

#include <QHash>

#include "config/doc_value.h"
#include "docfiles/state.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/programs/associations.h"
#include "platform/values/values.h"

namespace {

/// Older tables lack some columns; whether people are told of each depends on the caller.
std::optional<AppRecord> firstRow(const QString& condition, const database::Values& values, int& missing) {
    auto row = desktopDb().read("SELECT * FROM [AppsTable] WHERE " + condition, values);
    if (!row.next()) return {};
    const auto optional = [&](QStringView name) { return row.has(name) ? row.value(name) : QVariant(); };
    const auto expected = [&](QStringView name) {
        missing += row.has(name) ? 0 : 1;
        return optional(name).toString().trimmed();
    };
    return AppRecord{.AppName = expected(u"APPNAME"),
                     .Ext = expected(u"EXT"),
                     .AppPath = expected(u"AppPath"),
                     .AppRunfile = expected(u"AppRunfile"),
                     // A blank in front parts the switches from the file's name.
                     .AppSuffix = expected(u"AppSuffix").isEmpty() ? QString() : row.text(u"AppSuffix"),
                     .CompressType = expected(u"CompressType"),
                     .AppViewer = expected(u"AppViewer"),
                     .Export = expected(u"Export"),
                     .Import = expected(u"Import"),
                     .Plot = optional(u"Plot").toString().trimmed(),
                     .Type = expected(u"TYPE"),
                     .Workflow = expected(u"Workflow"),
                     .IssueCommand = optional(u"IssueCommand").toString().trimmed(),
                     .TemplateExt = optional(u"TemplateExt").toString().trimmed(),
                     .EditInPlace = optional(u"EditInPlace").toString(),
                     .IssueInPlace = optional(u"IssueInPlace").toBool(),
                     .EmbedText = optional(u"EmbedText").toBool(),
                     .BackColour = expected(u"BackColour").toInt()};
}

/// Asks once for each application and type. Whoever has named the type could have written another question
/// there, with this one far below it.
bool isTrusted(const QString& application, const QString& extension, const QString& why) {
    const std::pair kind(application.toUpper(), extension.toUpper());
    if (glb_TrustedApplications.contains(kind)) return true;
    if (!ask::confirmed(inOneLine(why) +
                            "\r\n\r\nDo you trust this document, and all others of its type until you close "
                            "Vellumark ?",
                        ask::Icon::Exclamation, ask::productName, 2))
        return false;
    glb_TrustedApplications.insert(kind);
    return true;
}

}  // namespace

std::optional<AppRecord> ReadAppsEntry(const QString& name, const QString& extension, const QString& use) {
    std::optional<AppRecord> found;
    int missing = 0;
    quietly([&] {
        found = firstRow("[APPNAME] = ? AND [TYPE] = ?", {name, use}, missing);
        if (found)
            found->AppName = name;
        else
            found = firstRow("[EXT] = ? AND [TYPE] = ?", {extension, use}, missing);
    });
    for (; missing > 0; --missing)
        ask::message(
            "A field is missing from your AppsTable\r\nContact Corvane for an update script\r\n"
            "It is OK to continue",
            ask::Icon::Information);
    return found;
}

AppRecord ReadAppRecord(const QString& name) {
    int missing = 0;
    return firstRow("[APPNAME] = ?", {name}, missing).value_or(AppRecord());
}

QString GetAppPlotCommand(const QString& name) {
    return ReadAppRecord(name).Plot;
}

std::optional<programs::Command> commandFor(const AppRecord& application, const QString& file) {
    if (application.AppRunfile.isEmpty()) {
        const auto associated = programs::associated(file);
        return associated ? std::optional(associated->command.opening(file)) : std::nullopt;
    }
    programs::Command command = programs::Command::of("\"program\" %1" + application.AppSuffix);
    command.program = (application.AppPath.isEmpty() ? QString() : fnAddBackslash(application.AppPath)) +
                      application.AppRunfile;
    return command.with("%1", file);
}

bool mayOpen(const AppRecord& application, const QString& extension) {
    const bool isSetUp = !application.AppRunfile.isEmpty() || values::same(application.Ext, extension);
    return isSetUp ? mayRunUtility(application, extension) : mayOpenAssociated(extension);
}

bool mayOpenAssociated(const QString& extension) {
    const auto associated = programs::associated(extension);
    return !associated || programs::isOnlyShown(extension) ||
           isTrusted(associated->name, extension,
                     associated->name + " opens " + extension + " files, and might run what is in one.");
}

bool mayRunUtility(const AppRecord& application, const QString& extension) {
    if (values::same(application.Ext, extension)) return true;
    // One viewer may do for the documents of several applications.
    const auto listed =
        desktopDb().value("SELECT 1 FROM [AppsTable] WHERE [EXT] = ? AND ([APPNAME] = ? OR [AppViewer] = ?)",
                          {extension, application.AppName, application.AppName});
    return listed.isValid() || isTrusted(application.AppName, extension,
                                         "On this computer, " + application.AppName + " is not set up for " +
                                             extension + " files. It might run what is in one.");
}

bool mayConvert(const QString& utility, const QString& extension) {
    AppRecord owner{.AppName = utility};
    auto row = desktopDb().read(
        "SELECT [APPNAME],[EXT] FROM [AppsTable] "
        "WHERE [Plot] = ? OR [IssueCommand] = ? OR [CompressType] = ?",
        {utility, utility, utility});
    while (row.next()) {
        if (values::same(row.text(1).trimmed(), extension)) return true;
        owner = {.AppName = row.text(0).trimmed(), .Ext = row.text(1).trimmed()};
    }
    if (owner.Ext.isEmpty())
        owner.Ext = desktopDb()
                        .value("SELECT [InputType] FROM [UTILITY] WHERE [NAME] = ?", {utility})
                        .toString()
                        .trimmed();
    return owner.Ext.isEmpty() || mayRunUtility(owner, extension);
}

QString installAdvice(const QString& extension) {
    static const QHash<QString, QString> examples = {
        {".TXT", "Mousepad"}, {".DXF", "LibreCAD"}, {".SVG", "Inkscape"}, {".PDF", "LibreOffice Draw"},
        {".PNG", "GIMP"},     {".JPG", "GIMP"},     {".TIF", "GIMP"}};
    const QString example = examples.value(extension.toUpper());
    return "Install a program that opens " + extension.toUpper() + " files" +
           (example.isEmpty() ? QString() : ", such as " + example) + ", and try again.";
}
