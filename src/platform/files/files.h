#pragma once

#include <QByteArray>
#include <QDateTime>
#include <QString>
#include <QStringList>
#include <functional>
#include <memory>

/// Files and folders. Everywhere in the system a path is text with backslashes, a drive letter or a share in
/// front, in whatever letter case; this layer alone turns it into a path of the machine.
namespace files {

/// The machine's path of a system path: drives become their folders, names are found whatever their letter
/// case. What does not exist yet keeps the letters it was given.
[[nodiscard]] QString native(const QString& path);
/// The system path of a machine path: below a drive's folder with that drive's letter, elsewhere as a root
/// path.
[[nodiscard]] QString system(const QString& nativePath);
/// One name for a file, whether it is named through links or by a path of the machine. A link in its own
/// place isn't followed.
[[nodiscard]] QString usualPath(const QString& path);
/// Whether a file lies on any other drive than C: those may be shares, where others can put links.
[[nodiscard]] bool isShared(const QString& path);
/// The folder that a drive letter stands for: a folder or link named by the letter in the folder that the
/// environment names as VELLUMARK_DRIVES, by default one below the user's data folder. Shares lie beside them
/// as Shares/SERVER/SHARE. Only C is made by itself: a drive that is not there must not look empty.
[[nodiscard]] QString driveFolder(QChar letter);

[[nodiscard]] bool exists(const QString& path);  ///< a file; a Failure when its share is out of reach
[[nodiscard]] bool folderExists(const QString& path);
/// Length in bytes; a Failure when there is none (fileNotFound) or it can't be reached (permissionDenied).
[[nodiscard]] qint64 size(const QString& path);
[[nodiscard]] QDateTime modified(const QString& path);
[[nodiscard]] bool readOnly(const QString& path);
void setReadOnly(const QString& path, bool readOnly);

/// Makes every missing folder of the path, but no drive and no share.
void createFolder(const QString& folder);

/// What is about to happen to a file.
enum class Taking { Read, Changed };
/// Who keeps files open between two uses is told of each machine path that is about to be copied, or to be
/// replaced, moved or removed, for as long as it keeps what this returns.
[[nodiscard]] std::shared_ptr<void> onTaking(std::function<void(const QString& nativePath, Taking)> release);

/// Another program is about to work on a file: who keeps it open here lets go of it, as before all that this
/// layer does to files itself.
void handOver(const QString& path);

/// Some engines lose their locks on a file when their own program opens and closes it beside them. Theirs is
/// the way in which such a file is read for a copy; they give nothing for other files.
using Opener = std::function<std::unique_ptr<QIODevice>(const QString& nativePath)>;
void readLockedWith(Opener open);

/// Whether both files have the same content.
[[nodiscard]] bool same(const QString& one, const QString& other);

/// Copies one file: beside the target first, checked, then swapped in; the modification time is kept. On a
/// Failure source and target are as they were.
void copy(const QString& from, const QString& to);
/// As copy; the source goes only after its copy was checked. One that another program has open stays: what is
/// saved there later would be lost (permissionDenied).
void move(const QString& from, const QString& to);
/// A file that is read-only stays: a Failure (permissionDenied).
void remove(const QString& path);

struct Step {
    QString from, to;
};
/// Several files as one step: all arrive, or on a Failure nothing has changed on either side. A program that
/// is killed in the middle leaves every file whole at its old place or its new one.
void copyAll(const QList<Step>& steps);
/// The same for files that come from elsewhere. Clocks there may be ahead of ours, or in a zone where it is
/// evening already: such a file gets the present time, or what people do to it here would count as earlier.
void copyAllFromOutside(const QList<Step>& steps);
void moveAll(const QList<Step>& steps);

/// Names (without folder) in a folder that fit a pattern with * and ?, in order; files only, no hidden ones.
/// "X.*" fits "X" too. A folder that is not there has none.
[[nodiscard]] QStringList list(const QString& folder, const QString& pattern = QStringLiteral("*"));
[[nodiscard]] QStringList folders(const QString& folder);

/// What is read as a whole is far shorter, above all texts, lists and settings, of which much is made: a
/// longer file would fill the memory.
inline constexpr qint64 longestRead = 1 << 30, longestText = 32 << 20;
/// The whole content of a file, and its replacement in one step: a reader never sees half of it.
[[nodiscard]] QByteArray read(const QString& path, qint64 longest = longestRead);
void write(const QString& path, const QByteArray& content);
/// The same for what is nobody else's business: only this user can read the file.
void writePrivate(const QString& path, const QByteArray& content);
/// Adds to the end in one write, so that lines of several programs never mix.
void append(const QString& path, const QByteArray& content);

/// A name made from outside text, fit to be a file's name: no separators, no device names, never empty.
[[nodiscard]] QString cleanName(const QString& text);
/// The path of a name inside a folder; a Failure when the result would lie outside it.
[[nodiscard]] QString inside(const QString& folder, const QString& name);

}  // namespace files
