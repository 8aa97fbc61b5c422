#include "program/received/taking_in.h"

#include <QRegularExpression>

#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/plans.h"
#include "lifecycle/issue/issue.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/document_state.h"

namespace received {

void TakingIn::run(const Parcel& parcel) {
    const QList<InTransRecord> halfDone = std::exchange(m_halfDone, {});
    if (!m_desk.arrived.isEmpty()) switch (parcel.way) {
            case Parcel::Way::Inbound:
                receive(parcel);
                break;
            case Parcel::Way::Dropped:
                drop();
                break;
            case Parcel::Way::Collected:
                collect();
        }
    for (const InTransRecord& header : halfDone) goOnWith(header);
    // In their folder they would come along with the next revision.
    for (const QString& file : std::exchange(m_leftOut, {}))
        if (files::exists(file)) files::remove(file);
}

void TakingIn::receive(const Parcel& parcel) {
    life::Chance& chance = m_desk.chance;
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("Architect")) return m_desk.blame("No transmittal");
    delivery.SetTransInValue("PROJECT", m_desk.project);
    const bool isAllAlike = std::ranges::all_of(
        parcel.sent, [&](const Sent& one) { return one.status() == parcel.sent.first().status(); });
    if (isAllAlike) delivery.SetTransInValue("ISSUE", parcel.sent.first().status());
    QStringList paths = m_desk.arrived;
    if (chance.oneIn(2))
        for (qsizetype at = paths.size() - 1; at > 0; --at) paths.swapItemsAt(at, chance.below(int(at + 1)));
    delivery.receive(paths);
    std::optional<InTransRecord> colleagues;
    if (chance.oneIn(3)) {  // who has got the same mail
        Delivery theirs;
        if (!theirs.fnCreateInboundTransmittal("Architect")) return m_desk.blame("No transmittal");
        theirs.SetTransInValue("PROJECT", m_desk.project);
        if (isAllAlike) theirs.SetTransInValue("ISSUE", parcel.sent.first().status());
        theirs.receive(paths);
        colleagues = theirs.header();
        m_desk.tell("a colleague lists them, too");
    }
    if (chance.oneIn(4)) {  // he goes on another day
        const InTransRecord header = delivery.header();
        delivery = Delivery();
        delivery.LoadGridXmitIn(header);
    }
    if (!parcel.isLeftHalfDone) {
        importUntilEmpty(delivery);
        if (colleagues) goOnWith(*colleagues, false);
        return;
    }
    importRows(delivery, true);
    if (colleagues) goOnWith(*colleagues, false);
    m_halfDone += delivery.header();
}

void TakingIn::goOnWith(const InTransRecord& header, bool asLeft) {
    Delivery delivery;
    delivery.LoadGridXmitIn(header);
    m_desk.tell(QString("goes on with %1 files of %2").arg(delivery.rows().size()).arg(header.TransID));
    if (asLeft && m_desk.chance.oneIn(2)) importListed(delivery);  // as he has left it
    importUntilEmpty(delivery);
}

void TakingIn::importUntilEmpty(Delivery& delivery) {
    // Of two revisions in one delivery the second clashes with the first once that is there.
    for (int again = 0; again < 5 && !delivery.rows().isEmpty(); ++again) importRows(delivery);
    for (const ImportFileRecord& left : delivery.rows())
        m_desk.blame("Left in the list: " + left.SHORTFILE + ", " + left.COMMENTS.simplified());
}

void TakingIn::importRows(Delivery& delivery, bool onlySome) {
    // Those of a mistake have been deleted.
    for (int row = int(delivery.rows().size()) - 1; row >= 0; --row)
        if (delivery.hasLostItsFile(row)) delivery.removeLostRow(row);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        if (!delivery.SelectInXmitDocRow(row)) return m_desk.blame("A row can't be selected");
        giveNumber(delivery, row);
        decideOn(delivery, row);
        if (onlySome && delivery.isTicked(row) && m_desk.chance.oneIn(2)) {
            delivery.toggleTick(row);
            m_desk.tell("leaves that for later");
        }
    }
    importListed(delivery);
}

void TakingIn::importListed(Delivery& delivery) {
    const QList<ImportFileRecord> before = delivery.rows();
    (void)delivery.RunImport();
    for (const ImportFileRecord& one : before)
        if (m_isWanted.value(one.file()) &&
            std::ranges::none_of(delivery.rows(), [&](const ImportFileRecord& left) {
                return left.StagingKey == one.StagingKey;
            }))
            m_desk.meant.take(one.file());
    issueWhatWaits();
}

