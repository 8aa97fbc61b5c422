#pragma once

#include "program/life/chance.h"
#include "support/mail_server.h"
#include "transmittals/outbound/outbound_transmittal.h"
#include "transmittals/send/run.h"

namespace exchange {

/// What goes from one office to the other: the files, and what they are meant to be.
struct Parcel {
    enum Form { Package, PackagesOfOne, Zips, Files, forms };
    Form form = Files;
    bool withMarkups = false;
    QStringList paths;
    QList<DocRecord> documents;
    QList<QMap<QString, QByteArray>> contents;  ///< of each document, by extension

    void add(const DocRecord& document);
    /// Only packages have side files.
    [[nodiscard]] bool tellsFields() const { return form == Package || form == PackagesOfOne; }
};

/// Sends drawings by transmittals to the other office, and at the same time to a client and two consultants,
/// each of whom wants them in a way of his own. What reaches each of them is compared with what he should
/// get.
class Post : SendingPage, RunObserver {
public:
    explicit Post(life::Chance& chance) : m_chance(chance) {}

    /// To the data set that is open. The workstation needs it once.
    static void setUpOffice();
    void setUpWorkstation() const;

    /// Between the parts of the work, colleagues do theirs.
    [[nodiscard]] Parcel send(const QList<DocRecord>& documents, Parcel::Form form, bool withMarkups,
                              const std::function<void()>& meanwhile);
    /// Some earlier transmittal, whose documents may have been replaced.
    [[nodiscard]] Parcel sendAgain(const std::function<void()>& meanwhile);
    QString fault;

private:
    void send(Parcel& parcel, const std::function<void()>& meanwhile);
    void write(const QList<DocRecord>& documents, const Parcel& parcel);
    void run(Distribution& distribution, RunOptions& options, Parcel& parcel);
    void keep(const MailServer::Received& mail, Parcel& parcel);

    void showTransId(const QString&) override {}
    bool saveForSending() override { return m_transmittal.SaveTransMittal(); }
    void enterSent(const SendResult&) override {}
    void subSetHelpText(const QString&) override {}
    void subSetProgress(int, int) override {}
    void delivered(const SentMessage& delivery) override { m_deliveries += delivery; }
    bool stopWanted() override { return m_deliveries.size() >= m_stopAfter; }

    life::Chance& m_chance;
    MailServer m_server;
    OutboundTransmittal m_transmittal;
    QList<SentMessage> m_deliveries;
    QMap<QString, QStringList> m_sent;  ///< the numbers of an office's transmittals, by its folder
    int m_stopAfter = INT_MAX, m_letters = 0;
};

}  // namespace exchange
