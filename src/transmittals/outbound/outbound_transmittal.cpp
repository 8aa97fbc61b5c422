#include "transmittals/outbound/outbound_transmittal.h"

#include <algorithm>
#include <limits>

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/afterwards.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/operations.h"
#include "transmittals/send/plan.h"

namespace {

const QString package = QStringLiteral("VZP2");

bool isPackaged(const QList<TransEntry>& entries) {
    return std::ranges::any_of(
        entries, [](const TransEntry& entry) { return values::same(entry.Compression, package); });
}

}  // namespace

bool OutboundTransmittal::allEntriesActioned() const {
    return std::ranges::all_of(m_entries, &TransEntry::Commited);
}

bool OutboundTransmittal::canBeSent() const {
    return !m_header.FAO.isEmpty() && (!m_header.Comments2.isEmpty() || !m_entries.isEmpty());
}

bool OutboundTransmittal::hasUnsavedChanges() const {
    if (id().isEmpty() || m_actioned) return false;
    return !m_storedHeader || m_entries != m_storedEntries || m_header.FAO != m_storedHeader->FAO ||
           m_header.Comments1 != m_storedHeader->Comments1 || m_header.Comments2 != m_storedHeader->Comments2;
}

Outgoing OutboundTransmittal::outgoing(bool defaultProfile) const {
    Outgoing result{.id = id(),
                    .to = m_header.FAO,
                    .subject = m_header.Comments1,
                    .message = m_header.Comments2,
                    .createdBy = m_header.By,
                    .date = m_header.Date,
                    .entries = {},
                    .sentBefore = m_actioned,
                    .defaultProfile = defaultProfile,
                    .redlines = m_options.redlines && glb_blnSecViewMarkup,
                    .vzp2 = options().vzp2,
                    .noTransmittalDocument = m_options.noTransmittalDocument,
                    .dontOverwrite = m_options.dontOverwrite};
    for (const TransEntry& entry : m_entries)
        result.entries.append({entry.document, entry.SendFormat, entry.Compression});
    return result;
}

// --- the whole transmittal

void OutboundTransmittal::subClearMailForm() {
    m_header = {};
    m_entries.clear();
    m_options.redlines = false;  // what colleagues remark is not for whoever gets the next one
    detach();
}

void OutboundTransmittal::detach() {
    m_header.Transid.clear();
    m_header.Date = clocks::now();
    m_header.By = glb_strUserName.trimmed();
    m_header.Commited = m_actioned = false;
    for (TransEntry& entry : m_entries) {
        entry.ID = 0;
        entry.Commited = false;
    }
    m_storedHeader.reset();
    m_storedEntries.clear();
}

void OutboundTransmittal::subCreateNewTransmittal() {
    subClearMailForm();
    SetTransID();
}

void OutboundTransmittal::subReplyToMail(const QString& sender, const QString& subject,
                                         const QString& message) {
    subClearMailForm();
    setTo(sender);
    setSubject("Re: " + subject);
    constexpr qsizetype mostQuoted = 20'000;  // a field of megabytes keeps the window from answering
    setMessage("\r\n\r\n\r\nOriginal Message \r\n" +
               (message.size() > mostQuoted ? message.left(mostQuoted) + "\r\n..." : message));
}

bool OutboundTransmittal::startDistribution(const DocRecord& document, const QStringList& recipients) {
    const auto start = [&] {
        subCreateNewTransmittal();
        subAddDocToTransmittal(document);
        setCompression("Auto");
        addRecipients(recipients);
        subSetLockDoc(true);
        return SaveTransMittal(Confirmation::None);
    };
    std::optional<TransHeader> unsent;
    const bool started = ask::tellAfterwards([&] {
        // Somebody else may be about to do the same.
        const QString folder = glb_strCentralPath.trimmed() + "\\TRANSMIT";
        files::createFolder(folder);
        const files::Lock alone(folder + "\\To all - " + files::cleanName(sheetName(document)));
        unsent = unsentTransmittalOf(GetDocKey(document), recipients);
        return !unsent && start();
    });
    if (!unsent) return started;
    const TransHeader& other = *unsent;
    const ask::Answer answer = ask::message(
        {.text =
             "Transmittal " + other.Transid + ", which " + other.By + " made on " +
             values::format(other.Date, u"dd/mm/yyyy hh:nn") + ", brings " + sheetName(document) + " to\r\n" +
             splitRecipients(other.FAO).join("\r\n") +
             "\r\nand hasn't gone to all of them yet.\r\n\r\nGo on with that one ? With another one, they "
             "may get it twice.",
         .icon = ask::Icon::Question,
         .buttons = ask::Buttons::YesNoCancel});
    if (answer == ask::Answer::No) return start();
    if (answer != ask::Answer::Yes || !ShowTransid(other.Transid) || m_actioned) return false;
    addRecipients(recipients);
    return true;
}

