#pragma once

#include <QString>
#include <chrono>

namespace mail {

/// How mail leaves this workstation: one section of an INI file.
///     [Office]
///     Server=mail.example.org
///     Login=drawings
struct Profile {
    enum class Security { StartTls, Tls, None };

    QString name;
    QString server;
    int port = 587;
    Security security = Security::StartTls;
    QString certificates;  ///< a file of authorities to trust instead of the system's
    QString login;         ///< empty: the server asks for none
    QString from;          ///< empty: each user's own address
    std::chrono::seconds timeout{120};
    QString folder;  ///< instead of a server: messages are written there as .eml files
};

/// The profile of that name; without a name, the one that the file's section [Profiles] names as Default. A
/// Failure when there is none or it makes no sense.
[[nodiscard]] Profile readProfile(const QString& file, const QString& name);

}  // namespace mail
