#pragma once

#include <functional>

#include "lifecycle/away/went_out.h"
#include "register/distribution.h"
#include "register/doc_record.h"
#include "register/trustees.h"
#include "startup/operations.h"
#include "transmittals/remote/run.h"

class Delivery;

namespace remote {

/// The way to the host of documents that were made on the portable data set, or that the host has lost
/// meanwhile. Whatever can't go on is thrown as in a Run.
class MadeAway {
public:
    MadeAway(Portable& portable, WentOut& wentOut, Delivery& delivery, Run& run)
        : m_portable(portable), m_wentOut(wentOut), m_delivery(delivery), m_run(run) {}

    /// Registers a document that the host doesn't have. A revision that has been issued takes its
    /// predecessor's place, as it would here; one that is under change waits beside it. What clashes with
    /// another document is left to be solved on the inbound page.
    void take(const DocRecord& made);
    /// Copies a document of the portable data set, and stages it as a clash with its solutions.
    void leaveToBeSolved(const DocRecord& made);
    /// Receives and imports what was made in a folder, in a transmittal that was begun already or a new one.
    void receive(const QList<DocRecord>& made, const DocKey& folder, const QString& transmittal);
    /// Names whom a document was sent to there. Its list here stays as it is: he may have had a draft that
    /// has been issued since, or have been struck off.
    void noteRecipients(const DocRecord& copy);
    /// Adds the parts that were listed for a document there to its list here, and names them. Without a
    /// document here, or the right to change its list, they are only named.
    void addParts(const DocRecord& copy, const std::optional<DocRecord>& host);
    /// Whose parts lists have come home. People correct them here, so they aren't to come again from copies
    /// that stay there.
    [[nodiscard]] const QList<DocKey>& listsAtHome() const { return m_listsAtHome; }
    /// Names what has been registered there since the session began, and is in no folder that is still to
    /// come back: that stays.
    void noteWhatStays();

private:
    [[nodiscard]] QList<DocRecord> predecessorsToTake(const DocRecord& made) const;
    void takeAsNext(const DocRecord& made);
    [[nodiscard]] std::optional<DocRecord> predecessorOf(const DocRecord& made) const;
    [[nodiscard]] bool clashes(const DocRecord& made, const std::optional<DocRecord>& predecessor) const;
    [[nodiscard]] DocRecord placeFiles(const DocRecord& made, const std::optional<DocRecord>& before) const;
    void save(const DocRecord& made, DocRecord& host, const std::function<void()>& goOn);
    void replace(const DocRecord& predecessor, const DocRecord& made, DocRecord& host);
    void add(const DocRecord& made, const std::optional<DocRecord>& predecessor);
    void takeHistory(const DocRecord& made);
    [[nodiscard]] bool takePartsList(const DocRecord& made, const std::optional<DocRecord>& predecessor = {},
                                     bool hasNewParts = false);
    void takeParts(const QStringList& partNos);

    [[nodiscard]] QList<DistributionItem> recipientsThere(const DocRecord& copy) const;
    void takeRecipients(const DocRecord& made, const DocKey& here,
                        const std::optional<DocRecord>& predecessor = {});

    [[nodiscard]] static bool isHere(const DocRecord& made);
    void takeTrustees(const DocRecord& made);
    [[nodiscard]] QList<Trustee> trusteesThere(const DocRecord& made) const;
    [[nodiscard]] QList<DocRecord> registeredSince(const QDateTime& begun);
    void openTransmittal(const QString& begun, const QString& project);
    [[nodiscard]] bool stage(const DocRecord& made, const DocKey& folder);

    Portable& m_portable;
    WentOut& m_wentOut;
    Delivery& m_delivery;
    Run& m_run;
    QList<DocKey> m_listsAtHome;
    QString m_clashes;  ///< the transmittal of those that wait to be solved
};

/// The record without what says that it is on a portable data set.
[[nodiscard]] DocRecord withoutMarks(DocRecord document);

}  // namespace remote
