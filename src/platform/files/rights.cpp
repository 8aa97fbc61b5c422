// What others may do with a new file or folder.

#include "platform/files/disk.h"

#ifndef Q_OS_WIN
#include <dirent.h>
#include <sys/stat.h>
#endif

#include "platform/files/folder_of.h"

namespace {

enum class Right { Read, All };

#ifndef Q_OS_WIN
/// Nothing happens to one that holds something: it isn't the one that has just been made, and somebody has
/// led its path elsewhere meanwhile.
void openEmptyFolder(int above, const char* name, mode_t rights) {
    const int handle = ::openat(above, name, O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (handle < 0) return;
    DIR* const folder = ::fdopendir(handle);
    if (!folder) {
        ::close(handle);
        return;
    }
    int entries = 0;
    while (::readdir(folder)) ++entries;
    constexpr int itselfAndAbove = 2;
    if (entries <= itselfAndAbove) std::ignore = ::fchmod(handle, rights);
    ::closedir(folder);
}
#endif

/// Gives a new file or folder what the folder above lets others do, if they may write there.
void share([[maybe_unused]] const QString& path, [[maybe_unused]] Right right) {
#ifndef Q_OS_WIN  // there, what is new follows the folder above anyway
    const FolderOf folder(path);
    const QByteArray name = QFile::encodeName(QFileInfo(path).fileName());
    struct stat above {
    }, made{};
    if (folder.handle() < 0 || ::fstat(folder.handle(), &above) != 0 ||
        ::fstatat(folder.handle(), name.constData(), &made, AT_SYMLINK_NOFOLLOW) != 0)
        return;
    if ((above.st_mode & S_ISVTX) != 0) return;
    mode_t rights = made.st_mode & 07777;
    if (right == Right::Read)
        rights &= ~mode_t(S_IWGRP | S_IWOTH);  // as some accounts give it to all they make
    const mode_t given = right == Right::Read    ? S_IRGRP | S_IROTH
                         : S_ISDIR(made.st_mode) ? S_IRWXG | S_IRWXO
                                                 : S_IRGRP | S_IWGRP | S_IROTH | S_IWOTH;
    if ((above.st_mode & S_IWGRP) != 0) rights |= above.st_mode & given & S_IRWXG;
    if ((above.st_mode & S_IWOTH) != 0) rights |= above.st_mode & given & S_IRWXO;
    // Whoever else may write here could have put a link to a private file in this place meanwhile.
    if (rights == (made.st_mode & 07777)) return;
    if (S_ISDIR(made.st_mode))
        openEmptyFolder(folder.handle(), name.constData(), rights);
    else
        std::ignore = ::fchmodat(folder.handle(), name.constData(), rights, AT_SYMLINK_NOFOLLOW);
#endif
}

}  // namespace

void disk::shareWithFolder(const QString& path) {
    share(path, Right::All);
}

void disk::showToFolder(const QString& path) {
    share(path, Right::Read);
}
