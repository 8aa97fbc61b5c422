#include "platform/files/incoming.h"

#include <QDateTime>
#include <QFileInfo>
#include <cstring>
#include <future>

#include "platform/files/away.h"
#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_places.h"
#include "platform/files/own_settings.h"
#include "platform/values/failure.h"
#include "platform/wait/background.h"

namespace {

/// Two pieces fit into the processor's cache.
constexpr qint64 piece = 256 << 10;
constexpr qint64 largeFile = 4 << 20;

void add(QFile& file, const QByteArray& content) {
    if (file.write(content) != content.size()) disk::fail(file);
}

files::Opener& lockedOpener() {
    static files::Opener& open = *new files::Opener;  // files are copied until the program's very end
    return open;
}

std::unique_ptr<QIODevice> opened(const QString& path) {
    if (lockedOpener())
        if (auto locked = lockedOpener()(path)) return locked;
    auto file = std::make_unique<QFile>(path);
    if (!ordinary::open(*file, QFile::ReadOnly | QFile::Unbuffered)) disk::fail(path);
    return file;
}

void copyContent(const QString& path, QIODevice& source, QFile& copy) {
    QByteArray buffer(piece, Qt::Uninitialized);
    qint64 left = source.size();
    for (qint64 pieces = 1; !source.atEnd(); ++pieces) {
        const qint64 size = source.read(buffer.data(), piece);
        if (size <= 0) throw Failure("Device I/O error: " + files::system(path), failures::device);
        left -= size;
        if (left < 0)
            throw Failure("The file grows while it is being copied: " + files::system(path),
                          failures::device);
        if (copy.write(buffer.constData(), size) != size) disk::fail(copy);
        if (pieces % (largeFile / piece) == 0) disk::beginFlush(copy);
    }
}

bool isSame(QIODevice& source, QIODevice& copy) {
    QByteArray original(piece, Qt::Uninitialized), copied(piece, Qt::Uninitialized);
    bool same = source.seek(0) && source.size() == copy.size();
    while (same && !source.atEnd()) {
        const qint64 size = source.read(original.data(), piece);
        same = size > 0 && copy.read(copied.data(), size) == size &&
               std::memcmp(original.constData(), copied.constData(), size_t(size)) == 0;
    }
    return same;
}

void expectSame(const QString& path, QIODevice& source, const QString& copyPath) {
    QFile copy(copyPath);
    if (!ordinary::open(copy, QFile::ReadOnly | QFile::Unbuffered)) disk::fail(copyPath);
    if (!isSame(source, copy))
        throw Failure("The copy differs from its source: " + files::system(path), failures::device);
}

}  // namespace

void files::readLockedWith(Opener open) {
    lockedOpener() = std::move(open);
}

bool files::same(const QString& one, const QString& other) {
    const auto first = opened(native(one)), second = opened(native(other));
    bool result = false;
    const auto compare = [&] { result = isSame(*first, *second); };
    // A large file on a slow line takes minutes. What an engine reads can't leave its thread.
    const bool isLong = qobject_cast<QFile*>(first.get()) && qobject_cast<QFile*>(second.get()) &&
                        first->size() >= largeFile && first->size() == second->size();
    isLong ? waits::inBackground(compare) : compare();
    return result;
}

Incoming::Incoming(const QString& target, For whom) : m_whom(whom), m_target(target) {
    const QFileInfo there(target);
    if (target.isEmpty() || there.isDir())
        throw Failure("No name for a file: " + files::system(target), failures::invalidArgument);
    if (whom == For::Folder) own_settings::refuse(target);
    // A look that fails doesn't tell that there is none, and what is there must be put back if a later step
    // fails.
    m_replaces = there.exists() || disk::isFile(target);
    if (!m_replaces || !there.isSymLink()) return;
    if (!there.isFile()) disk::fail(target);  // it may lead to a device of this machine
    const QString end = there.canonicalFilePath();
    own_places::refuseDetour(target, end);
    // Somebody may have moved a file to another disk. But a tool that frees room makes links of files that
    // are alike, and what is written to one isn't meant for the others.
    const bool isAmongOthers = files::liesInExpectedFolder(end) || own_places::liesIn(there.path(), end);
    if (!isAmongOthers) m_target = end;
}

Incoming::~Incoming() {
    if (m_kept) return;
    try {
        if (!m_swapped) {
            m_file.close();
            for (const QString& path : {m_temporary, m_old})
                if (!path.isEmpty()) QFile::remove(path);
        } else if (m_replaces) {
            disk::rename(m_old, m_target);
        } else {
            disk::remove(m_target);
        }
    } catch (const Failure&) {
        // What could not be put back stays under its temporary name.
    }
}

void Incoming::open() {
    m_temporary = disk::temporaryName(m_target);
    m_file.setFileName(m_temporary);
    constexpr auto mode = QFile::ReadWrite | QFile::NewOnly | QFile::Unbuffered;
    const bool opened =
        m_whom == For::User ? m_file.open(mode, QFile::ReadOwner | QFile::WriteOwner) : m_file.open(mode);
    if (!opened) disk::fail(m_target);
    own_places::refuseDetour(m_target, m_file, m_target);
    if (m_whom == For::User) return;
    own_settings::refuse(m_file, m_place.isEmpty() ? m_target : m_place);
    if (!m_replaces) disk::showToFolder(m_temporary);
}

void Incoming::close() {
    // A replaced file keeps what its folder's users may do with it.
    auto permissions = m_file.permissions();
    if (m_replaces && m_whom == For::Folder) {
        const QString place = disk::placeOf(m_file, m_target);
        permissions = QFile::permissions(place.isEmpty() ? m_target : place);
    }
    permissions |= QFile::WriteOwner | QFile::WriteUser;
    if (permissions != m_file.permissions()) m_file.setPermissions(permissions);
    disk::flush(m_file);
    m_file.close();
}

void Incoming::write(const QByteArray& content) {
    open();
    add(m_file, content);
    close();
}

void Incoming::copyFrom(const QString& source, const QDateTime& latest) {
    const auto original = opened(source);
    const QFileInfo found(source);
    open();
    copyContent(source, *original, m_file);
    // A large copy is compared while the disk takes it.
    std::future<void> flushed;
    if (m_file.size() >= largeFile) flushed = std::async(std::launch::async, [this] { disk::flush(m_file); });
    expectSame(source, *original, m_temporary);
    if (flushed.valid()) flushed.get();
    const QDateTime time = found.lastModified();
    m_file.setFileTime(latest.isValid() ? std::min(time, latest) : time, QFile::FileModificationTime);
    close();
}

void Incoming::holdOld() {
    if (!m_replaces) return;
    m_old = disk::temporaryName(m_target);
    if (disk::link(m_target, m_old)) return;
    Incoming copy(m_old, m_target);
    copy.copyFrom(m_target);
    copy.swapIn();
    copy.keep();
}

void Incoming::swapIn() {
    disk::rename(m_temporary, m_target);
    m_swapped = true;
    if (m_replaces && m_old.isEmpty()) m_kept = true;  // nothing to go back to
}

void Incoming::keep() {
    m_kept = true;
    if (!m_old.isEmpty()) QFile::remove(m_old);
}
