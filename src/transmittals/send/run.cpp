#include "transmittals/send/run.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "register/distribution.h"
#include "register/doc_key_list.h"
#include "register/document_state.h"
#include "register/messages.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "transmittals/mail/mail.h"
#include "transmittals/send/attachments.h"
#include "transmittals/send/changed_meanwhile.h"

namespace {

const QString heading = QStringLiteral("subProcessMailEntries:");

const QString toBeHandedOver = QStringLiteral("To be handed over");

bool isHandedOver(Service service) {
    return service == Service::Paper || service == Service::ByHand;
}

QString fromCompany(const QString& text) {
    return glb_strCompany.isEmpty() ? text : glb_strCompany + " - " + text;
}

/// For a message inside the system, whose subject has little room.
QString withTitle(const DistributionRow& row) {
    const QString title = row.title.trimmed();
    return title.isEmpty() ? row.message : title + "\r\n\r\n" + row.message;
}

QString fnFormatDocLine(const QString& number, const QString& document, const QString& sheet,
                        const QString& revision, const QString& title) {
    // A colleague may have written anything into any of them, and below the line it would be the sender's.
    return "\r\n" + inOneLine(number.leftJustified(4) + document.leftJustified(31) + sheet.leftJustified(5) +
                              revision.leftJustified(5) + title);
}

/// A failure is reported.
bool record(const QString& name, const QString& comment, const QList<DocKey>& documents,
            const QString& transId, const QStringList& calledBesides = {}, const QList<DocKey>& drafts = {}) {
    return AddDistributionItems(documents,
                                {.Name = name,
                                 .Date = values::format(clocks::now(), u"dd/mm/yyyy"),
                                 .Comment = comment,
                                 .Actioned = true,
                                 .TransID = transId},
                                calledBesides, drafts);
}

QStringList keysOf(const QList<DistributionRow>& rows) {
    QStringList keys;
    for (const DistributionRow& row : rows) keys += row.attach;
    keys.removeDuplicates();
    return keys;
}

/// A row that goes out.
struct Item {
    int row = 0;
    int position = 0;  ///< among its recipient's rows, from 1
    DocRecord document;
    QString file;
};

struct AutoDistMessage {
    int number = 0;  ///< of the recipient, from 1
    DistributionRow first;
    Recipient recipient;
    Service service = Service::None;
    QString reference, subject, body;
    QList<Item> items;

    /// Of the recipient's transmittal document, and package.
    [[nodiscard]] QString name() const { return reference + '-' + QString::number(number); }
};

class Run {
public:
    Run(const QList<DistributionRow>& rows, const RunOptions& options, SheetWriter& sheets,
        RunObserver& observer)
        : m_rows(rows),
          m_options(options),
          m_sheets(sheets),
          m_observer(observer),
          m_attachments(options.wholeSet, options.documentsPerRecipient > 0 ? keysOf(rows) : QStringList()),
          m_done(options.done) {}

    void run() {
        const QList<AutoDistMessage> messages = plan();
        m_observer.subSetProgress(0, 0);
        if (m_observer.stopWanted() || (fnIsEmailNeeded(m_rows) && !logOn())) return status("User Cancelled");
        for (AutoDistMessage message : messages) {
            if (!mayGoOn()) break;
            m_registerFails = !attempt(heading, [&] { leaveOutChanged(message); });
            if (m_registerFails) break;
            if (left(message).isEmpty()) continue;
            if (hasDocuments() && message.service != Service::Message) nameAttachments(message);
            attempt(heading,
                    [&] { message.service == Service::Email ? sendEmails(message) : passOn(message); });
        }
        m_observer.subSetProgress(0, 0);
        logOff();
        if (!m_toHandOver.isEmpty())
            ask::message("These recipients don't get it by mail. Please hand it over to them:\r\n" +
                             m_toHandOver.join("\r\n"),
                         ask::Icon::Information);
        m_changed.tell();
        tellOfClosed();
        const qsizetype unsent = m_rows.size() - m_done.size();
        const QString end = unsent > 0 && isStopped() ? "Stopped" : "Send Complete";
        status(unsent == 0 ? end : end + QString(" - %1 of %2 not sent").arg(unsent).arg(m_rows.size()));
    }

private:
    void status(const QString& text) { m_observer.subSetHelpText(text); }
    [[nodiscard]] bool hasDocuments() const { return m_options.documentsPerRecipient > 0; }
    /// What has gone in an earlier run doesn't go again, also in a mail with several documents.
    [[nodiscard]] QList<Item> left(const AutoDistMessage& message) const {
        QList<Item> items = message.items;
        items.removeIf([this](const Item& item) { return m_done.contains(item.row); });
        return items;
    }

