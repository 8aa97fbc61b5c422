#pragma once

#include <QSet>

#include "transmittals/send/plan.h"

/// The mail run: from the rows of a distribution to one message for each recipient, and to what was
/// delivered.

/// A row whose message, with its document, was accepted by the mail server or stored.
struct SentMessage {
    int row = 0;  ///< counted from 0
    QString recipient;
    DocKey document;       ///< empty in a mail without documents
    QString missingEntry;  ///< the comment for the document's distribution, while that can't take the entry
    bool operator==(const SentMessage&) const = default;
};

struct RunOptions {
    int documentsPerRecipient = 0;  ///< 0: a mail without documents, one row for each recipient
    QString transId;
    bool singleMails = false;  ///< one e-mail with all documents, not one for each
    bool includeTransmittalDocument = true;
    bool wholeSet = false;
    bool onePackage = false;   ///< each recipient gets one e-mail, with all documents in one package
    bool addComments = false;  ///< each e-mail is shown before it goes
    QString profile, password;
    QList<SentMessage> recorded;  ///< what earlier runs of this distribution have delivered
    QSet<int> done;               ///< rows that need not go again
};

/// Who follows a run.
class RunObserver {
public:
    virtual ~RunObserver() = default;
    virtual void subSetHelpText(const QString& text) = 0;
    virtual void subSetProgress(int value, int maximum) = 0;
    virtual void delivered(const SentMessage& delivery) = 0;
    /// Asked before each document is prepared and each message goes.
    [[nodiscard]] virtual bool stopWanted() { return false; }
};

/// Makes the entries that couldn't be made when the messages went. False when one still can't, which has been
/// reported.
[[nodiscard]] bool enterMissing(QList<SentMessage>& deliveries, const QString& transId);

[[nodiscard]] bool fnIsEmailNeeded(const QList<DistributionRow>& rows);

/// Sends every message that has a row which isn't done. A recipient's first row says how and where the
/// message goes. What fails is reported and left out; the rest goes. Each delivery is entered in its
/// document's distribution as soon as it is made; once that fails, nothing more goes.
void subProcessMailEntries(const QList<DistributionRow>& rows, const RunOptions& options, SheetWriter& sheets,
                           RunObserver& observer);
