#include "platform/files/administered.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>
#include <QStandardPaths>
#include <QStorageInfo>
#include <QTemporaryFile>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/files/ordinary.h"
#include "platform/files/own_places.h"

#ifdef Q_OS_WIN

#include <windows.h>

#include <aclapi.h>

namespace {

constexpr DWORD writing =
    FILE_WRITE_DATA | FILE_APPEND_DATA | DELETE | WRITE_DAC | WRITE_OWNER | GENERIC_WRITE | GENERIC_ALL;

bool isAdministrator(PSID one) {
    return IsWellKnownSid(one, WinBuiltinAdministratorsSid) || IsWellKnownSid(one, WinLocalSystemSid) ||
           IsWellKnownSid(one, WinAccountDomainAdminsSid);
}

/// Any other entry may stand for everybody, as the users of a domain do.
bool othersMayWrite(PACL rights) {
    for (DWORD n = 0; n < rights->AceCount; ++n) {
        void* entry = nullptr;
        if (!GetAce(rights, n, &entry)) return true;
        const auto* header = static_cast<ACE_HEADER*>(entry);
        if (header->AceType == ACCESS_DENIED_ACE_TYPE || (header->AceFlags & INHERIT_ONLY_ACE) != 0) continue;
        if (header->AceType != ACCESS_ALLOWED_ACE_TYPE) return true;  // it may depend on conditions
        auto* allowed = static_cast<ACCESS_ALLOWED_ACE*>(entry);
        if ((allowed->Mask & writing) != 0 && !isAdministrator(&allowed->SidStart)) return true;
    }
    return false;
}

}  // namespace

files::Administered::Administered(const QString& path) : m_path(path) {
    const QString file = native(path);
    // Without a share in writing and deleting, nobody can replace it meanwhile.
    m_handle = CreateFileW(reinterpret_cast<const wchar_t*>(file.utf16()), GENERIC_READ, FILE_SHARE_READ,
                           nullptr, OPEN_EXISTING, FILE_FLAG_OPEN_REPARSE_POINT, nullptr);
    if (m_handle == INVALID_HANDLE_VALUE || QFileInfo(file).isSymLink()) return;
    PSID owner = nullptr;
    PACL rights = nullptr;
    PSECURITY_DESCRIPTOR whole = nullptr;
    if (GetSecurityInfo(m_handle, SE_FILE_OBJECT, OWNER_SECURITY_INFORMATION | DACL_SECURITY_INFORMATION,
                        &owner, nullptr, &rights, nullptr, &whole) != ERROR_SUCCESS)
        return;
    m_isAdministrators = rights && isAdministrator(owner) && !othersMayWrite(rights);
    LocalFree(whole);
}

files::Administered::~Administered() {
    if (m_handle != INVALID_HANDLE_VALUE) CloseHandle(m_handle);
}

QString files::Administered::path() const {
    return m_isAdministrators ? m_path : QString();
}

QString files::Administered::program() {
    return path();
}

bool files::isAdministeredPlace(const QString& path) {
    return !path.startsWith(u"\\\\");
}

QString files::howToAdminister(const QString& path) {
    return "make Administrators the owner of " + path + ", and let nobody else write to it";
}

#else

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

/// The computer that shows such a drive has made up who owns what. Others write there from theirs.
bool inventsOwners(const QString& folder) {
    const QByteArray type = QStorageInfo(folder).fileSystemType().toLower();
    return type == "cifs" || type.startsWith("smb") || type == "fuse" || type.startsWith("fuse.");
}

/// Some network drives show everything as root's, whoever has made it. A new file that is given away tells,
/// in the folder or the next one above it in which we may write. Where there is none, nobody like us could
/// have put anything there.
bool showsOwners(QString folder) {
    const auto driveOf = [](const QString& path) {
        struct stat found {};
        return ::stat(QFile::encodeName(path).constData(), &found) == 0 ? found.st_dev : dev_t();
    };
    while (!QFileInfo(folder).isWritable()) {
        const QString above = QFileInfo(folder).path();
        if (above == folder || driveOf(above) != driveOf(folder)) return !inventsOwners(folder);
        folder = above;
    }
    constexpr uid_t anybodyElse = 65534;
    QTemporaryFile made(folder + "/.~owner.XXXXXX.part");
    if (!made.open()) return false;
    [[maybe_unused]] const int mayFail = ::fchown(made.handle(), anybodyElse, gid_t(-1));
    struct stat found {};
    return ::fstat(made.handle(), &found) == 0 && found.st_uid != 0;
}

