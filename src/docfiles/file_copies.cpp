#include "docfiles/file_copies.h"

#include <algorithm>

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"

namespace {

/// Without its folder a document seems to have no files, and its row would go on without them.
bool isWithinReach(const QString& base) {
    return base.isEmpty() || attempt(
                                 "MoveFile:", [&] { (void)files::setToTransfer(base, files::Look::AsKnown); },
                                 ask::Icon::Exclamation);
}

}  // namespace

bool isCopyOf(const QString& file, const QString& original) {
    return files::exists(file) && files::exists(original) && files::same(original, file);
}

bool holdsOnlyCopies(const QString& target, const QString& source) {
    return areCopies(files::set(target, files::Look::AsKnown), source);
}

bool areCopies(const QStringList& files, const QString& source) {
    return std::ranges::all_of(
        files, [&](const QString& file) { return isCopyOf(file, source + fnGetFileExt(file)); });
}

QString copyToLookAt(const QString& file) {
    const QString copy = localFile("TEMP\\VIEW\\" + GetFileNameOfPath(file));
    files::createFolder(SplitPath(copy).folder);
    files::copy(file, copy);
    files::setReadOnly(copy, true);
    return copy;
}

QString unusedBase(const DocRecord& document, const QString& base) {
    QString name = base;
    for (int number = 2;
         !files::set(name, files::Look::AsKnown).isEmpty() || isNamedByAnother(document, name); ++number)
        name = base + '_' + QString::number(number);
    return name;
}

bool copyThenStore(const QString& source, const QString& target, const std::function<bool()>& store) {
    return isWithinReach(source) && duplicateSet(source, target, store);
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
