#include "platform/files/administered.h"

#include <QFileInfo>

#include "platform/files/files.h"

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
    const bool safe = rights && isAdministrator(owner) && !othersMayWrite(rights);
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
