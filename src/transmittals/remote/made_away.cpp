#include "transmittals/remote/made_away.h"

#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/create/predecessor.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "parts/lists.h"
#include "parts/side_files.h"
#include "register/add_to_desk.h"
#include "register/document_marks.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/trustees.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/inbound/rows.h"

namespace remote {

namespace {

QString projectFolder(const QString& project) {
    if (const auto path = fnGetProjectPath(project); path && !path->isEmpty()) return *path;
    if (!ask::confirmed("The project " + project +
                        " doesn't exist on the host\r\nCreate a project with this name ?"))
        throw NotTransferred();
    return fnAddBackslash(glb_strCentralPath.trimmed()) + files::cleanName(project);
}

/// Why the user may not issue the successor of a document here. On the portable data set nobody signs.
QString objectionToIssuing(const DocRecord& made, DocRecord predecessor) {
    if (glb_ServerSettings.WORKFLOW && !fnGetDocWorkFlowName(made).isEmpty())
        return "It has to be signed first.";
    predecessor.ISSUE = "READY_FOR_REISSUE";
    return objectionTo(Operation::Issue, predecessor, Objection::Person);
}

/// On the portable data set he may have had other rights. Here it comes from outside, like any file.
QString objectionToMaker(const std::optional<DocRecord>& predecessor) {
    const QString why = objectionToRegistering(predecessor.has_value());
    return why.isEmpty() && predecessor ? objectionTo(Operation::Supersede, *predecessor, Objection::Person)
                                        : why;
}

/// Any other one of its drawing that is here. It may lie in an application's folder.
DocKey otherSheetOf(const DocRecord& made) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    const QString number = fnSafeTrim(made.DWGNO);
    auto row = documents->read("SELECT [SHEETNO] FROM " + documents.quoted() +
                                   " WHERE [DWGNO] = ? AND [SHEETNO] <> ? ORDER BY [SHEETNO]",
                               {number, fnSafeTrim(made.SHEETNO)});
    return row.next() ? DocKey{number, row.text(0).trimmed(), "MAIN"} : DocKey();
}

/// Whoever issued it on the portable data set may not do so here.
void waitForIssue(DocRecord& host, const std::optional<DocRecord>& predecessor) {
    host.ISSUE = predecessor ? "READY_FOR_REISSUE" : "REGISTERED";
    if (predecessor) host.TMPOS = predecessor->DWGNO;  // those between them were archived there
    host.ISSDATE = values::unsetDate();
    host.ISSUEBY = "NOT ISSUED";
}

}  // namespace

DocRecord withoutMarks(DocRecord document) {
    const bool isOut = document.ONLINE.contains("REMOTE", Qt::CaseInsensitive),
               hasStayed = document.LOCATIONNOTE.startsWith(broughtBack);  // it comes from a laptop again
    if (!isOut && !hasStayed) return document;
    document.ONLINE = document.LOCATION = "ONLINE";
    document.LOCATIONNOTE = "n/a";
    return document;
}

void MadeAway::take(const DocRecord& made) {
    // A scan may have the number of another document.
    if (isInRegister(made, u"SCAN")) {
        refuseIf(objectionToKey(made.DWGNO, made.SHEETNO));
        return add(made, {});
    }
    if (const QString taken = objectionToNumber(made.DWGNO, made.SHEETNO); !taken.isEmpty()) {
        if (!m_wentOut.isKept() || m_wentOut.has(GetDocKey(made))) refuseIf(taken);
        return leaveToBeSolved(made);
    }
    if (isInRegister(made, u"ARCH")) return add(made, {});
    const QList<DocRecord> earlier = predecessorsToTake(made);
    for (const DocRecord& one : earlier) refuseIf(objectionToLeaving(one));
    for (const DocRecord& one : earlier) takeAsNext(one);
    takeAsNext(made);
}

/// Those that were made there, too, and must be here before their own successor: the earliest first.
QList<DocRecord> MadeAway::predecessorsToTake(const DocRecord& made) const {
    QList<DocRecord> earlier;
    QSet<QString> numbers{matchKey(fnSafeTrim(made.DWGNO))};  // a damaged data set may lead in a circle
    for (QString number = fnSafeTrim(made.TMPOS); !number.isEmpty() && !numbers.contains(matchKey(number));) {
        const auto previous = readCopy(m_portable, {number, made.SHEETNO, "MAIN"});
        if (!previous || sessionOfCopy(*previous) != sessionOfCopy(made) ||
            !objectionToNumber(previous->DWGNO, previous->SHEETNO).isEmpty())
            break;
        earlier.prepend(*previous);
        numbers.insert(matchKey(number));
        number = fnSafeTrim(previous->TMPOS);
    }
    return earlier;
}

