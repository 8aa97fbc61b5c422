#include "docfiles/orphans.h"

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "platform/ask/ask.h"
#include "platform/files/file_set.h"

QString moveToOrphans(const QString& name, const QString& base, const QStringList& paths) {
    const QString folder = localFile("Orphans");
    files::createFolder(folder);
    const QString target = freeBase(files::inside(folder, files::cleanName(name)));
    Transfer transfer{.move = true};
    for (const QString& file : paths) transfer.steps.append({file, target + file.mid(base.size())});
    return transferFiles(transfer) ? target : QString();
}

bool mayTakeOverName(const QString& base, const DocRecord& taker) {
    const QStringList left = files::set(base);
    if (left.isEmpty()) return true;
    if (isNamedByAnother(taker, base)) return false;
    Displaymes({});
    if (!ask::confirmed(
            "Files of this name lie there already, and no document of this data set has them:\r\n\r\n" +
                left.join("\r\n") +
                "\r\n\r\nSomebody may have been cut off while he registered a document. Move them to "
                "the Orphans folder of this computer, and go on ?",
            ask::Icon::Exclamation, ask::productName, 2))
        return false;
    return !moveToOrphans(GetFileNameOfPath(base), base, left).isEmpty();
}
