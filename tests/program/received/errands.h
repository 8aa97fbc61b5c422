#pragma once

#include "program/received/desk.h"
#include "support/mail_server.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "transmittals/send/run.h"

namespace received {

/// What people do with the drawings that have come, and whether it goes to the right ones as it should.
class Errands : SendingPage, RunObserver {
public:
    explicit Errands(Desk& desk);

    /// Nothing where the drawing isn't there.
    void run(const Errand& errand);

private:
    void enter(const DocRecord& document, const Sent& sent);
    void file(const DocRecord& document, const Sent& sent);
    void send(const DocRecord& document, const Sent& sent);
    void look(const MailServer::Received& mail, const DocRecord& document, const Sent& sent);

    void showTransId(const QString&) override {}
    bool saveForSending() override;
    void enterSent(const SendResult&) override {}
    void subSetHelpText(const QString&) override {}
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage& delivery) override { m_deliveries += delivery; }

    Desk& m_desk;
    std::optional<MailServer> m_server;  ///< it takes a moment to start
    OutboundTransmittal m_transmittal;
    QList<SentMessage> m_deliveries;
};

}  // namespace received