void MadeAway::takeAsNext(const DocRecord& made) {
    const auto predecessor = predecessorOf(made);
    clashes(made, predecessor) ? leaveToBeSolved(made) : add(made, predecessor);
}

/// The revision here that it was made from. Those between them have been issued and archived there.
std::optional<DocRecord> MadeAway::predecessorOf(const DocRecord& made) const {
    QStringList numbers{fnSafeTrim(made.DWGNO)};
    for (QString number = fnSafeTrim(made.TMPOS); !number.isEmpty() && !numbers.contains(number);) {
        const DocKey key{number, made.SHEETNO, "MAIN"};
        if (const auto here = findDocument(number, made.SHEETNO, "MAIN")) {
            // The host may have given the number to a revision of its own.
            return isOriginalOf(made, *here, key, m_wentOut) ? here : std::nullopt;
        }
        numbers.append(number);
        const auto between = m_portable.read({number, made.SHEETNO, "ARCH"});
        number = between ? fnSafeTrim(between->TMPOS) : QString();
    }
    return {};
}

bool MadeAway::clashes(const DocRecord& made, const std::optional<DocRecord>& predecessor) const {
    if (predecessor && isIssued(made)) {
        const auto latest = latestRevisionOf(made);
        if (latest && GetDocKey(*latest) != GetDocKey(*predecessor)) return true;
        for (const Objection& against : objectionsTo(Operation::Supersede, *predecessor)) {
            if (against.kind == Objection::State || against.kind == Objection::Workflow) return true;
            if (against.kind == Objection::InUse) refuseIf(against.text);
        }
        return false;
    }
    DocRecord checked = made;
    if (!predecessor) checked.TMPOS.clear();
    const auto found = subCheckImportStatus(checked);
    if (!found) throw NotTransferred();
    return found->status != u"Ok";
}

/// Gives the record for the host, with its files there. The office may have moved the drawing to another
/// project meanwhile, which is kept from others or needs signatures.
DocRecord MadeAway::placeFiles(const DocRecord& made, const std::optional<DocRecord>& before) const {
    DocRecord host = withoutMarks(made);
    if (before && !fnSafeTrim(before->PROJECT).isEmpty()) host.PROJECT = before->PROJECT;
    const QString folder = projectFolder(fnSafeTrim(host.PROJECT));
    if (!made.FILEDESC.isEmpty()) {
        makeProjectFolder(folder);
        setFileBase(host, firstFree(fnAddBackslash(folder) + baseNameOf(made), [&](const QString& base) {
                        return !isNamedByAnother(host, base) && holdsOnlyCopies(base, made.FILEDESC);
                    }));
        host.DRGNO = GetFileNameOfPath(host.FILEDESC);
    }
    copyFiles(made, host.FILEDESC, {.only = isNewerCopy});
    return host;
}

/// Registers it here, and in the same step what it goes on from.
void MadeAway::save(const DocRecord& made, DocRecord& host, const std::function<void()>& goOn) {
    const auto number = lockRevisions(host);
    JointTransaction whole(
        {.before = partsDatabase(), .deciding = registerKey(host.DBSOURCE), .made = GetDocKey(host)});
    requirePlaceInForce(host);
    ::require(fnSaveDoc(host, SaveMode::New));
    goOn();
    takeTrustees(made);
    whole.commit();
}

void MadeAway::replace(const DocRecord& predecessor, const DocRecord& made, DocRecord& host) {
    const auto save = [&] {
        ::require(fnSaveDoc(host, SaveMode::New));
        // Those of its predecessor follow it.
        if (docTrustees(fnSafeTrim(predecessor.DWGNO), fnSafeTrim(predecessor.SHEETNO)).isEmpty())
            takeTrustees(made);
    };
    if (!handOver({.document = predecessor, .reason = {}}, host, save)) throw NotTransferred();
    (void)AddRecToDesktop(host);
}

