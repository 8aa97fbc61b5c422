#include <QDirIterator>
#include <QFileInfo>
#include <QHash>
#include <QMap>
#include <QSet>
#include <QThread>
#include <list>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/held.h"
#include "platform/files/incoming.h"
#include "platform/files/links.h"
#include "platform/files/own_settings.h"
#include "platform/files/read_only.h"
#include "platform/files/swap_journal.h"
#include "platform/values/failure.h"

namespace {

void removeAlsoReadOnly(const QString& nativePath) {
    try {
        disk::remove(nativePath);
    } catch (const Failure&) {
        const QString path = files::system(nativePath);
        if (!files::exists(path) || !files::readOnly(path)) throw;
        // Only the file's owner can do this, and only some machines ask for it.
        files::setReadOnly(path, false);
        disk::remove(nativePath);
    }
}

/// A source that has left its place: gone for good after go(), back again without it. Where it can't come
/// back, because its drive went away, its copy stays.
class Leaving {
public:
    Leaving(const QString& path, const QByteArray& copied, Incoming& copy)
        : m_path(path), m_temporary(disk::temporaryName(path)), m_copy(copy) {
        disk::rename(m_path, m_temporary);
        if (disk::identity(m_temporary) == copied) return;
        putBack();
        throw Failure("The file was changed while it was being moved: " + files::system(path),
                      failures::permissionDenied);
    }
    ~Leaving() {
        if (!m_gone) putBack();
    }
    Leaving(const Leaving&) = delete;
    Leaving& operator=(const Leaving&) = delete;

    void go() {
        m_gone = true;
        const own_settings::Writing temporary;
        try {
            removeAlsoReadOnly(m_temporary);
        } catch (const Failure&) {
            // It stays under its temporary name.
        }
    }

private:
    void putBack() {
        if (!disk::renameIfFree(m_temporary, m_path)) m_copy.keep();
    }

    QString m_path, m_temporary;
    Incoming& m_copy;
    bool m_gone = false;
};

struct Work {
    QString from, to;
    QByteArray source;  ///< the identity of what is copied
    bool leadsBack = false;
};

/// Steps between places on the machine, less those that lead from a file to itself. A link to it is no copy:
/// whoever may write to a share could put one there, and have people delete their only file.
QList<Work> plan(const QList<files::Step>& places, bool move) {
    QList<Work> result;
    QHash<QString, QString> targets;
    for (const files::Step& place : places) {
        Work work{place.from, place.to, disk::identity(place.from)};
        if (work.source.isEmpty() || !QFileInfo(work.from).isFile()) disk::fail(work.from);
        if (const QString other = targets.value(work.to); !other.isEmpty())
            throw Failure("Two files would become " + files::system(work.to) +
                              "\r\nRename or delete one of them:\r\n" + files::system(other) + "\r\n" +
                              files::system(work.from),
                          failures::invalidArgument);
        targets.insert(work.to, work.from);
        const bool isSame = work.source == disk::identity(work.to);
        const auto isLink = [](const QString& path) { return QFileInfo(path).isSymLink(); };
        work.leadsBack = isSame && !move && isLink(work.to) && !isLink(work.from);
        if (!isSame || work.leadsBack) result += work;
    }
    return result;
}

/// What doesn't fit would fill the disk for everybody before it fails: a file of a few bytes can claim to
/// hold more than any disk.
void expectRoom(const QList<Work>& plan) {
    constexpr qint64 large = 100 << 20;
    for (const Work& work : plan)
        if (const QFileInfo source(work.from); source.size() >= large)
            disk::expectRoom(QFileInfo(work.to).path(), {quint64(source.size())}, files::system(work.from));
}

/// A program that only looks a file over has closed it a moment later; one that people work in has not.
void expectFree(const QList<files::Step>& steps) {
    QStringList sources;
    for (const files::Step& step : steps) sources += step.from;
    for (int looks = 5; looks > 0; --looks) {
        const QString held = files::held(sources);
        if (held.isEmpty()) return;
        if (looks == 1)
            throw Failure("Another program has the file open: " + held, failures::permissionDenied);
        QThread::msleep(100);
    }
}

using Release = std::function<void(const QString&, files::Taking)>;

/// Those who keep files open.
struct Holders {
    std::mutex lock;
    std::vector<std::weak_ptr<Release>> all;

