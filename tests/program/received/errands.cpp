#include "program/received/errands.h"

#include <QDirIterator>
#include <QScopedValueRollback>

#include "detail/distribution_list.h"
#include "detail/folder_list.h"
#include "detail/services.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/provided.h"
#include "lifecycle/properties/actions.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "platform/zip/entries.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"

namespace received {

namespace {

/// Who they are, and how they want drawings. The last one is in no list.
const struct {
    QString name, preferences;
} people[] = {
    {"CLIENT", ""}, {"BUILDER", "(COMPRESSION=VMPACKAGE)"}, {"OWNER", "(DWG=PDF)"}, {"site@hut", ""}};

/// What has been unpacked would pass for files of the right one.
void deleteSource(int drawing) {
    QDirIterator found(files::native("C:\\In"), QDir::Files, QDirIterator::Subdirectories);
    while (found.hasNext())
        if (const QString file = files::system(found.next()); Sent::in(file).drawing == drawing)
            files::remove(file);
}

}  // namespace

Errands::Errands(Desk& desk) : m_desk(desk) {
    const BorrowedTable names("NAMESTBL");
    for (const auto& [name, preferences] : people)
        if (!preferences.isEmpty())
            names->execute(
                "INSERT INTO [NAMESTBL] ([Name],[UserType],[MailType],[EmailAddress],[Preferences]) VALUES "
                "(?,'USER','EMAIL',?,?)",
                {name, name.toLower() + "@elsewhere", preferences});
}

void Errands::run(const Errand& errand) {
    const auto latest = m_desk.meant.latest(errand.drawing), draft = m_desk.meant.draft(errand.drawing);
    const bool takesDraft = draft && (!latest || m_desk.chance.oneIn(2));
    const auto sent = takesDraft ? draft : latest;
    auto document = sent ? documentWith(*sent) : std::nullopt;
    if (!document || !isInRegister(*document, u"MAIN")) return;
    switch (errand.kind) {
        case Errand::Kind::Enter:
            return enter(*document, *sent);
        case Errand::Kind::File:
            return file(*document, *sent);
        case Errand::Kind::Send:
            return send(*document, *sent);
        case Errand::Kind::Archive:
            if (takesDraft || draft) return;
            m_desk.tell("archives " + sheetName(*document));
            if (!archiveOnRequest(*document)) return m_desk.blame("Not archived: " + sheetName(*document));
            return m_desk.meant.archive(errand.drawing);
        case Errand::Kind::Delete:
            if (draft || sent->state != Sent::State::Wrong) return;
            m_desk.tell("recycles " + sheetName(*document) + ", which was a mistake");
            if (!subRecycleDoc(*document)) return m_desk.blame("Not recycled: " + sheetName(*document));
            deleteSource(sent->drawing);
            return m_desk.meant.remove(errand.drawing);
    }
}

void Errands::enter(const DocRecord& document, const Sent& sent) {
    const QString name = people[m_desk.chance.below(int(std::size(people)))].name;
    m_desk.tell("enters " + name + " for " + sheetName(document));
    if (!addRecipients(document, {name})) return m_desk.blame("Not entered: " + name);
    m_desk.meant.enter(sent.drawing, name, !isIssued(document));
}

/// Any other drawing can be the folder.
void Errands::file(const DocRecord& document, const Sent& sent) {
    const int other = sent.drawing / otherProject * otherProject + m_desk.chance.below(otherProject);
    const auto folder = other == sent.drawing ? std::nullopt : inForce(other);
    if (!folder || !isIssued(document)) return;
    m_desk.tell("files " + sheetName(document) + " in " + sheetName(*folder));
    (void)Createfold(folder->DWGNO, folder->SHEETNO, folder->PROJECT, "MAIN");
    if (!addToFolder(GetDocKey(*folder), {GetDocKey(document)}))
        return m_desk.blame("Not filed: " + sheetName(document));
    m_desk.meant.file(sent.drawing, other);
}

bool Errands::saveForSending() {
    return m_transmittal.SaveTransMittal();
}

/// To everybody who waits for it.
void Errands::send(const DocRecord& document, const Sent& sent) {
    struct Sender : DistributionSender {
        void sendDistribution(const DocRecord&, const QStringList& recipients) override { to = recipients; }
        QStringList to;
    } sender;
    const Provided<DistributionSender> provided(sender);
    SendDistributionEntries(document);
    if (sender.to.isEmpty()) return;
    m_desk.tell("sends " + sheetName(document) + " to " + sender.to.join(", "));
    if (!m_server) m_server.emplace().useAsDefault();

    m_transmittal = {};
    if (!m_transmittal.startDistribution(document, sender.to))
        return m_desk.blame("It can't be sent: " + sheetName(document));
    auto distribution = prepareDistribution(m_transmittal.outgoing(false), *this);
    if (!distribution) return m_desk.blame("It can't be sent: " + sheetName(document));
    const Outgoing& outgoing = distribution->transmittal;
    const RunOptions options{.documentsPerRecipient = 1,
                             .transId = outgoing.id,
                             .singleMails = m_desk.chance.oneIn(2),
                             .includeTransmittalDocument = false};
    m_deliveries.clear();
    const qsizetype before = m_server->received().size();
    subProcessMailEntries(distribution->rows, options, distribution->sheets, *this);
    {
        const QScopedValueRollback open(glb_blnAutoDistOpen, true);
        m_transmittal.enterSent({{GetDocKey(document)},
                                 !m_deliveries.isEmpty(),
                                 m_deliveries.size() == distribution->rows.size(),
                                 outgoing.to,
                                 outgoing.to});
    }
    for (const MailServer::Received& mail : m_server->received().mid(before)) look(mail, document, sent);
}

void Errands::look(const MailServer::Received& mail, const DocRecord& document, const Sent& sent) {
    QStringList types;
    for (qsizetype at = 0; at < mail.files.size(); ++at) {
        const bool isPacked = mail.names[at].endsWith(".ZIP", Qt::CaseInsensitive) ||
                              mail.names[at].endsWith(".VZP", Qt::CaseInsensitive);
        const auto members = isPacked ? zips::membersOf(mail.files[at])
                                      : QList<zips::Member>{{mail.names[at], mail.files[at]}};
        for (const zips::Member& member : members) {
            const QString type = GetExtension(member.name).toLower();
            if (type == ".v_i") continue;
            types += type;
            if (member.content != sent.text() + type.toUtf8())
                m_desk.blame("Sent to " + mail.to + ": " + member.name + ", which says " + member.content);
        }
    }
    types.sort();
    const bool wantsAll = mail.to.startsWith("builder"), wantsPlot = mail.to.startsWith("owner");
    const QStringList own = wantsAll    ? m_desk.meant.typesOf(sent)
                            : wantsPlot ? QStringList(".pdf")
                                        : QStringList(document.EXT.toLower());
    if (types != own)
        m_desk.blame("Sent to " + mail.to + ": " + types.join(' ') + " of " + sheetName(document) + ", not " +
                     own.join(' '));
}

}  // namespace received
