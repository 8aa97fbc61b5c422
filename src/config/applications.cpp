#include "config/applications.h"

#include "config/settings_row.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"

namespace {

/// The first column of each row that is not blank, once.
QStringList listed(const QString& what, QStringList entries, const QString& statement,
                   const QVariantList& values = {}) {
    attempt("Error Loading " + what + " ", [&] {
        auto row = desktopDb().read(statement, values);
        while (row.next())
            if (const QString entry = fnSafeTrim(row.text(0));
                !entry.isEmpty() && !entries.contains(entry, Qt::CaseInsensitive))
                entries.append(entry);
    });
    return entries;
}

/// A column of the first application whose key has a value; an invalid value when there is none.
QVariant ofApplication(const QString& column, const QString& key, const QString& value) {
    auto row = desktopDb().read("SELECT [" + column + "] FROM [AppsTable] WHERE [" + key + "] = ?",
                                {fnSafeTrim(value)});
    return row.next() ? QVariant(fnSafeTrim(row.text(0))) : QVariant();
}

std::optional<QString> textOf(const QString& application, const QString& column) {
    const QVariant text = ofApplication(column, "APPNAME", application);
    return text.isValid() ? std::optional(text.toString()) : std::nullopt;
}

}  // namespace

QStringList LoadAppList(const QString& type) {
    return listed("Applications", {}, "SELECT [APPNAME] FROM [AppsTable] WHERE [TYPE] = ? ORDER BY [APPNAME]",
                  {type});
}

QStringList LoadAppExtList(const QString& type) {
    const bool both = type == "BOTH";
    return listed(
        "Extensions", {},
        QString("SELECT [EXT] FROM [AppsTable]") + (both ? "" : " WHERE [TYPE] = ?") + " ORDER BY [EXT]",
        both ? QVariantList() : QVariantList{type});
}

QStringList LoadUtilityList() {
    return listed("Utilities", {"INTERNAL"}, "SELECT [NAME] FROM [UTILITY] ORDER BY [NAME]");
}

QStringList LoadCompressUtilityList() {
    return listed("Utilities", {"INTERNAL"},
                  "SELECT [NAME] FROM [UTILITY] WHERE [COMPRESSION] <> 0 ORDER BY [NAME]");
}

std::optional<QString> GetAppExt(const QString& application) {
    return textOf(application, "EXT");
}

std::optional<QString> GetAppCompressType(const QString& application) {
    return textOf(application, "COMPRESSTYPE");
}

QColor GetAppBackColour(const QString& application, const QString& extension) {
    const qint64 stored = (application.isEmpty() ? ofApplication("BACKCOLOUR", "EXT", extension)
                                                 : ofApplication("BACKCOLOUR", "APPNAME", application))
                              .toLongLong();
    return stored == 0 ? Qt::white : colourOf(stored, Qt::white);
}

QString BuildAppFileFilter() {
    QStringList items;
    attempt("Error Loading Search String", [&] {
        auto row = desktopDb().read("SELECT [APPNAME],[EXT] FROM [AppsTable] ORDER BY [APPNAME]");
        while (row.next()) {
            const QString extension = row.text(1).trimmed();
            items.append(row.text(0).trimmed() + "(*" + extension + ")|*" + extension);
        }
    });
    return items.join('|');
}
