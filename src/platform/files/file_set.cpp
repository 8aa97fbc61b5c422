#include "platform/files/file_set.h"

#include "platform/files/files.h"
#include "platform/values/values.h"

namespace {

/// Where the name begins in a path.
qsizetype nameOf(const QString& path) {
    return qMax(path.lastIndexOf('\\'), path.lastIndexOf('/')) + 1;
}

/// From each member to the same extension under the new base.
QList<files::Step> steps(const QString& base, const QString& newBase) {
    QList<files::Step> result;
    const QStringList members = files::set(base);
    for (const QString& member : members) result += {member, newBase + member.mid(base.size())};
    return result;
}

}  // namespace

QStringList files::set(const QString& base) {
    const qsizetype at = nameOf(base);
    const QString folder = base.left(at), name = base.mid(at);
    QStringList result;
    if (name.isEmpty()) return result;
    const QStringList candidates = list(folder, name + ".*");
    for (const QString& candidate : candidates) {
        const qsizetype dot = candidate.lastIndexOf('.');
        if (values::same(dot < 0 ? candidate : candidate.left(dot), name)) result += folder + candidate;
    }
    return result;
}

void files::copySet(const QString& base, const QString& newBase) {
    copyAll(steps(base, newBase));
}

void files::moveSet(const QString& base, const QString& newBase) {
    moveAll(steps(base, newBase));
}

void files::removeSet(const QString& base) {
    const QStringList members = set(base);
    for (const QString& member : members) remove(member);
}