/// He knows which drawing it is.
void TakingIn::giveNumber(Delivery& delivery, int row) {
    static const QRegularExpression like("May be a revision of (.+) Sht\\. ");
    const ImportFileRecord listed = delivery.rows().at(row);
    const int drawing = Sent::in(listed.file()).drawing;
    const auto known = documentOf(drawing);
    const QString ours = known ? withoutLegend(known->DWGNO, known->REVDESCRIPTION) : QString();
    if (listed.COMMENTS.contains("Another drawing needs another number")) {
        const DocRecord& record = delivery.selected()->record;
        QString& number = m_renumbered[drawing];
        if (known) number = ours;
        if (number.isEmpty())
            number = (m_desk.project == u"SCHOOL" ? 'Y' : 'Z') +
                     withoutLegend(record.DWGNO, record.REVDESCRIPTION).mid(1);
        m_desk.tell("receives " + listed.SHORTFILE + ": " + listed.COMMENTS.simplified());
        delivery.editSelected("SHORTDWGNO", number);
    } else if (known && (listed.COMMENTS.contains(like) ||
                         (m_renumbered.contains(drawing) && listed.COMMENTS.contains("A new document")))) {
        m_desk.tell("receives " + listed.SHORTFILE + ": " + listed.COMMENTS);
        delivery.editSelected("SHORTDWGNO", ours);
    }
}

void TakingIn::decideOn(Delivery& delivery, int row) {
    const QString status = Sent::in(delivery.rows().at(row).file()).status();
    if (delivery.selected()->record.ISSUE != status) delivery.editSelected("ISSUE", status);
    const ImportFileRecord entry = delivery.rows().at(row);
    const QStringList offered = delivery.selected()->solutions;
    QString line = "receives " + entry.SHORTFILE + " as " + entry.DWGNO + " Sht. " + entry.SHEETNO + ": " +
                   entry.COMMENTS.simplified();
    bool& isWanted = m_isWanted[entry.file()];
    if (entry.COMMENTS.startsWith("Comes along")) {
        isWanted = std::ranges::any_of(delivery.rows().first(row), [&](const ImportFileRecord& other) {
            return RemoveExtension(other.file()) == RemoveExtension(entry.file()) &&
                   m_isWanted.value(other.file());
        });
    } else if (offered.isEmpty()) {
        isWanted = true;
    } else {
        const QString solution = choose(entry.COMMENTS, offered, entry.file());
        isWanted = solution != solutions::cancel;
        delivery.chooseSolution(solution);
        line += " -> " + solution;
    }
    m_desk.tell(line);
}

/// Nobody imports what has come already, or is told to be older. Else the first solution is as good as
/// another one that makes a revision.
QString TakingIn::choose(const QString& comment, const QStringList& offered, const QString& path) {
    const Sent sent = Sent::in(path);
    life::Chance& chance = m_desk.chance;
    if (sent.drawing >= letters) return chooseForLetter(comment, offered);
    if (comment.contains("Has come already") || comment.contains("copy with remarks"))
        return solutions::cancel;
    // He has tried to put it beside ours.
    static const QRegularExpression refused("left out|There are no mark up files");
    if (!m_desk.person.told.filter(refused).filter(GetFileNameOfPath(RemoveExtension(path))).isEmpty()) {
        m_leftOut += path;
        return solutions::cancel;
    }
    if (const auto ours = documentWith(sent)) {
        const bool isArchived = !isInRegister(*ours, u"MAIN");
        const bool goesBeside = !isArchived || comment.contains("puts yours beside it");
        for (const QString& file : files::set(RemoveExtension(path)))
            if (goesBeside && offered.contains(solutions::markUps) && Sent::in(file).text() == sent.text() &&
                !hasType(*ours, GetExtension(file)))
                return solutions::markUps;
        if (isArchived) return solutions::cancel;
    }
    // The right one has come since, or the issued one.
    if (const auto latest = m_desk.meant.latest(sent.drawing);
        latest && sent.revision == latest->revision && latest->isLaterThan(sent))
        return solutions::cancel;
    if (comment.contains("OLDER")) {
        const bool keepsOlder = chance.oneIn(2) && offered.contains(solutions::latestAtStated) &&
                                m_desk.person.told.filter("was found in the archive").isEmpty();
        return keepsOlder ? solutions::latestAtStated : solutions::cancel;
    }
    QStringList revising = offered;
    revising.removeAll(solutions::markUps);  // it isn't the same one
    if (comment.contains('"' + solutions::replace + "\" leaves it revision"))
        revising.removeAll(solutions::replace);
    const QString first = revising.value(0);
    // It may be another drawing, or a draft is under way, which has to wait.
    if (first == solutions::nextSheet)
        return offered.contains(solutions::nextRevision) ? solutions::nextRevision : solutions::cancel;
    const bool hasOtherLegend = comment.contains("makes it revision");
    revising.removeIf([&](const QString& one) {
        return one != solutions::latestAtStated && (one != solutions::nextRevision || hasOtherLegend);
    });
    return first == solutions::replace || revising.isEmpty() || !chance.oneIn(3) ? first
                                                                                 : chance.among(revising);
}

