#include "platform/files/administered.h"

#include <QFileInfo>

#include "platform/files/files.h"

#ifdef Q_OS_WIN

#include <windows.h>

#include <aclapi.h>

namespace {

bool is(PSID one, WELL_KNOWN_SID_TYPE who) {
    return IsWellKnownSid(one, who);
}

bool mayWrite(PACL rights, WELL_KNOWN_SID_TYPE who) {
    BYTE buffer[SECURITY_MAX_SID_SIZE];
    DWORD size = sizeof buffer;
    if (!CreateWellKnownSid(who, nullptr, buffer, &size)) return true;
    TRUSTEE_W people{};
    BuildTrusteeWithSidW(&people, buffer);
    ACCESS_MASK granted = 0;
    return GetEffectiveRightsFromAclW(rights, &people, &granted) != ERROR_SUCCESS ||
           (granted & (FILE_WRITE_DATA | FILE_APPEND_DATA | DELETE | WRITE_DAC | WRITE_OWNER)) != 0;
}

}  // namespace

bool files::administered(const QString& path) {
    const QString file = native(path);
    if (QFileInfo(file).isSymLink()) return false;
    PSID owner = nullptr;
    PACL rights = nullptr;
    PSECURITY_DESCRIPTOR whole = nullptr;
    if (GetNamedSecurityInfoW(reinterpret_cast<const wchar_t*>(file.utf16()), SE_FILE_OBJECT,
                              OWNER_SECURITY_INFORMATION | DACL_SECURITY_INFORMATION, &owner, nullptr,
                              &rights, nullptr, &whole) != ERROR_SUCCESS)
        return false;
    const bool safe = rights && (is(owner, WinBuiltinAdministratorsSid) || is(owner, WinLocalSystemSid)) &&
                      !mayWrite(rights, WinWorldSid) && !mayWrite(rights, WinBuiltinUsersSid) &&
                      !mayWrite(rights, WinAuthenticatedUserSid);
    LocalFree(whole);
    return safe;
}

QString files::howToAdminister(const QString& path) {
    return "make Administrators the owner of " + path + ", and let nobody else write to it";
}

#else

bool files::administered(const QString& path) {
    const QFileInfo file(native(path));
    constexpr QFile::Permissions others = QFile::WriteGroup | QFile::WriteOther;
    return !file.isSymLink() && file.isFile() && file.ownerId() == 0 && !(file.permissions() & others);
}

QString files::howToAdminister(const QString& path) {
    return "chown root '" + native(path) + "' && chmod 755 '" + native(path) + '\'';
}

#endif
