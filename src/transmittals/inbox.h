#pragma once

#include <QElapsedTimer>
#include <memory>
#include <optional>

#include "platform/database/background_read.h"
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

/// The same question asked every few seconds. Nobody waits for a server: one call begins to ask it, a later
/// one takes the answer. A server that doesn't answer is noticed here first.
class MailLook {
public:
    /// Nothing while there is no answer. Failures go to the caller.
    [[nodiscard]] std::optional<bool> next(const QString& user);
    [[nodiscard]] bool isUnderWay() const { return bool(m_read); }

private:
    void begin(const QString& user);

    std::unique_ptr<database::LaterRead> m_read;
    QElapsedTimer m_since;
    bool m_hasIndex = false;
};
