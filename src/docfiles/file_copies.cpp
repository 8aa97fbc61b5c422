#include "docfiles/file_copies.h"

#include <algorithm>

#include "docfiles/file_moves.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/read.h"

namespace {

/// Without its folder a document seems to have no files, and its row would go on without them.
bool isWithinReach(const QString& base) {
    return base.isEmpty() ||
           attempt(
               "MoveFile:", [&] { (void)files::setToTransfer(base); }, ask::Icon::Exclamation);
}

}  // namespace

bool isNamedByAnother(const DocRecord& document, const QString& base) {
    const DocKey key = GetDocKey(document);
    const BorrowedTable documents("NEWMAIN", registerKey(key.DBSOURCE));
    return documents
        ->read("SELECT 1 FROM " + documents.quoted() +
                   " WHERE [FILEDESC] = ? AND NOT ([DWGNO] = ? AND [SHEETNO] = ?)",
               {base, key.DWGNO, key.SHEETNO})
        .next();
}

bool holdsOnlyCopies(const QString& target, const QString& source) {
    return std::ranges::all_of(files::set(target), [&](const QString& file) {
        const QString original = source + fnGetFileExt(file);
        return files::exists(original) && files::size(original) == files::size(file) &&
               files::read(original) == files::read(file);
    });
}

bool copyThenStore(const QString& source, const QString& target, const std::function<bool()>& store) {
    if (!isWithinReach(source)) return false;
    const QStringList before = files::set(target);
    if (!attempt("MoveFile:", [&] { files::createFolder(SplitPath(target).folder); }) ||
        !MoveFile(source, target))
        return false;
    if (store()) return true;
    for (const QString& copy : files::set(target))
        if (!before.contains(copy))
            quietly([&] {
                files::setReadOnly(copy, false);
                files::remove(copy);
            });
    return false;
}

bool moveThenStore(const DocRecord& document, const QString& target, const std::function<bool()>& store) {
    const QString source = fnSafeTrim(document.FILEDESC);
    if (source.isEmpty()) return store();
    if (isNamedByAnother(document, source)) return copyThenStore(source, target, store);
    return isWithinReach(source) && relocateSet(source, target, store);
}

void setFileBase(DocRecord& document, const QString& base) {
    document.FILEDESC = base;
    document.DWGFILE = base + fnSafeTrim(document.EXT);
}