    [[nodiscard]] bool isStopped() { return m_registerFails || m_observer.stopWanted(); }
    [[nodiscard]] bool mayGoOn() {
        m_observer.subSetProgress(int(m_done.size()), int(m_rows.size()));
        return !isStopped();
    }

    QList<AutoDistMessage> plan() {
        const int each = std::max(m_options.documentsPerRecipient, 1);
        QList<AutoDistMessage> messages;
        QList<ask::Message> told;  // by documents that can't go
        for (int row = 0; row < m_rows.size() && !m_observer.stopWanted(); ++row) {
            status("Processing Mail Entries");
            m_observer.subSetProgress(row + 1, int(m_rows.size()));
            if (row % each == 0) messages += begin(m_rows[row], row / each + 1);
            if (messages.last().service != Service::None)
                told += ask::toldBy([&] { add(messages.last(), {row, row % each + 1}); });
        }
        ask::tellTogether(told);
        return messages;
    }

    [[nodiscard]] AutoDistMessage begin(const DistributionRow& row, int number) const {
        const Recipient recipient = m_people.find(row.to);
        const Service service = serviceOf(recipient, row.mailType);
        if (service == Service::None)
            ask::message("Nothing is sent to " + row.to + ", who has no mail type.", ask::Icon::Exclamation);
        const QString id = m_options.transId, reference = row.reference.trimmed();
        AutoDistMessage message{number, row, recipient, service, reference};
        if (!hasDocuments()) {
            message.subject = row.title + "   Our Ref:" + reference;
            const bool isCut = service == Service::Message && message.subject.size() > longestSubject;
            message.body = isCut ? withTitle(row) : row.message;
        } else if (service == Service::Message) {
            message.subject = "Transmittal :" + id;
            message.body = fromCompany(withTitle(row));
        } else {
            message.subject = fromCompany("Transmittal :" + id + " - " + row.title);
            message.body = row.message + "\r\n\r\n";
        }
        return message;
    }

    void add(AutoDistMessage& message, Item item) {
        const DistributionRow& row = m_rows[item.row];
        if (hasDocuments()) {
            status("Examining Attachments");
            const auto document = m_attachments.document(row.attach);
            if (!document) return;
            item.document = *document;
        }
        if (hasDocuments() && message.service != Service::Message) {
            const DocRecord& document = item.document;
            status(values::same(row.sendFormat, u"ORIGINAL") ? "Applying compression if necessary"
                                                             : "Applying Conversion if necessary");
            item.file = m_options.onePackage ? m_attachments.packageMember(document)
                                             : m_attachments.file(document, row.sendFormat, row.compression);
            if (item.file.isEmpty()) return;
        }
        message.items += item;
    }

    void leaveOutChanged(AutoDistMessage& message) {
        if (!hasDocuments()) return;
        QList<DocRecord> documents;
        for (const Item& item : left(message)) documents += item.document;
        const QList<DocKey> changed = m_changed.among(documents);
        message.items.removeIf([&](const Item& item) { return changed.contains(GetDocKey(item.document)); });
    }

    /// What has gone in an earlier run isn't attached again.
    void nameAttachments(AutoDistMessage& message) const {
        message.body += "\r\nThe following documents have been attached for your attention:" +
                        fnFormatDocLine("No.", "DocNo", "Sht.", "Rev", "Desc");
        for (const Item& item : left(message))
            message.body +=
                fnFormatDocLine(QString::number(item.position), item.document.DWGNO, item.document.SHEETNO,
                                item.document.REVDESCRIPTION, item.document.TITLE);
    }

