#include "config/state.h"
#include "docfiles/file_copies.h"
#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/cad_lists.h"
#include "parts/catalogue.h"
#include "parts/lists.h"
#include "parts/lookups.h"
#include "platform/values/values.h"
#include "register/distribution.h"
#include "register/document_state.h"
#include "register/history.h"
#include "register/read.h"
#include "register/remote.h"
#include "transmittals/remote/made_away.h"

/// What hangs on a document that was made on the portable data set, and comes home with it.

namespace remote {

namespace {

QString inWords(const QList<PartsListRow>& rows) {
    QStringList words;
    for (const PartsListRow& row : rows)
        words.append(row.label + ' ' + row.partNo + ": " + QString::number(row.quantity));
    return words.join(", ");
}

/// Nobody finds them there any more: the list goes with the copy.
QString noteOnPartsLeftOut(const DocRecord& copy, const QString& why, const QList<PartsListRow>& rows) {
    return "These parts of " + sheetName(copy) + " are not in its list here (" + why + "): " + inWords(rows);
}

}  // namespace

/// The history of what went along has stayed here, and an issue there has noted a step of its own for it.
void MadeAway::takeHistory(const DocRecord& made) {
    const DocKey key = GetDocKey(made);
    const QList<HistoryItem> here = historyOf(key);
    const BorrowedTable there = portableTable("HISTORY", made.DBSOURCE, m_portable[made.DBSOURCE]);
    for (const HistoryItem& step : historyOf(there, key)) {
        const bool isOwn = values::same(step.Revto, fnSafeTrim(made.REVDESCRIPTION));
        const auto isIt = [&](const HistoryItem& known) { return values::same(known.Revto, step.Revto); };
        if (isOwn || std::ranges::none_of(here, isIt)) (void)AddHistoryItem(key, step);
    }
}

/// Parts lists don't travel, so what isn't listed there wasn't struck off: it stays. Answers whether a list
/// from CAD was among them, by which the earlier one has gone already.
bool MadeAway::takePartsList(const DocRecord& made, const std::optional<DocRecord>& predecessor,
                             bool hasNewParts) {
    if (!glb_ServerSettings.PartsEnabled || isInRegister(made, u"SCAN")) return false;
    QList<PartsListRow> there = m_portable.partsListOf(GetDocKey(made)), before;
    if (predecessor)
        for (const char* source : {"MAIN", "ARCH"})
            before += m_portable.partsListOf({predecessor->DWGNO, predecessor->SHEETNO, source});
    // A new list from CAD is whole: the earlier one has gone here.
    const bool isExtracted = hasNewParts && std::ranges::any_of(there, [&](const PartsListRow& row) {
                                 return !row.addedByHand() && !before.contains(row);
                             });
    // The release there has copied what stood on the earlier one's list, perhaps for years.
    there.removeIf(
        [&](const PartsListRow& row) { return before.contains(row) && (row.addedByHand() || !isExtracted); });
    if (there.isEmpty()) {
        m_listsAtHome.append(GetDocKey(made));
        return false;
    }
    QStringList listed, replaced;
    for (const PartsListRow& row : there) listed.append(row.partNo);
    if (const QString why = objectionTo(Operation::EditPartsList, made, Objection::Person); !why.isEmpty()) {
        m_run.note(noteOnPartsLeftOut(made, why, there));
        return false;
    }
    QList<PartsListChange> changes;
    for (const PartsListRow& row : GetPartsListRows(GetDocKey(made)))
        if (listed.contains(row.partNo, Qt::CaseInsensitive)) {
            changes.append({row, {}});
            if (!there.contains(row)) replaced.append(row.partNo);
        }
    for (const PartsListRow& row : there) changes.append({{}, row});
    if (!changePartsList(GetDocKey(made), changes))
        throw NotTransferred{"The parts list of " + sheetName(made) + " was changed meanwhile"};
    m_listsAtHome.append(GetDocKey(made));
    takeParts(listed);
    m_run.note(sheetName(made) + " has these parts as they were listed there, not as in the earlier revision",
               replaced);
    return !std::ranges::all_of(there, &PartsListRow::addedByHand);
}

/// The parts themselves, where they were created there. Both sides may have given a number to a part of their
/// own.
void MadeAway::takeParts(const QStringList& partNos) {
    const QHash<QString, QStringList> here = partColumns(partNos, {"DESC"});
    QStringList left, others;
    for (const PartRec& part : m_portable.partsNamed(partNos)) {
        if (const auto known = here.constFind(matchKey(part.PartNo)); known != here.constEnd()) {
            if (!values::same(known->value(0), part.DESC))
                others.append(part.PartNo + " (there " + part.DESC + ", here " + known->value(0) + ')');
        } else if (addNewPart(part) == NewPart::NotAllowed) {
            left.append(part.PartNo + " (" + part.DESC + ')');
        } else if (!part.Group.isEmpty()) {
            AddPartGroup(part.Group, "Auto created group", {}, false);
        }
    }
    m_run.note("These parts were created there, and you do not have the rights to create them here", left);
    m_run.note("These part numbers may stand for other parts here. Look at the parts lists", others);
}

void MadeAway::addParts(const DocRecord& copy, const std::optional<DocRecord>& host) {
    if (!glb_ServerSettings.PartsEnabled || isInRegister(copy, u"SCAN")) return;
    QList<PartsListRow> there = m_portable.partsListOf(GetDocKey(copy));
    if (there.isEmpty()) return;
    const QList<PartsListRow> here = host ? GetPartsListRows(GetDocKey(*host)) : QList<PartsListRow>();
    there.removeIf([&](const PartsListRow& row) { return here.contains(row); });
    there = enteredRows(copy, there);  // a list from CAD comes home with the drawing
    if (there.isEmpty()) return;
    QStringList partNos;
    QList<PartsListChange> added;
    for (const PartsListRow& row : std::as_const(there)) {
        partNos.append(row.partNo);
        added.append({{}, row});
    }
    takeParts(partNos);
    const QString why = host ? objectionTo(Operation::EditPartsList, *host) : "It waits for your decision";
    if (why.isEmpty()) {
        if (!changePartsList(GetDocKey(*host), added)) throw NotTransferred();
        m_listsAtHome.append(GetDocKey(copy));
    }
    m_run.note(why.isEmpty()
                   ? "The parts list of " + sheetName(*host) + " has got these parts: " + inWords(there)
                   : noteOnPartsLeftOut(copy, why, there));
    if (const QString note = why.isEmpty() ? noteOnNextList(*host) : QString(); !note.isEmpty())
        m_run.note(note);
}

QList<DistributionItem> MadeAway::recipientsThere(const DocRecord& copy) const {
    return LoadDistributionList(portableTable("DISTRIBUTION", copy.DBSOURCE, m_portable[copy.DBSOURCE]),
                                GetDocKey(copy));
}

void MadeAway::takeRecipients(const DocRecord& made, const DocKey& here,
                              const std::optional<DocRecord>& predecessor) {
    const QList<DistributionItem> all = recipientsThere(made);
    QStringList sent, before;
    for (const DistributionItem& one : all)
        if (one.Actioned) sent.append(one.Name);
    if (DocRecord earlier = predecessor.value_or(DocRecord()); predecessor)
        for (const char* source : {"MAIN", "ARCH"}) {
            earlier.DBSOURCE = source;
            for (const DistributionItem& one : recipientsThere(earlier)) before.append(one.Name);
        }
    // Who only waits there because he had the earlier one may have been struck off here.
    QList<DistributionItem> own = all;
    own.removeIf([&](const DistributionItem& one) {
        return !one.Actioned && before.contains(one.Name) && !sent.contains(one.Name);
    });
    if (!addFromElsewhere(here, own)) throw NotTransferred();
}

void MadeAway::noteRecipients(const DocRecord& copy) {
    QStringList names;
    for (const DistributionItem& one : recipientsThere(copy))
        // Those of earlier sessions have been named before.
        if (const QDate day = values::date(one.Date).date();
            !day.isValid() || day >= m_wentOut.begun().date())
            names.append(one.Name + " (" + (one.Actioned ? one.Date : "waits") + ')');
    m_run.note(sheetName(copy) + " was sent there, or is to be. Enter these people on its Dist. tab", names);
}

/// Another document may have its number here.
bool MadeAway::isHere(const DocRecord& made) {
    const auto here = findDocument(fnSafeTrim(made.DWGNO), fnSafeTrim(made.SHEETNO), "MAIN");
    return here && isCopyOf(made.DWGFILE, here->DWGFILE);
}

/// What was kept from others there isn't public here.
void MadeAway::takeTrustees(const DocRecord& made) {
    const QString number = fnSafeTrim(made.DWGNO), sheet = fnSafeTrim(made.SHEETNO);
    const QList<Trustee> there = trusteesThere(made);
    if (there.isEmpty() || !isHere(made)) return;
    const auto isUser = [](const Trustee& one) { return values::same(one.name, glb_strUserName.trimmed()); };
    // Its import has kept it for the user alone. Others have it from its drawing.
    if (!std::ranges::all_of(docTrustees(number, sheet), isUser)) return;
    SetDocTrustee(glb_strUserName.trimmed(), "P", number, sheet, TrusteeRights::all());
    for (const Trustee& one : there)
        if (!isUser(one)) SetDocTrustee(one.name, one.isGroup ? "G" : "P", number, sheet, one.rights);
}

QList<Trustee> MadeAway::trusteesThere(const DocRecord& made) const {
    return docTrustees(BorrowedTable("SECURITYTBL", m_portable["MAIN"]), fnSafeTrim(made.DWGNO),
                       fnSafeTrim(made.SHEETNO));
}

}  // namespace remote