bool OutboundTransmittal::ShowTransid(const QString& id) {
    subSetLockDoc(true);
    const auto header = readTransHeader(id.trimmed());
    if (!header) return false;
    if (header->Transid != m_header.Transid) m_options.redlines = false;
    m_storedEntries = m_entries = LoadTransEntries(header->Transid);
    m_storedHeader = m_header = *header;
    m_actioned = header->Commited;
    return true;
}

bool OutboundTransmittal::SaveTransMittal(Confirmation confirmation) {
    if (m_actioned && !glb_blnAutoDistOpen) return true;
    subStampDateAndAuthor();
    bool saved = false;
    attempt("SaveTransMittal:", [&] {
        SetTransID();
        ReadTransmittal read{m_storedHeader, m_storedEntries};
        const auto now = readTransHeader(id());
        requireUnsent(now, read);
        if (!mayReplaceOthersChanges(now, read)) return;
        const QStringList recipients = splitRecipients(m_header.FAO);
        m_header.Company = recipients.isEmpty() ? QString() : KnownPeople().find(recipients.first()).company;
        const ReadTransmittal stored = storeTransmittal(m_header, m_entries, read);
        m_storedHeader = m_header = stored.header.value();
        m_storedEntries = m_entries = stored.entries;
        saved = true;
    });
    if (!saved) return false;
    if (m_header.Commited) m_actioned = true;
    if (!m_entries.isEmpty() && confirmation == Confirmation::Shown)
        ask::message("Transmittal/Email Saved", ask::Icon::Information);
    return true;
}

bool OutboundTransmittal::subAskSaveTransmittal() {
    if (!hasUnsavedChanges()) return true;
    const ask::Answer answer =
        ask::message({.text = "Would you like to save the last Transmittal/Email first",
                      .icon = ask::Icon::Question,
                      .buttons = ask::Buttons::YesNo});
    return answer == ask::Answer::Yes ? SaveTransMittal() : answer == ask::Answer::No;
}

void OutboundTransmittal::askAndDelete() {
    if (!ask::confirmed("Are you sure you wish to delete transmittal\r\n" + id())) return;
    const bool deleted = deleteTransmittal(id());
    if (deleted) detach();
    ask::message(deleted ? "Transmittal Deleted"
                         : "The transmittal was not deleted\r\nPerhaps it was a completed transmittal",
                 ask::Icon::Information);
}

// --- the header

void OutboundTransmittal::SetTransID() {
    if (id().isEmpty()) setId(newTransmittalId("TRANSID"));
}

void OutboundTransmittal::addRecipients(const QStringList& names) {
    m_header.FAO = m_header.FAO.trimmed();
    for (const QString& name : names) AddToDelimitedList(m_header.FAO, name.trimmed(), ';');
    subStampDateAndAuthor();
}

void OutboundTransmittal::subStampDateAndAuthor() {
    if (!m_header.Date.isValid()) m_header.Date = clocks::now();
    if (m_header.By.trimmed().isEmpty()) m_header.By = glb_strUserName.trimmed();
}

// --- the entries

void OutboundTransmittal::addDocuments(const QList<DocRecord>& documents) {
    if (m_actioned) return;
    QList<TransEntry> added;
    QList<ask::Message> told;
    const auto isScan = [](const TransEntry& entry) {
        return registerKey(entry.document.DBSOURCE) == u"SCAN";
    };
    for (const DocRecord& document : documents) {
        TransEntry entry;
        entry.document = GetDocKey(document);
        const auto isThere = [&](const TransEntry& other) {
            return sameSheet(other.document, entry.document);
        };
        if (entry.document.DWGNO.isEmpty()) continue;
        const QList<TransEntry>& list = std::ranges::any_of(added, isThere) ? added : m_entries;
        if (const auto listed = std::ranges::find_if(list, isThere); listed != list.end()) {
            if (isScan(*listed) != isScan(entry))
                told.append({.text = sheetName(document) +
                                     " has not been added. The transmittal has another document of this "
                                     "number, such as its scan, and can take only one of them.",
                             .icon = ask::Icon::Exclamation});
            continue;
        }
        if (entry.document.DBSOURCE.isEmpty()) entry.document.DBSOURCE = "MAIN";
        entry.Rev = fnSafeTrim(document.REVDESCRIPTION);
        entry.title = document.TITLE.trimmed();
        entry.Doctype = document.APP.trimmed();
        if (options().zip) entry.Compression = "INTERNAL";
        if (options().vzp2) entry.Compression = package;
        added.append(entry);
    }
    ask::tellTogether(told);
    if (added.isEmpty()) return;
    SetTransID();
    requireUnsent(readTransHeader(id()), {m_storedHeader, {}});
    SaveTransEntries(id(), added);
    for (const TransEntry& entry : std::as_const(added)) {
        insertInOrder(m_entries, entry);
        insertInOrder(m_storedEntries, entry);
    }
}

