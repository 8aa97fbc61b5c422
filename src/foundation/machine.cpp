#include "foundation/machine.h"

#include <QStandardPaths>
#include <QSysInfo>

#include "platform/files/drives.h"
#include "platform/files/files.h"
#include "platform/settings/registry.h"
#include "platform/values/values.h"

#ifdef Q_OS_WIN
#include <windows.h>
#else
#include <pwd.h>
#include <unistd.h>
#endif

QString fnComputerName() {
    return QSysInfo::machineHostName();
}

QString accountName() {
#ifdef Q_OS_WIN
    wchar_t name[257];
    DWORD length = DWORD(std::size(name));
    return GetUserNameW(name, &length) ? QString::fromWCharArray(name) : QString();
#else
    const passwd* const account = ::getpwuid(::geteuid());
    return account ? QString::fromLocal8Bit(account->pw_name) : QString();
#endif
}

QVariant fnRegQueryValue(const QString& key, const QString& name) {
    const QVariant value = settings::value(key, name);
    return value.isValid() ? value : QString();
}

QString fnGetDefaultMailProfile() {
    return fnRegQueryValue(
               "HKEY_CURRENT_USER\\Software\\Microsoft\\Windows NT\\CurrentVersion\\"
               "Windows Messaging Subsystem\\Profiles",
               "DefaultProfile")
        .toString();
}

QString fnGetSpecialFolder(const QString& word) {
    return files::system(QStandardPaths::writableLocation(values::same(word, u"My Documents")
                                                              ? QStandardPaths::DocumentsLocation
                                                              : QStandardPaths::DesktopLocation));
}

bool fnIsRemovableDrive(const QString& root) {
    if (root.isEmpty()) return false;
    const files::Drive drive = files::drive(root.front());
    return drive == files::Drive::Removable || drive == files::Drive::Disc;
}

std::optional<CdromDrive> FindCdromDrive() {
    for (char letter = 'Z'; letter >= 'A'; --letter)
        if (files::drive(QLatin1Char(letter)) == files::Drive::Disc)
            return CdromDrive{QString(QLatin1Char(letter)), files::driveLabel(QLatin1Char(letter))};
    return std::nullopt;
}
