#pragma once

#include <QString>

#include "foundation/provided.h"

/// What is known of people by their name.

/// The kind of a person: VMUSER, USER or GROUP. For somebody unknown the first gives nothing, the second
/// "[FAILED]".
[[nodiscard]] QString GetNameUserType(const QString& name);
[[nodiscard]] QString GetUserType(const QString& name);

/// How a person is reached.
struct EmailProps {
    QString name;
    QString mailType;  ///< EMAIL, or VELLUMARK for the system's own messages; empty: not at all
    QString address, preferences;
};
/// Looks a person up by name or, without one, by address. Somebody who is no user is looked for in the mail
/// system, with the mail profile and its password or the usual ones. Reports its own failures.
[[nodiscard]] EmailProps errGetEmailProps(const QString& name, const QString& address = {},
                                          const QString& profile = {}, const QString& password = {});

/// The mail system's own list of people.
class AddressBook {
public:
    virtual ~AddressBook() = default;
    /// The address of a name; the one given when there is no better. Reports its own failures.
    virtual QString resolve(const QString& name, const QString& address, const QString& profile,
                            const QString& password) = 0;
};