void OutboundTransmittal::removeEntry(int index) {
    if (m_actioned) return;
    const qint64 entryId = m_entries[index].ID;
    if (entryId != 0) {
        requireUnsent(readTransHeader(id()), {m_storedHeader, {}});
        DeleteTransEntry(m_entries[index]);
    }
    m_entries.removeAt(index);
    m_storedEntries.removeIf([&](const TransEntry& entry) { return entry.ID == entryId; });
}

void OutboundTransmittal::setCopies(int index, const QString& typed) {
    const double copies = values::roundHalfEven(values::number(typed));
    if (copies > std::numeric_limits<qint16>::max())
        ask::message("The number of copies can't be more than 32767", ask::Icon::Exclamation);
    else
        m_entries[index].Copies = qint16(std::max(copies, 1.0));
}

void OutboundTransmittal::setComment(int index, const QString& comment) {
    constexpr int longest = 255;
    if (comment.size() > longest)
        ask::message("The comment can't be longer than 255 characters", ask::Icon::Exclamation);
    else
        m_entries[index].Comment = comment;
}

void OutboundTransmittal::subSetActioned(const DocKey& document, bool actioned) {
    const auto entry = std::ranges::find_if(m_entries, [&](const TransEntry& one) {
        return sameSheet(one.document, document) &&
               registerKey(one.document.DBSOURCE) == registerKey(document.DBSOURCE);
    });
    if (entry != m_entries.end()) entry->Commited = actioned;
}

void OutboundTransmittal::SetAllSendMethods(const QString& method) {
    for (TransEntry& entry : m_entries) entry.SendMethod = method;
}

bool OutboundTransmittal::isOnPaper(int index) const {
    return values::same(m_entries[index].SendMethod, u"PAPER");
}

bool OutboundTransmittal::handOver(int index) {
    TransEntry& entry = m_entries[index];
    if (!isOnPaper(index) || entry.Commited) return false;
    const bool recorded = attempt("The hand-over was not entered:\r\n", [&] {
        // An approval may have given the document another number meanwhile.
        for (const TransEntry& now : LoadTransEntries(id()))
            if (now.ID == entry.ID) entry.document = now.document;
        const KnownPeople people;
        const QList<Recipient> recipients = recipientsOf(m_header.FAO, people);
        const BorrowedTable distribution("DISTRIBUTION", entry.document.DBSOURCE);
        database::Transaction all(*distribution);
        for (const Recipient& recipient : recipients)
            std::ignore = AddDistributionItems({entry.document},
                                               {.Name = recipient.name,
                                                .Date = values::format(clocks::now(), u"dd/mm/yyyy"),
                                                .Comment = entry.Comment,
                                                .Actioned = true,
                                                .TransID = id()},
                                               people.namesOf(recipient));
        all.commit();
    });
    if (!recorded) return false;
    entry.Commited = true;
    return SaveTransMittal();
}

// --- the options

AttachOptions OutboundTransmittal::options() const {
    AttachOptions options = m_options;
    // It may have been prepared on another day, or by somebody else.
    if (!m_entries.isEmpty()) options.vzp2 = isPackaged(m_entries);
    options.zip &= !options.vzp2;
    return options;
}

void OutboundTransmittal::setZip(bool on) {
    m_options.zip = on;
    m_options.vzp2 = false;
    if (!on) m_options.redlines = false;
    setCompression(on ? "INTERNAL" : "Auto");
}

void OutboundTransmittal::setVzp2(bool on) {
    m_options.vzp2 = on;
    m_options.zip = false;
    m_options.redlines = glb_blnSecViewMarkup;
    setCompression(on ? package : QString());
}

void OutboundTransmittal::setRedlines(bool on) {
    // He could send them to himself.
    if (on && refused(glb_blnSecViewMarkup ? "" : "You do not have the rights to see markups")) return;
    m_options.redlines = on;
    if (on && !m_options.zip) setZip(true);
}

void OutboundTransmittal::setCompression(const QString& word) {
    for (TransEntry& entry : m_entries) entry.Compression = word;
}

QStringList LoadSendMethodList(const QString& recipientKind) {
    if (values::same(recipientKind, u"VMUSER")) return {"EMAIL", "VELLUMARK", "PAPER"};
    if (QStringList{"USER", "EMAIL", "UNKNOWN", ""}.contains(recipientKind, Qt::CaseInsensitive))
        return {"EMAIL", "PAPER"};
    return {};
}
