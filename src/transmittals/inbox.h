#pragma once

#include <optional>

#include "register/messages.h"

/// Reading the internal messages. Failures go to the caller.

/// The user's messages, the newest first.
[[nodiscard]] QList<VmMail> LoadVmMailList(const QString& user);
/// Nothing when somebody has deleted it.
[[nodiscard]] std::optional<VmMail> readVmMail(const QString& id);
/// A message is one row: it is read, or gone, for all its recipients.
void markVmMailRead(const QString& id);
void deleteVmMail(const QString& id);

/// Whether the user has any message, read or not. Shows nothing, even when the database can't be reached.
[[nodiscard]] bool hasVmMail(const QString& user);