    /// False when the person cancelled. Without a session the internal messages still go.
    bool logOn() {
        status("Logging onto Mail System");
        const bool setUp =
            attempt(heading, [&] { m_session = logOnToMail(m_options.profile, m_options.password); });
        return !setUp || m_session;
    }

    void logOff() {
        if (!m_session) return;
        status("Logging Off Mail System");
        tellWhereMailLies(*m_session);
        m_session.reset();
    }

    std::optional<QString> writeSheet(const AutoDistMessage& message, const QString& subject,
                                      const QString& text) {
        QList<DocRecord> documents;
        for (const Item& item : message.items) documents += item.document;
        m_sheets.setTexts(message.first.title, message.first.message);
        return m_sheets.write({message.name(), glb_strUserName, message.first.to, message.recipient.company,
                               subject, text, clocks::now()},
                              documents);
    }

    /// Empty when there is none to attach; nothing when the one that belongs to the message couldn't be made.
    std::optional<QString> transmittalDocument(const AutoDistMessage& message) {
        if (!hasDocuments() || !m_options.includeTransmittalDocument) return QString();
        if (configuredSheetKind() == SheetKind::None)
            ask::message("Vellumark has no Transmittal Template set. Please correct this before proceeding",
                         ask::Icon::Exclamation);
        const auto path = writeSheet(message, message.subject, message.body);
        if (path && path->isEmpty() && configuredSheetKind() != SheetKind::None &&
            !std::exchange(m_toldOfTemplate, true))
            ask::message(
                "The transmittal template is missing from the BORDERS folder.\r\n"
                "The e-mails are sent without a transmittal document.",
                ask::Icon::Exclamation);
        // Whoever prepares the same transmittal for others writes theirs in its place.
        return path && !path->isEmpty() ? m_attachments.copyOf(*path) : path;
    }

    void sendEmails(const AutoDistMessage& message) {
        if (!m_session || m_serverUnavailable) return;
        const auto sheet = transmittalDocument(message);
        if (!sheet) return;
        if (m_options.singleMails || m_options.onePackage || !hasDocuments()) {
            status("Composing Single e-Mail to " + message.first.to);
            return sendEmail(message, message.subject, *sheet, left(message));
        }
        for (const Item& item : left(message)) {
            if (m_serverUnavailable || !mayGoOn()) return;
            status("Composing e-Mail to " + message.first.to);
            const QString count =
                QString(" (%1 of %2)").arg(item.position).arg(m_options.documentsPerRecipient);
            sendEmail(message, message.subject + count, *sheet, {item});
        }
    }

    void sendEmail(const AutoDistMessage& message, const QString& subject, const QString& sheet,
                   const QList<Item>& items) {
        QStringList paths;
        for (const Item& item : items) paths += item.file;
        if (m_options.onePackage && hasDocuments()) paths = {m_attachments.package(message.name(), paths)};
        paths.prepend(sheet);
        const MailResult result = SendCDOMessageNow(*m_session, {message.first.to, message.first.address},
                                                    subject, message.body, paths, m_options.addComments);
        m_serverUnavailable = result.serverUnavailable;
        if (result.ok) subMarkRowsComplete(message, items);
    }

    /// Also somebody who is handed the documents gets a message, if he can log on to read it.
    void passOn(const AutoDistMessage& message) {
        status("Composing Single VM-Mail to " + message.first.to);
        if (message.reference.isEmpty()) return status("No valid Mail Reference");
        // It was prepared for whom the transmittal names, who may be another now.
        if (hasDocuments() && m_options.includeTransmittalDocument &&
            configuredSheetKind() != SheetKind::None &&
            !writeSheet(message, message.first.title, message.first.message) && isHandedOver(message.service))
            return;
        if (canLogOn(message.recipient) && !store(message)) {
            ask::message("The message for " + message.first.to + " could not be stored.",
                         ask::Icon::Exclamation);
            return;
        }
        if (isHandedOver(message.service))
            m_toHandOver += message.first.to + (message.service == Service::Paper ? " (on paper)" : "");
        const QList<Item> items = left(message);
        subMarkRowsComplete(message, items);
        if (message.service != Service::Message || !hasDocuments()) return;
        QList<DocRecord> documents;
        for (const Item& item : items) documents += item.document;
        for (const DocRecord& document : closedTo(message.recipient.name, documents))
            m_closed += message.first.to + ": " + sheetName(document);
    }

