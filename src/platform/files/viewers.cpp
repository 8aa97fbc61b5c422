#include "platform/files/viewers.h"

#include <QFileInfo>

#include "platform/files/disk.h"
#include "platform/files/files.h"

namespace {

const QString ending = QStringLiteral(".seen.part");

/// One that a killed program has left goes after a day, like all that is on its way.
bool isViewed(const QFileInfo& file) {
    const QString withoutChance = disk::temporaryName(file.filePath()).section('.', 0, -3);
    const QString start = withoutChance.section('/', -1) + '.';
    bool whole = false;
    const QStringList names = disk::namesIn(file.path(), whole);
    return std::ranges::any_of(
        names, [&](const QString& name) { return name.startsWith(start) && name.endsWith(ending); });
}

}  // namespace

QString files::beginViewing(const QString& path) {
    const QFileInfo file(native(path));
    if (readOnly(path) && !isViewed(file)) return {};
    const QString mark = disk::temporaryName(file.filePath()).chopped(5) + ending;
    // Where nothing new can be stored, others can't keep the file read-only either.
    if (QFile made(mark); made.open(QFile::WriteOnly | QFile::NewOnly)) made.close();
    return system(mark);
}

bool files::endViewing(const QString& path, const QString& mark) {
    QFile::remove(native(mark));
    return !isViewed(QFileInfo(native(path)));
}