void MadeAway::add(const DocRecord& made, const std::optional<DocRecord>& predecessor) {
    refuseIf(objectionToMaker(predecessor));
    // The office may have archived the revision before it meanwhile.
    const auto earlier = predecessor ? predecessor : latestRevisionOf(made);
    const auto& before = isInRegister(made, u"MAIN") ? earlier : predecessor;
    DocRecord host = placeFiles(made, isInRegister(made, u"SCAN") ? predecessor : earlier);
    // Its own successor has yet to come. Without the revision that it is to replace, it is no change.
    if (isInRegister(host, u"MAIN") && !(predecessor && isUnderChange(host)))
        host.ISSUE = statusOnArrival(host.ISSUE);
    if (before) keepReference(host, *before);  // the back office may have given it meanwhile
    const QString against = before && isIssued(made) ? objectionToIssuing(host, *before) : QString();
    if (!against.isEmpty()) {
        waitForIssue(host, predecessor);
        m_run.note(sheetName(host) + " was issued there, and waits here to be issued. " + against);
    }
    const bool hasNewParts = before && bringsPartsList(host, *before);
    if (!predecessor) {
        save(made, host, [&] {
            // Trustees don't travel.
            const Original original =
                earlier ? Original{GetDocKey(*earlier)} : Original{protectedSheetOf(host), true};
            takeOverTrustees(original, host);
            succeedArchived(original, host);
        });
        itemsFollowFromArchive(host);
        if (isInRegister(host, u"MAIN")) fileWithOtherSheet(otherSheetOf(host), GetDocKey(host));
    } else if (isIssued(made) && against.isEmpty()) {
        replace(*predecessor, made, host);
    } else {
        save(made, host, [&] {
            beginRevision(*predecessor, host, {});
            if (hasNewParts) ClearSheetPartsList(GetDocKey(host));
            awaitChange(host);
        });
    }
    m_wentOut.add(GetDocKey(made), filesOf(host));
    if (!takePartsList(made, before, hasNewParts) && hasNewParts) m_run.note(noteOnNewParts(GetDocKey(host)));
    takeHistory(made);
    // A copy-out that was broken off may have left the history at the office.
    if (isIssued(host)) (void)addIssueStep(host);
    takeRecipients(made, GetDocKey(made), before);
}

/// Its files are copied first, since the portable data set may be gone when somebody solves it. Conversions
/// and plots go to TEMP itself, and replace what has their name there.
void MadeAway::leaveToBeSolved(const DocRecord& made) {
    const QList<ImportFileRecord> waiting = stagedFiles({});
    const auto before = std::ranges::find_if(waiting, [&](const ImportFileRecord& one) {
        return values::same(one.DWGNO, fnSafeTrim(made.DWGNO)) &&
               values::same(one.SHEETNO, fnSafeTrim(made.SHEETNO)) && isCopyOf(one.file(), made.DWGFILE);
    });
    if (before == waiting.end()) {
        DocRecord copy = made;
        setFileBase(copy, freeBase(glb_strLocalPath.trimmed() + "\\TEMP\\RETURNED\\" + baseNameOf(made)));
        copyFiles(made, copy.FILEDESC, {});
        openTransmittal(m_clashes, fnSafeTrim(made.PROJECT));
        m_clashes = m_delivery.header().TransID;
        if (!stage(copy, {})) throw NotTransferred();
        m_delivery.CheckInXmitDocList();
    }
    m_run.note(
        sheetName(made) +
        " clashes with what is registered here. It waits for your decision on this computer, in inbound " +
        "Transmittal-" + (before == waiting.end() ? m_clashes : before->TRANSID));
    noteRecipients(made);
    addParts(made, {});
}

void MadeAway::openTransmittal(const QString& begun, const QString& project) {
    if (const auto header = begun.isEmpty() ? std::nullopt : ReadTransmittalInRec(begun))
        return m_delivery.LoadGridXmitIn(*header);
    if (!m_delivery.fnCreateInboundTransmittal(glb_strUserName)) throw NotTransferred();
    m_delivery.SetTransInValue("COMMENTS", fromRemoteWorking);
    m_delivery.SetTransInValue("PROJECT", project);
    m_delivery.SaveGridXmitIn();
}

void MadeAway::receive(const QList<DocRecord>& made, const DocKey& folder, const QString& transmittal) {
    if (const auto holder = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE))
        if (const QString why = objectionTo(Operation::Change, *holder); !why.isEmpty())
            throw NotTransferred{why + ", so what was made in its folder stays there"};
    openTransmittal(transmittal, fnSafeTrim(made.first().PROJECT));
    if (!fnHasDwgGotChildren(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE))
        (void)Createfold(folder.DWGNO, folder.SHEETNO, {}, folder.DBSOURCE);
    const auto staged = std::ranges::count_if(made, [&](const DocRecord& one) { return stage(one, folder); });
    m_delivery.CheckInXmitDocList();
    // Whoever has gone on with it since an earlier return means the file as it is now.
    for (int row = 0; row < m_delivery.rows().size(); ++row)
        if (m_delivery.rows().at(row).COMMENTS == isAnotherFile) m_delivery.toggleTick(row);
    const int added = m_delivery.RunImport(Delivery::Stopping::Never).imported;
    for (const DocRecord& one : made) takeTrustees(one);
    // Also those that didn't pass the check.
    const qsizetype failed = made.size() - added;
    m_run.note(QString("%1 Documents added").arg(added) +
               (failed > 0 ? QString(",%1 Documents failed").arg(failed) : QString()) +
               " in inbound Transmittal-" + m_delivery.header().TransID);
    if (added < staged)
        m_run.note("Those that failed are waiting on this computer's Inbound Transmittals page");
    for (const DocRecord& one : made) {
        const bool hasLists =
            !recipientsThere(one).isEmpty() || !m_portable.partsListOf(GetDocKey(one)).isEmpty();
        if (!hasLists || !isHere(one)) continue;  // that reads both files
        (void)takePartsList(one);
        takeRecipients(one, {one.DWGNO, one.SHEETNO, "MAIN"});
    }
    // Only their folder leads to those that weren't staged.
    if (staged < made.size()) throw NotTransferred();
}