    /// He finds the number in his message, and nothing happens when he wants to look at the document.
    void tellOfClosed() const {
        if (!m_closed.isEmpty())
            ask::message("These recipients do not have the rights to see what they were sent:\r\n" +
                             firstOf(m_closed).join("\r\n"),
                         ask::Icon::Exclamation);
    }

    [[nodiscard]] bool store(const AutoDistMessage& message) const {
        DocKeyList documents;
        if (hasDocuments())
            for (const Item& item : left(message)) documents.add(GetDocKey(item.document));
        // The store gives each further message under this reference an id of its own.
        return SendVmMail({message.reference,
                           message.recipient.name,
                           {},
                           glb_strUserName,
                           "NORMAL",
                           clocks::now(),
                           message.subject,
                           message.body,
                           documents.text()});
    }

    void subMarkRowsComplete(const AutoDistMessage& message, const QList<Item>& items) {
        const QString& to = message.recipient.name;
        QList<SentMessage> deliveries;
        QList<DocKey> unrecorded, drafts;
        for (const Item& item : items) {
            if (!isIssued(item.document)) drafts.append(GetDocKey(item.document));
            deliveries.append({item.row, to, hasDocuments() ? GetDocKey(item.document) : DocKey{}});
            if (hasDocuments() && !m_options.recorded.contains(deliveries.last()))
                unrecorded.append(deliveries.last().document);
        }
        const QString comment = isHandedOver(message.service)
                                    ? toBeHandedOver
                                    : "Sent by RavoZoro on Tranmittal " + m_options.transId;
        // The message has gone, and counts as delivered. Its entry is made later.
        if (!unrecorded.isEmpty() && !record(to, comment, unrecorded, m_options.transId,
                                             m_people.namesOf(message.recipient), drafts)) {
            m_registerFails = true;
            for (SentMessage& delivery : deliveries)
                if (unrecorded.contains(delivery.document)) delivery.missingEntry = comment;
        }
        for (const SentMessage& delivery : std::as_const(deliveries)) {
            m_observer.delivered(delivery);
            m_done += delivery.row;
        }
    }

    const QList<DistributionRow>& m_rows;
    const RunOptions& m_options;
    SheetWriter& m_sheets;
    RunObserver& m_observer;
    Attachments m_attachments;
    const KnownPeople m_people;
    QSet<int> m_done;
    QStringList m_toHandOver;  ///< recipients whom somebody has to see
    QStringList m_closed;      ///< documents that their recipients can't open
    ChangedMeanwhile m_changed;
    std::unique_ptr<mail::Session> m_session;
    bool m_serverUnavailable = false, m_toldOfTemplate = false, m_registerFails = false;
};

}  // namespace

bool enterMissing(QList<SentMessage>& deliveries, const QString& transId) {
    for (SentMessage& delivery : deliveries) {
        if (delivery.missingEntry.isEmpty()) continue;
        bool entered = false;
        // A server that was too slow to answer may have made it all the same.
        const bool known = attempt(heading, [&] {
            entered = std::ranges::any_of(
                LoadDistributionList(delivery.document), [&](const DistributionItem& item) {
                    return values::same(item.Name, delivery.recipient) && item.TransID == transId;
                });
        });
        if (!known ||
            !(entered || record(delivery.recipient, delivery.missingEntry, {delivery.document}, transId)))
            return false;
        delivery.missingEntry.clear();
    }
    return true;
}

bool fnIsEmailNeeded(const QList<DistributionRow>& rows) {
    return std::ranges::any_of(
        rows, [](const DistributionRow& row) { return serviceOf({}, row.mailType) == Service::Email; });
}

void subProcessMailEntries(const QList<DistributionRow>& rows, const RunOptions& options, SheetWriter& sheets,
                           RunObserver& observer) {
    attempt(heading, [&] { Run(rows, options, sheets, observer).run(); });
}
