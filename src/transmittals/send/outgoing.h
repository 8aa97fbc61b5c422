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

/// A transmittal or mail as the outbound page hands it to the send.
struct Outgoing {
    QString id;  ///< empty: the send draws a mail reference
    QString to;  ///< names and addresses, separated by ";"
    QString subject, message, createdBy;
    QDateTime date;
    QList<SendEntry> entries;

    bool defaultProfile = false;  ///< the workstation's mail profile instead of the user's
    bool redlines = false, vzp2 = false, noTransmittalDocument = false;
    bool dontOverwrite = false;  ///< a Word document that was there before the send stays as it is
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
    /// What has gone out when the distribution window closes, and whether everybody has got everything.
    virtual void enterSent(const QList<DocKey>& documents, bool everybody) = 0;
};

/// The automatic-distribution window is open.
extern bool glb_blnAutoDistOpen;