    static Holders& get() {
        static Holders& holders = *new Holders;  // files are given back at the program's very end
        return holders;
    }
    std::vector<std::weak_ptr<Release>> now() {
        const std::lock_guard held(lock);
        std::erase_if(all, [](const auto& holder) { return holder.expired(); });
        return all;
    }
};

void take(const QString& nativePath, files::Taking taking) {
    for (const auto& holder : Holders::get().now())
        if (const auto release = holder.lock()) (*release)(nativePath, taking);
}

void swapIn(const std::vector<std::unique_ptr<Incoming>>& arriving) {
    QMap<QString, QList<SwapJournal::Swap>> sets;
    for (const auto& file : arriving)
        sets[SwapJournal::pathFor(file->target())].append({file->temporary(), file->target()});
    std::list<SwapJournal> journals;
    for (const auto& set : std::as_const(sets))
        if (set.size() > 1) journals.emplace_back(set);
    for (const auto& file : arriving) file->swapIn();
}

void transfer(const QList<files::Step>& steps, bool move, const QDateTime& latest = {}) {
    QList<files::Step> places;
    for (const files::Step& step : steps) places += {files::native(step.from), files::native(step.to)};
    for (const auto& [from, to] : std::as_const(places)) {
        take(from, move ? files::Taking::Changed : files::Taking::Read);
        take(to, files::Taking::Changed);
        for (const QString& path : {from, to}) SwapJournal::finish(SwapJournal::pathFor(path));
    }
    const QList<Work> plan = ::plan(places, move);
    if (move) expectFree(steps);
    expectRoom(plan);
    std::vector<std::unique_ptr<Incoming>> arriving;
    QSet<QString> folders, targets;
    for (const Work& work : plan) {
        arriving.push_back(work.leadsBack ? Incoming::insteadOfLink(work.to)
                                          : std::make_unique<Incoming>(work.to));
        arriving.back()->copyFrom(work.from, latest);
        folders.insert(QFileInfo(work.to).path());
        targets.insert(work.to);
    }
    if (move || plan.size() > 1)
        for (const auto& file : arriving) file->holdOld();
    swapIn(arriving);
    for (const QString& folder : folders) disk::flushFolder(folder);

    std::vector<std::unique_ptr<Leaving>> leaving;
    if (move)
        for (qsizetype i = 0; i < plan.size(); ++i)
            if (!targets.contains(plan[i].from))
                leaving.push_back(
                    std::make_unique<Leaving>(plan[i].from, plan[i].source, *arriving[size_t(i)]));
    for (const auto& file : arriving) file->keep();
    for (const auto& file : leaving) file->go();
}

}  // namespace

std::shared_ptr<void> files::onTaking(Release release) {
    const auto holder = std::make_shared<Release>(std::move(release));
    const std::lock_guard held(Holders::get().lock);
    Holders::get().all.push_back(holder);
    return holder;
}

void files::handOver(const QString& path) {
    take(native(path), Taking::Changed);
}

void files::remove(const QString& path) {
    if (readOnly(path)) throw Failure("Permission denied: " + path, failures::permissionDenied);
    removeReadOnly(path);
}

void files::removeReadOnly(const QString& path) {
    const QString place = native(path);
    take(place, Taking::Changed);
    removeAlsoReadOnly(place);
}

void files::fillLinksTo(const QStringList& paths) {
    QStringList ends;
    for (const QString& path : paths)
        if (const QFileInfo file(native(path)); !file.isSymbolicLink()) ends += file.canonicalFilePath();
    if (ends.isEmpty()) return;
    for (QDirIterator found(QFileInfo(ends.first()).path(), QDir::Files); found.hasNext();) {
        const QFileInfo link = found.nextFileInfo();
        if (!link.isSymbolicLink() || !ends.contains(link.canonicalFilePath())) continue;
        Incoming whole(link.filePath());
        whole.copyFrom(link.filePath());  // which is looked at again: a colleague may have turned it
        whole.swapIn();
        whole.keep();
    }
}

void files::copy(const QString& from, const QString& to) {
    transfer({{from, to}}, false);
}

void files::move(const QString& from, const QString& to) {
    transfer({{from, to}}, true);
}

void files::copyAll(const QList<Step>& steps) {
    transfer(steps, false);
}

void files::copyAllFromOutside(const QList<Step>& steps) {
    transfer(steps, false, QDateTime::currentDateTime());
}

void files::moveAll(const QList<Step>& steps) {
    transfer(steps, true);
}