QList<DocRecord> MadeAway::registeredSince(const QDateTime& begun) {
    const QList<DocKey> logged = m_portable.usedSince(begun);
    QList<DocRecord> made;
    for (const char* source : {"MAIN", "SCAN"}) {
        if (!m_portable.fnRW_ConnectPortable(source)) continue;
        const BorrowedTable documents = portableTable("NEWMAIN", source, m_portable[source]);
        auto row =
            documents->read("SELECT * FROM " + documents.quoted() +
                                " WHERE [DATE] >= ? AND [ONLINE] <> 'REMOTE' ORDER BY [DWGNO],[SHEETNO]",
                            {begun});
        while (row.next()) made.append(documentOf(row, source));
        for (const DocKey& key : logged)
            if (const auto one = m_portable.read({key.DWGNO, key.SHEETNO, source});
                one && fnSafeTrim(one->ONLINE) != u"REMOTE" && !made.contains(*one))
                made.append(*one);
    }
    return made;
}

void MadeAway::noteWhatStays() {
    if (!m_wentOut.begun().isValid()) return;
    QList<DocRecord> made = registeredSince(m_wentOut.begun());
    if (made.isEmpty()) return;
    QList<DocKey> keys, comeLater;
    for (const DocRecord& one : std::as_const(made)) keys.append(GetDocKey(one));
    QStringList sessions = m_portable.sessions();
    sessions.removeDuplicates();
    for (const QString& session : std::as_const(sessions))
        for (const DocRecord& folder : m_portable.documentsOf(session))
            comeLater += ReturnRWFolderSubEntries(GetDocKey(folder), m_portable[folder.DBSOURCE]);
    const QList<std::optional<DocRecord>> here = findDocuments(keys);
    const QList<ImportFileRecord> waiting = stagedFiles({});

    QStringList stays;
    for (qsizetype at = 0; at < made.size(); ++at) {
        const QString file = made[at].DWGFILE;
        const bool isStaged =
            std::ranges::any_of(waiting, [&](const auto& one) { return values::same(one.file(), file); });
        // The host may have given its number to another document, or have renumbered what came before.
        const bool hasCome =
            !sessionOfReturned(made[at]).isEmpty() || (here[at] && isCopyOf(file, here[at]->DWGFILE));
        if (!isStaged && !hasCome && !comeLater.contains(keys[at])) stays.append(sheetName(made[at]));
    }
    m_run.note("Made on the portable data set in no folder that went along, and left there", stays);
}

/// The import files it in the folder.
bool MadeAway::stage(const DocRecord& made, const DocKey& folder) {
    const auto isIts = [&](const ImportFileRecord& one) { return values::same(one.file(), made.DWGFILE); };
    if (std::ranges::any_of(m_delivery.rows(), isIts)) return true;
    try {
        m_delivery.stage(withoutMarks(made), made.DWGFILE,
                         {.folder = folder, .restricted = !trusteesThere(made).isEmpty()});
    } catch (const Failure& failure) {
        ask::message(
            "There was a problem getting an inbound document ID (INTRANS)\r\n"
            "Please investigate this situation before continuing\r\n" +
                failure.description(),
            ask::Icon::Exclamation);
        return false;
    }
    errAddTransInEntry({.TransID = m_delivery.header().TransID,
                        .Dwgno = fnSafeTrim(made.DWGNO),
                        .Sheetno = fnSafeTrim(made.SHEETNO),
                        .Revd = fnSafeTrim(made.REVDESCRIPTION),
                        .origfile = GetFileNameOfPath(made.DWGFILE),
                        .Doctype = made.EXT});
    return true;
}

}  // namespace remote
