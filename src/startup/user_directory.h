#pragma once

#include <QString>
#include <optional>

/// The customer that a user belongs to, empty for one of the house; nothing when there is no such user.
[[nodiscard]] std::optional<QString> fnGetUserCustomer(const QString& user);
