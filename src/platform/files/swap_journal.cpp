#include "platform/files/swap_journal.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QSet>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_settings.h"

namespace {

/// Tells whether a file was written since, also from another machine.
QString stamp(const QString& path) {
    const QFileInfo file(path);
    return file.exists() ? QString("%1 %2").arg(file.size()).arg(file.lastModified().toSecsSinceEpoch())
                         : QString();
}

/// A link would bring in another file of this computer.
bool isOwnCopy(const QString& path) {
    const QFileInfo file(path);
    return disk::isTemporary(file.fileName()) && file.isFile() && !file.isSymLink();
}

QString nameFor(const QString& member) {
    return SwapJournal::pathFor(member).section('/', -1);
}

}  // namespace

QString SwapJournal::pathFor(const QString& member) {
    const QFileInfo file(member);
    const QByteArray base = disk::composed(file.completeBaseName()).toLower().toUtf8();
    return file.path() + "/.~" +
           QString::fromLatin1(QCryptographicHash::hash(base, QCryptographicHash::Sha1).toHex()) + ".swap";
}

SwapJournal::SwapJournal(const QList<Swap>& swaps)
    : m_path(pathFor(swaps.first().target)), m_alive(std::make_shared<QLockFile>(m_path + ".lock")) {
    if (!disk::tryLock(m_alive, 10'000)) disk::fail(swaps.first().target);
    QJsonArray entries;
    for (const auto& [temporary, target] : swaps)
        entries.append(
            QJsonArray{QFileInfo(temporary).fileName(), QFileInfo(target).fileName(), stamp(target)});
    const QByteArray content = QJsonDocument(entries).toJson();
    QFile::remove(m_path);  // whoever may write to a share can have put a link there
    QFile file(m_path);
    if (!file.open(QFile::WriteOnly | QFile::NewOnly | QFile::Unbuffered)) disk::fail(file);
    own_settings::refuse(file, swaps.first().target);
    disk::shareWithFolder(m_path);
    if (file.write(content) != content.size()) disk::fail(file);
    disk::flush(file);
}

SwapJournal::~SwapJournal() {
    QFile::remove(m_path);
}

void SwapJournal::finish(const QString& journal, int milliseconds) {
    // A swap takes moments. Who holds on for longer isn't waited for each time that somebody looks at the
    // files, until that note has gone.
    thread_local QSet<QString> kept;
    if (!QFile::exists(journal)) {
        if (!kept.isEmpty()) kept.remove(journal);
        return;
    }
    const auto alive = std::make_shared<QLockFile>(journal + ".lock");
    if (!disk::tryLock(alive, kept.contains(journal) ? 0 : milliseconds)) {
        if (milliseconds > 0) kept.insert(journal);
        return;
    }
    QFile file(journal);
    if (!ordinary::open(file, QFile::ReadOnly)) return;
    // A note that is cut off has no entries: no swap had begun then. Hundreds of files have room in it.
    constexpr qint64 longest = 256 << 10;
    const QJsonArray entries = QJsonDocument::fromJson(file.read(longest)).array();
    file.close();
    const QDir folder = QFileInfo(journal).dir();
    for (const QJsonValue& value : entries) {
        const QStringList entry = value.toVariant().toStringList();
        const QString temporary = folder.filePath(QFileInfo(entry.value(0)).fileName()),
                      target = folder.filePath(QFileInfo(entry.value(1)).fileName());
        // The note may have come with a drawing from outside, and says nothing of other files.
        const bool isDue = isOwnCopy(temporary) && nameFor(target) == QFileInfo(journal).fileName() &&
                           stamp(target) == entry.value(2);
        // Only documents are swapped in sets. A note that names settings has been stored here like one.
        if (isDue && !own_settings::lieThere(target)) disk::rename(temporary, target);
    }
    disk::flushFolder(folder.path());
    QFile::remove(journal);
}
