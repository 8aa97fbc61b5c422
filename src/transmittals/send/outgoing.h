#pragma once

#include <QDateTime>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// One document of a transmittal that is being sent. "Auto" leaves the choice to each recipient's
/// preferences.
struct SendEntry {
    DocKey document;
    QString SendFormat = QStringLiteral("Auto"), Compression = QStringLiteral("Auto");
};

/// The next TRANSID or MAILREF number that no transmittal has: both kinds may have the same prefix.
[[nodiscard]] QString newTransmittalId(const QString& kind);

/// A transmittal or mail as the outbound page hands it to the send.
struct Outgoing {
    QString id;  ///< empty: the send draws a mail reference
    QString to;  ///< names and addresses, separated by ";"
    QString subject, message, createdBy;
    QDateTime date;
    QList<SendEntry> entries;
    bool sentBefore = false;  ///< all of it, so it goes once more on purpose

    bool defaultProfile = false;  ///< the workstation's mail profile instead of the user's
    bool redlines = false, vzp2 = false, noTransmittalDocument = false;
    bool dontOverwrite = false;  ///< a document that was there before the send stays as it is
};

/// What has come of a distribution when its window closes.
struct SendResult {
    QList<DocKey> documents;  ///< those that have gone out
    bool reachedAnybody = false, reachedEverybody = false;
    QString to;      ///< the To line, after the changes that were made there
    QString served;  ///< the same without those who have got nothing
};

/// What the send needs of the page that shows the transmittal.
class SendingPage {
public:
    virtual ~SendingPage() = default;
    /// The send has drawn an id for a mail that had none.
    virtual void showTransId(const QString& id) = 0;
    /// Reports its own failure. An actioned transmittal is saved only while glb_blnAutoDistOpen is set;
    /// leaving it as it is counts as success.
    [[nodiscard]] virtual bool saveForSending() = 0;
    virtual void enterSent(const SendResult& result) = 0;
};

/// The automatic-distribution window is open.
extern bool glb_blnAutoDistOpen;
