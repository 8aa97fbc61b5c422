#pragma once

#include "transmittals/mail/mail.h"

/// The small windows in which a mail server's password is typed, and a message is looked over before it goes.
class MailWindows : public MailDialogs {
public:
    [[nodiscard]] std::optional<QString> askPassword(const mail::Profile& profile) override;
    [[nodiscard]] bool review(mail::Message& message) override;
};