/// Anybody can have a link on a share lead to his stick, or to his own computer, where he is root.
bool isOnDriveOf(const QString& path, const QString& place) {
    const bool isOnShare = path.startsWith(u"\\\\"), isOnLetter = path.mid(1, 1) == u":";
    if (!isOnShare && !isOnLetter) return true;
    const QString drive =
        isOnShare ? files::native(path.section(u'\\', 0, 3)) : files::driveFolder(path.front());
    return own_places::liesIn(drive, place);
}

/// Where nobody else can put a file in another one's place.
bool isClosed(QString folder) {
    struct stat found {};
    while (::stat(QFile::encodeName(folder).constData(), &found) == 0 && found.st_uid == 0 &&
           ((found.st_mode & (S_IWGRP | S_IWOTH)) == 0 || (found.st_mode & S_ISVTX) != 0)) {
        if (folder == u"/") return true;
        folder = QFileInfo(folder).path();
    }
    return false;
}

}  // namespace

files::Administered::Administered(const QString& path)
    : m_handle(ordinary::handle(QFile::encodeName(native(path)).constData(), O_RDONLY | O_NOFOLLOW, 0)) {
    struct stat found {};
    const QString place = m_handle >= 0 ? disk::placeOf(m_handle) : QString();
    m_isAdministrators = m_handle >= 0 && ::fstat(m_handle, &found) == 0 && S_ISREG(found.st_mode) &&
                         found.st_uid == 0 && (found.st_mode & (S_IWGRP | S_IWOTH)) == 0 &&
                         isOnDriveOf(path, place) && showsOwners(QFileInfo(place).path());
}

files::Administered::~Administered() {
    if (m_handle >= 0) ::close(m_handle);
}

QString files::Administered::path() const {
    if (!m_isAdministrators) return {};
    return system(QString("/proc/%1/fd/%2").arg(QCoreApplication::applicationPid()).arg(m_handle));
}

QString files::Administered::program() {
    const QString held = path(), own = held.isEmpty() ? QString() : QFile::symLinkTarget(native(held));
    if (own.isEmpty()) return held;
    // One that can't be started would lead to another of nearly that name.
    if (QFileInfo(own).isExecutable() && isAdministeredPlace(own)) return system(own);
    QFile file(native(held));
    const bool isScript = file.open(QFile::ReadOnly) && file.peek(2) == "#!";
    if (isScript) return held;
    // A compiled program takes plug-ins and libraries from its folder.
    const QString place = QStandardPaths::writableLocation(QStandardPaths::CacheLocation);
    QDir().mkpath(place);  // some computers start no programs from /tmp
    m_copy = std::make_unique<QTemporaryDir>(place + "/XXXXXX");
    const QString copy = m_copy->filePath(QFileInfo(own).fileName());
    (void)file.copy(copy);  // where that fails, the person is told that there is no such program
    return system(copy);
}

bool files::isAdministeredPlace(const QString& path) {
    constexpr int most = 20;
    QString at = native(path);
    for (int link = 0; link < most; ++link, at = QFile::symLinkTarget(at)) {
        const QString folder = QFileInfo(at).path();
        if (inventsOwners(folder) || !isClosed(folder) ||
            QFile::permissions(folder) & (QFile::WriteGroup | QFile::WriteOther))
            return false;
        if (!QFileInfo(at).isSymLink()) return true;
    }
    return false;
}

QString files::howToAdminister(const QString& path) {
    // What lies there now may be anybody's, or open for writing. This puts a new file in its place, which is
    // root's from its first byte: between being made and given to root by name, it could be replaced.
    return "As root: chmod 755 YOUR-OWN-COPY && cp -T --remove-destination --preserve=mode YOUR-OWN-COPY '" +
           native(path) + '\'';
}

#endif
