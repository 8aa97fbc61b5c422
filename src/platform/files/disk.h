#pragma once

#include <QFileDevice>
#include <QLockFile>
#include <QStringList>
#include <chrono>
#include <memory>

/// What machines do differently below files::, and how failures there are told. Paths here are paths of the
/// machine.
namespace disk {

/// Says why a file could not be opened, read or written, in words and with the number that callers test.
[[noreturn]] void fail(const QString& path);
[[noreturn]] void fail(const QFileDevice& file);
/// Whether this reason, an errno, is that nothing more can be stored: by anybody, or by this person.
[[nodiscard]] bool isFull(int reason);

/// Takes a lock, but never reads what isn't one: then there is no error with the lock. Whoever may write
/// there could put a pipe in its place at that very moment, which is given up after that long.
[[nodiscard]] bool tryLock(const std::shared_ptr<QLockFile>& lock, int milliseconds = 0,
                           std::chrono::milliseconds longest = std::chrono::seconds(25));

/// Until these return, what was written may exist in memory alone.
void flush(QFileDevice& file);
void flushFolder(const QString& folder);
/// Lets the disk begin on what has been written so far, so that less is left for flush().
void beginFlush(QFileDevice& file);

/// A Failure when files of these sizes would leave the folder's disk full, or nearly so. It speaks of what
/// they come from.
void expectRoom(const QString& folder, const QList<quint64>& sizes, const QString& source);
/// The same for what an archive says that it holds. A mail of some megabytes may unpack to more than an
/// office can spare: one that was made for that is a Failure, too.
void expectRoomToUnpack(const QString& folder, const QList<quint64>& sizes, const QString& archive);

/// Gives a file another name in its folder, in one step; what had that name is gone.
void rename(const QString& from, const QString& to);
/// A second name for the same content, in its folder; false where the file system has no such thing.
[[nodiscard]] bool link(const QString& from, const QString& to);
/// False when it can't be done, or another file has that name.
[[nodiscard]] bool renameIfFree(const QString& from, const QString& to);
void remove(const QString& path);

/// What lies at a path. A Failure when that can't be found out: the share may have gone, or a right.
[[nodiscard]] bool isFile(const QString& path);
[[nodiscard]] bool isFolder(const QString& path);
/// Whether this person can see a file there. He sees none in a folder that is closed to him.
[[nodiscard]] bool showsFile(const QString& path);

/// Whether a file lies on a disk of another machine, which may see other names, owners and locks.
[[nodiscard]] bool isOnNetwork(const QString& path);

/// Lets whoever may write to the folder above write to a new folder or file, too, whatever this account's
/// usual rights are. In one like /tmp, each has his own.
void shareWithFolder(const QString& path);
/// The same for reading alone. Documents are replaced as a whole: no colleague's viewer should save into one.
void showToFolder(const QString& path);

/// Every name in a folder, in no order. Nothing more is found out about the entries, which makes it several
/// times quicker than the toolkit's listing. Whole is False when the folder couldn't be read to its end.
[[nodiscard]] QStringList namesIn(const QString& folder, bool& whole);

/// Other computers write a letter and its accent apart. Names are compared as this gives them.
[[nodiscard]] QString composed(const QString& name);
/// The same for a path, so that all of the program has it like that. One beside which there is another file
/// of that name keeps its own.
[[nodiscard]] QString composedPath(const QString& path);

/// Differs as soon as another file has taken the path, or its content was written again.
[[nodiscard]] QByteArray identity(const QString& path);

/// Where an open file lies, or one of another name in its folder. Whoever can write to a share may have
/// turned a link on its way meanwhile. Empty on a machine that doesn't tell.
[[nodiscard]] QString placeOf(const QFileDevice& opened, const QString& name = {});
[[nodiscard]] QString placeOf(int handle);
/// Whether this program sees the disk on which an open file or folder lies. If not, a link has led there
/// through another program of the person's, which may run where his home has another path.
[[nodiscard]] bool isOnShownDisk(int handle);

/// A name for a file that is on its way, beside the place it goes to. Listings pass over these names.
[[nodiscard]] QString temporaryName(const QString& beside);
[[nodiscard]] bool isTemporary(const QString& name);

}  // namespace disk
