#pragma once

#include <memory>

#include "platform/mail/message.h"
#include "platform/mail/profile.h"

namespace mail {

/// The number of a Failure that the next message would meet too: no server, no answer, a refused login.
inline constexpr int serverUnavailable = 1101;

/// Sends messages through one profile. The connection is made for the first and kept until the session ends.
/// The windows stay alive while it waits for the server.
class Session {
public:
    Session(Profile profile, const QString& password);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    /// Returns when the server has accepted the message for all its recipients, or its file has been written.
    /// Anything else is a Failure.
    void send(const Message& message);

    [[nodiscard]] const Profile& profile() const { return m_profile; }
    [[nodiscard]] int sent() const { return m_sent; }

private:
    class Smtp;

    Profile m_profile;
    std::unique_ptr<Smtp> m_smtp;
    int m_sent = 0;
};

}  // namespace mail
