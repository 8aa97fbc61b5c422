#include "transmittals/inbound/unlisted_files.h"

#include <QSet>

#include "docfiles/incoming_files.h"
#include "foundation/paths.h"
#include "lifecycle/create/arriving_files.h"
#include "platform/files/files.h"

QHash<QString, QStringList> unlistedFiles(const QList<ImportFileRecord>& rows) {
    QSet<QString> folders, listed;
    QHash<QString, QStringList> others;  // by their path without a type
    for (const ImportFileRecord& row : rows) {
        folders += row.PATH;
        listed += row.file().toUpper();
        others[RemoveExtension(row.file()).toUpper()];
    }
    for (const QString& folder : std::as_const(folders))
        for (const QString& name : files::list(folder)) {
            const QString path = fnAddBackslash(folder) + name;
            const auto beside = others.find(RemoveExtension(path).toUpper());
            // It may have to be read. There may be thousands of others, on a share.
            if (beside != others.end() && !listed.contains(path.toUpper()) && isWorthTelling(path))
                *beside += path;
        }
    QHash<QString, QStringList> found;
    for (const ImportFileRecord& row : rows)
        for (const QString& path : others.value(RemoveExtension(row.file()).toUpper()))
            if (comesUnchosen(row.file(), path)) found[row.StagingKey] += nameToShow(path);
    return found;
}
