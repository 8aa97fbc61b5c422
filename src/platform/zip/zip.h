#pragma once

#include <QStringList>
#include <atomic>

/// ZIP archives without folders, as any ZIP tool reads and writes them. Paths are system paths.
namespace zips {

/// Packs files under their own names. An archive that was there is replaced; on a Failure it stays as it was.
/// An empty password encrypts nothing.
void pack(const QStringList& paths, const QString& archive, const QString& password);

/// Of an archive's list of files, in bytes. The library compares their names with each other, and somebody
/// can choose them so that this takes hours: one of more than 8 MB isn't read.
[[nodiscard]] qint64 lengthOfList(const QString& archive);
[[nodiscard]] qint64 lengthOfList(QIODevice& archive);

struct Contents {
    QStringList names;  ///< of the files, without their paths
    quint64 size = 0;   ///< of all of them, once they are unpacked
};
/// What an archive says that it holds.
[[nodiscard]] Contents contentsOf(const QString& archive);

/// Of an archive that another thread unpacks.
struct Unpacking {
    std::atomic<int> percent = 0;
    std::atomic<bool> stop = false;  ///< set by whoever wants no more of it
};

/// Puts every file of the archive directly into the folder, which is empty, whatever path it was packed with,
/// and gives their paths. A few bytes may unpack to more than any disk holds, so the sizes that the archive
/// gives are added up first, and its files are held to them. A Failure leaves nothing behind, and neither
/// does an archive that was stopped, which gives no paths: one that is damaged, that the disk has no room
/// for, that gives two files one name or was packed with another password.
QStringList unpack(const QString& archive, const QString& folder, const QString& password,
                   Unpacking& watched);

}  // namespace zips
