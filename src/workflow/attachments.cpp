#include "workflow/attachments.h"

#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/access_rights.h"
#include "startup/operations.h"
#include "startup/result_security.h"
#include "workflow/signed_by.h"

namespace workflow {

namespace {

/// Adds the document, or tells why it can't be added.
void add(DocKeyList& list, const DocRecord& document, const QString& why) {
    if (why.isEmpty())
        list.add(GetDocKey(document));
    else
        ask::message(document.DWGNO + " Sht " + document.SHEETNO + '\n' + why, ask::Icon::Exclamation);
}

/// An issue note locks what is attached to it, and issues it in the end.
QString objectionToLocking(const WorkflowDocRecord& doc, const DocRecord& document) {
    if (!doc.is(issueNote)) return {};
    const QString why = objectionTo(Operation::AttachToIssueNote, document);
    if (!why.isEmpty() || isBeyondIssue(document)) return why;
    if (const QString path = objectionToPath(doc, document); !path.isEmpty())
        return "Can't be added because it is signed on another path.\n" + path;
    const QString other = objectionToSecondNote(doc, document);
    return other.isEmpty() ? other : "Can't be added. " + other;
}

/// Empty when the document suits the note.
QString refusal(const WorkflowDocRecord& doc, const DocRecord& document) {
    if (doc.is(issueNote) && isIssued(document)) return "Can't be added because it is already Issued";
    if (doc.is(changeRequest) && statusOf(document) != Status::Issued)
        return "Can't be added because it is not Issued";
    return objectionToLocking(doc, document);
}

}  // namespace

std::optional<DocRecord> readAttached(const DocKey& key) {
    return namesRegister(key.DBSOURCE) ? ReadRdb(key.DWGNO, key.SHEETNO, key.DBSOURCE) : std::nullopt;
}

std::optional<DocRecord> readIfKnown(const DocKey& key) {
    const auto document = readAttached(key);
    return document && mayKnowOf({key}).first() ? document : std::nullopt;
}

std::optional<DocRecord> findToShow(const DocKey& key) {
    const auto document = readIfKnown(key);
    const bool mayHaveGone = !document && registerKey(key.DBSOURCE) == u"MAIN";
    return mayHaveGone ? readIfKnown({key.DWGNO, key.SHEETNO, "ARCH"}) : document;
}

DocKeyList withDeskDocuments(const WorkflowDocRecord& doc, const QList<DocKey>& documents) {
    DocKeyList list = ParseDocList(doc.Document);
    if (!doc.is(issueNote) && !doc.is(changeRequest)) return list;
    for (const DocKey& key : documents)
        if (const auto document = readIfKnown(key)) add(list, *document, refusal(doc, *document));
    return list;
}

DocKeyList withDocuments(const WorkflowDocRecord& doc, const QList<DocKey>& documents) {
    DocKeyList list = ParseDocList(doc.Document);
    for (const DocKey& key : documents)
        if (const auto document = readIfKnown(key)) add(list, *document, objectionToLocking(doc, *document));
    return list;
}

DocKeyList withoutDocument(const WorkflowDocRecord& doc, const DocKey& key) {
    DocKeyList list = ParseDocList(doc.Document);
    const QString user = fnSafeTrim(glb_strUserName);
    const auto document = readAttached(key);
    const bool may =
        !document || values::same(fnSafeTrim(doc.SubMit), user) || GetDocRights(*document, user).Edit;
    if (!refused(may ? "" : "You do not have the rights to change " + sheetName(*document))) list.remove(key);
    return list;
}

void sendToDesktop(const DocKey& key) {
    const auto document = findToShow(key);
    if (!document) return;
    const bool shown = glb_IntCurrentDesktop <= recentTray;
    if (!AddToDeskTable({.DWGNO = key.DWGNO, .SHEETNO = key.SHEETNO, .DBSOURCE = document->DBSOURCE},
                        deskTable(shown ? glb_IntCurrentDesktop : 0)))
        throw Failure(key.DWGNO + " could not be put on the desktop");
    if (shown) RefreshDesktopRow(*document);
}

}  // namespace workflow
