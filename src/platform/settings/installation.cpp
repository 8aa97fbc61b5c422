#include "platform/settings/installation.h"

#include <QFile>

#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/settings/folder.h"
#include "platform/settings/ini.h"

namespace {

const QString section = QStringLiteral("Installation");

QString file() {
    return settings::folder() + "\\Installation.ini";
}

settings::Ini read() {
    if (!files::exists(file())) return {};
    // Somebody may have made the file with an editor.
    constexpr auto owner = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadUser | QFile::WriteUser;
    if (const QString path = files::native(file()); QFile::permissions(path) & ~owner)
        QFile::setPermissions(path, QFile::ReadOwner | QFile::WriteOwner);
    return settings::Ini(QString::fromUtf8(files::read(file())).remove('\r').split('\n'));
}

}  // namespace

QString settings::databasePassword() {
    return installed("DatabasePassword");
}

QString settings::serverLogin() {
    return installed("ServerLogin", "vmSuper");
}

QString settings::installed(const QString& name, const QString& otherwise) {
    return read().value(section, name).value_or(otherwise);
}

void settings::setInstalled(const QString& name, const QString& value) {
    const files::Lock lock(file());
    Ini ini = read();
    ini.set(section, name, value);
    files::writePrivate(file(), ini.lines().join('\n').toUtf8());
}
