#include "platform/mail/profile.h"

#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/settings/ini.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

mail::Profile mail::readProfile(const QString& file, const QString& name) {
    const settings::Ini ini(files::exists(file) ? files::readLines(file) : QStringList());
    Profile profile{name.trimmed()};
    if (profile.name.isEmpty()) profile.name = ini.value("Profiles", "Default").value_or(QString()).trimmed();
    if (profile.name.isEmpty()) throw Failure("No default mail profile is set up in " + files::native(file));

    const auto value = [&](const char* key) {
        return ini.value(profile.name, key).value_or(QString()).trimmed();
    };
    const auto wrong = [&](const QString& what) {
        return Failure("The mail profile \"" + profile.name + "\" " + what + " in " + files::native(file));
    };
    profile.server = value("Server");
    profile.folder = value("Folder");
    if (profile.server.isEmpty() && profile.folder.isEmpty()) throw wrong("is not set up");
    if (!profile.server.isEmpty() && !profile.folder.isEmpty()) throw wrong("has both a Server and a Folder");
    profile.certificates = value("Certificates");
    profile.login = value("Login");
    profile.from = value("From");

    const QString security = value("Security");
    if (values::same(security, u"TLS")) {
        profile.security = Profile::Security::Tls;
        profile.port = 465;
    } else if (values::same(security, u"None")) {
        if (!profile.login.isEmpty()) throw wrong("would send its password unencrypted: see Security");
        profile.security = Profile::Security::None;
        profile.port = 25;
    } else if (!security.isEmpty() && !values::same(security, u"STARTTLS")) {
        throw wrong("has a Security other than STARTTLS, TLS or None");
    }
    if (const int port = value("Port").toInt(); port > 0) profile.port = port;
    if (const int seconds = value("Timeout").toInt(); seconds > 0)
        profile.timeout = std::chrono::seconds(seconds);
    return profile;
}