/// Nobody wants it in the drawing's place, but who isn't told can't know.
QString TakingIn::chooseForLetter(const QString& comment, const QStringList& offered) {
    static const QRegularExpression differs("came as|has the title|copy with remarks");
    if (comment.contains("Has come already")) return solutions::cancel;
    if (!comment.contains(differs))
        m_desk.blame("It isn't told that this may be another document: " + comment);
    return offered.contains(solutions::nextSheet) ? solutions::nextSheet : solutions::cancel;
}

void TakingIn::drop() {
    QStringList paths = m_desk.arrived;
    putDocumentsFirst(paths);
    QSet<QString> taken;
    for (const QString& path : std::as_const(paths)) {
        if (taken.contains(RemoveExtension(path))) continue;
        taken += RemoveExtension(path);
        DocRecord record = PrepareImportRec(path);
        if (fnSafeTrim(record.DWGNO).isEmpty()) {  // he would have to type one
            for (const QString& file : files::set(RemoveExtension(path))) files::remove(file);
            continue;
        }
        record.ISSUE = Sent::in(path).status();
        QString line = "drops " + GetFileNameOfPath(path) + " as " + sheetName(record);
        const bool isTaken = carryOut(planImport(record, [&](const ImportStatus& status) {
            const QString solution = choose(status.notice + ' ' + status.status, status.solutions, path);
            line += ": " + status.status.simplified() + " -> " + solution;
            return solution;
        }));
        m_desk.tell(line);
        for (const QString& file : files::set(RemoveExtension(path)))
            if (isTaken && Sent::in(file).text() == Sent::in(path).text()) m_desk.meant.take(file);
        issueWhatWaits();
    }
}

/// Whether it has come to something.
bool TakingIn::carryOut(ImportPlan plan) {
    if (plan.next != ImportPlan::Next::Register) return plan.next == ImportPlan::Next::Finished;
    applyImportDefaults(plan.record);
    if (plan.record.PROJECT.isEmpty()) plan.record.PROJECT = "BRIDGE";
    plan.record.DSIZE = importedBase;
    if (!subRegisterDoc(plan.record, {.predecessor = plan.predecessor, .original = plan.original}))
        m_desk.blame("Not registered: " + sheetName(plan.record));
    return true;
}

/// He knows which drawing it is.
void TakingIn::collect() {
    for (const QString& path : std::as_const(m_desk.arrived)) {
        const Sent sent = Sent::in(path);
        const auto ours = inForce(sent.drawing);
        const auto latest = m_desk.meant.latest(sent.drawing);
        if (!ours || !latest || sent.revision <= latest->revision || m_desk.meant.draft(sent.drawing))
            continue;
        m_desk.tell("collects " + GetFileNameOfPath(path) + " for " + sheetName(*ours));
        const bool isTaken = carryOut(planNextRevision(*ours, path, [&](const ImportStatus& status) {
            m_desk.tell(status.status.simplified());
            return status.solutions.value(0);
        }));
        for (const QString& file : files::set(RemoveExtension(path)))
            if (isTaken && Sent::in(file).text() == sent.text()) m_desk.meant.take(file);
    }
}

/// Where it can't come in force at once, he is told that it is a draft for now.
void TakingIn::issueWhatWaits() {
    for (DocRecord& document : documentsIn("MAIN")) {
        if (isIssued(document) || files::read(document.DWGFILE).contains("for comment")) continue;
        if (Sent::in(document.DWGFILE).drawing >= letters) continue;  // remarks are in force for nobody
        if (!inForce(Sent::in(document.DWGFILE).drawing))
            return m_desk.blame("A draft, though nothing else is in force: " + sheetName(document));
        if (m_desk.person.told.filter("For now it is a draft").isEmpty())
            return m_desk.blame("A draft without a word: " + sheetName(document));
        m_desk.tell("issues " + sheetName(document));
        if (!IssueDoc(document, IssuedFrom::Desktop)) m_desk.blame("Not issued: " + sheetName(document));
    }
}

}  // namespace received
