#include "submissions/publishing.h"

#include <QSet>
#include <optional>

#include "config/condition.h"
#include "config/state.h"
#include "desktop/desk_documents.h"
#include "docfiles/application_papers.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "lifecycle/gates.h"
#include "lifecycle/import/receipts.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/access_rights.h"
#include "startup/operations.h"
#include "startup/result_security.h"
#include "submissions/applications.h"
#include "submissions/left_out.h"
#include "submissions/references.h"

namespace {

using database::Type;

const QString tagTable = QStringLiteral("PublishTag"), requestTable = QStringLiteral("PublishRequest");
const QString whereKey = QStringLiteral(" WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [DBSOURCE] = ?");
const QString mayNotEdit = QStringLiteral("You do not have the security clearence to do this");

database::Values keyValues(const DocKey& document) {
    return {document.DWGNO, document.SHEETNO, document.DBSOURCE};
}

bool hasRow(const BorrowedTable& table, const DocKey& document) {
    return table->read("SELECT 1 FROM " + table.quoted() + whereKey, keyValues(document)).next();
}

void createTable(const QString& name, const QList<database::Column>& further = {}) {
    const QList<database::Column> key = {
        {"DWGNO", Type::Text, 30}, {"SHEETNO", Type::Text, 4}, {"DBSOURCE", Type::Text, 30}};
    const BorrowedTable table(name, "CRVDB");
    table->catalogue().createTable(table.name(), key + further);
}

void setRow(const QString& name, const DocKey& document, bool isThere) {
    const BorrowedTable table(name, "CRVDB");
    if (!table->catalogue().table(table.name())) createTable(name);
    if (!isThere)
        table->execute("DELETE FROM " + table.quoted() + whereKey, keyValues(document));
    else if (!hasRow(table, document))
        table->execute("INSERT INTO " + table.quoted() + " ([DWGNO],[SHEETNO],[DBSOURCE]) VALUES (?,?,?)",
                       keyValues(document));
}

/// A document has one request. The one that takes it off another applicant's case, or publishes it with that,
/// may not have been met yet. Nobody is asked about a reference that has been corrected since.
bool mayReplaceRequest(const BorrowedTable& requests, const DocKey& document, const QString& reference,
                       bool unpublish) {
    QString other;
    bool withdraws = false;
    {
        auto earlier =
            requests->read("SELECT [BOID],[UNPUB] FROM " + requests.quoted() + whereKey, keyValues(document));
        if (earlier.next()) {
            other = earlier.text(0);
            withdraws = earlier.boolean(1);
        }
    }
    if (other.isEmpty() || values::same(other, reference) || (unpublish && !withdraws)) return true;
    const auto paper =
        withdraws ? std::nullopt : findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE);
    if (paper && !otherReferences(*paper, reference).contains(other, Qt::CaseInsensitive)) return true;
    const QString name = document.DWGNO + " Sht. " + document.SHEETNO;
    if (!ask::confirmed(name + " was to be " + (withdraws ? "taken off the web site" : "published") +
                            " under the reference " + other + ".\r\nIf that hasn't been done yet, it " +
                            (withdraws ? "stays there" : "isn't shown there") +
                            ": this request would take the place of that one.\r\n\r\nGo on ?",
                        ask::Icon::Exclamation, ask::productName, 2))
        return false;
    // The question may have waited for hours.
    if (!unpublish && !fnIsDocPublishable(document))
        throw Failure(name + " may not be published any more: somebody has prevented that meanwhile");
    return true;
}

/// Further revisions of these drawings that may be on the web site, also without their mark: that may have
/// been taken away since. A folder holds only one of each.
QList<DocKey> otherRevisionsOnSite(const QList<DocKey>& documents) {
    constexpr qsizetype atOnce = 50;
    QList<Condition> beginAlike;
    QSet<QString> drawings;
    for (const auto& document : findDocuments(documents)) {
        if (!document) continue;
        const QString stem = withoutLegend(document->DWGNO, document->REVDESCRIPTION);
        beginAlike.append(columnBeginsWith("DWGNO", stem));
        drawings.insert(matchKey(stem, document->SHEETNO));
    }
    QList<TableQuestion> questions;
    for (qsizetype from = 0; from < beginAlike.size(); from += atOnce)
        for (const char* source : {"MAIN", "ARCH"}) {
            const Condition any = anyOf(beginAlike.mid(from, atOnce));
            questions.append({"NEWMAIN", source, "[DWGNO],[SHEETNO],[REVDESCRIPTION]", any.text, any.values});
        }
    QList<DocKey> others;
    readTogether(questions, [&](qsizetype question, const database::Reader& row) {
        const DocKey key{row.text(0).trimmed(), row.text(1).trimmed(), question % 2 == 0 ? "MAIN" : "ARCH"};
        if (drawings.contains(matchKey(withoutLegend(key.DWGNO, row.text(2).trimmed()), key.SHEETNO)) &&
            !documents.contains(key) && !others.contains(key))
            others.append(key);
    });
    return others;
}

/// What else belongs to the current application, whose folder has these entries.
QList<DocKey> furtherOnSite(const DocRecord& application, const QList<DocKey>& entries) {
    QList<DocKey> further;
    // An application's overview holds its form alone, and that the rest.
    if (isApplicationOverview(application))
        for (const DocKey& form : entries) further += ReturnFolderSubEntries(form);
    const DocKey current = GetDocKey(application);
    further += otherRevisionsOnSite(entries + further + QList{current});
    // The applicant may have sent another form after the case was closed with all that belonged to it.
    const QList<DocKey> forms = isApplicationOverview(application) ? entries : QList{current};
    for (const DocKey& earlier : otherRevisionsOnSite(forms)) further += ReturnFolderSubEntries(earlier);
    // Who starts from a replaced revision means that one, and not what is in force.
    if (isInRegister(application, u"ARCH"))
        further.removeIf([](const DocKey& one) { return registerKey(one.DBSOURCE) == u"MAIN"; });
    return further;
}

/// Whose folder is withdrawn, or kept from being published. Whoever has added the applicant's letter just now
/// has that selected, which has no folder: the rest would stay on the web site, or get there.
DocRecord holderOfFolder(const QString& question) {
    const DocRecord form = isApplicationOverview(glb_CurrentDoc) ? glb_CurrentDoc : formOf(glb_CurrentDoc);
    const bool isOther = GetDocKey(form) != GetDocKey(glb_CurrentDoc);
    return isOther && ask::confirmed(sheetName(glb_CurrentDoc) + " belongs to the application " +
                                         sheetName(form) + ".\r\n\r\n" + question,
                                     ask::Icon::Question, ask::productName, 2)
               ? form
               : glb_CurrentDoc;
}

/// Without those that the user may not know of: a folder can hold some.
QList<DocKey> documentsIn(PublishScope scope, const DocRecord& holder, bool withdrawsAll) {
    const DocKey current = GetDocKey(holder);
    QList<DocKey> documents;
    if (scope == PublishScope::Folder) documents = ReturnFolderSubEntries(current);
    if (withdrawsAll) documents += furtherOnSite(holder, documents);
    documents += scope == PublishScope::Selected ? GetDeskDocs(DeskDocs::Selected) : QList{current};
    const QList<DocKey> known = onlyKnown(documents);
    if (withdrawsAll && known.size() < documents.size()) {
        QList<DocKey> hidden = documents;
        hidden.removeIf([&](const DocKey& one) { return known.contains(one); });
        if (arePublishable(hidden).contains(true))
            ask::message(
                "Documents of this application that need somebody with other rights may still be on the web "
                "site.\r\nAsk your manager to take them off.",
                ask::Icon::Exclamation);
    }
    return known;
}

/// What the person may not do to any document is refused at once, in these words. A set takes the right to
/// edit documents as well, unless it is a selection that is taken off again.
QString objectionToPublishing(PublishScope scope, bool unpublish) {
    const Rights rights = Rights::ofUser();
    const bool needsEdit = scope == PublishScope::Folder || (scope == PublishScope::Selected && !unpublish);
    if (needsEdit && !isShown(Operation::Change, rights)) return mayNotEdit;
    if (isShown(Operation::AskToPublish, rights)) return {};
    const QString what = scope == PublishScope::Single     ? "document"
                         : scope == PublishScope::Selected ? "selection"
                                                           : "folder";
    return QString("You do not have the security clearance to %1 this %2")
        .arg(unpublish ? "unPublish" : "Publish", what);
}

/// What comes with a submission is registered by its server.
bool wasAddedHere(const DocRecord& paper) {
    const DocKey key = GetDocKey(paper);
    const TableQuestion registered{"LOGTBL",
                                   "LOGDB",
                                   {},
                                   "[DWGNO] = ? AND [SHEETNO] = ? AND [REASON] LIKE ?",
                                   {key.DWGNO, key.SHEETNO, registeredHere + '%'}};
    return rowsAreThere({registered, receiptsOf(key)}).contains(true);
}

/// The type by which an office's letter in an application is known may have been corrected since: it also
/// chooses who signs. What is a day younger than the form didn't come with that, whatever the log has kept.
bool cameWithForm(const DocRecord& paper) {
    return !submissionIdOf(paper).isEmpty() && !isAddition(paper) &&
           formOf(paper).DATE.daysTo(paper.DATE) < 1 && !wasAddedHere(paper);
}

/// A decision that a colleague is writing, or that waits for signatures, isn't one yet. What the applicant
/// has sent is public while it is decided on.
QString whyUnfinished(const DocRecord& paper) {
    const Status status = statusOf(paper);
    const QString why = status == Status::InWorkflow ? "waits for signatures"
                        : status == Status::Rejected ? "has been rejected"
                        : isInUse(paper)             ? "is being worked on"
                                                     : QString();
    return why.isEmpty() || cameWithForm(paper) ? QString() : why;
}

enum class Purpose { Allow, Prevent, Publish, Withdraw };

/// Does the work for each document that allows it, and says in the end which didn't. False when none did.
bool forEachDocument(const QString& routine, PublishScope scope, Purpose purpose, const DocRecord& holder,
                     const std::function<void(const DocRecord&)>& work) {
    const Operation operation = purpose == Purpose::Allow || purpose == Purpose::Prevent
                                    ? Operation::Change
                                    : Operation::AskToPublish;
    const bool publishes = purpose == Purpose::Allow || purpose == Purpose::Publish,
               withdrawsAll = !publishes && scope == PublishScope::Folder,
               publishesAll = publishes && scope == PublishScope::Folder;
    QStringList objections;
    QList<DocKey> gone;
    bool isAny = false;
    const bool done = attempt(routine, [&] {
        const QList<DocKey> documents = documentsIn(scope, holder, withdrawsAll);
        // Somebody may have kept it from the person just now.
        if (scope == PublishScope::Single && documents.isEmpty()) gone.append(GetDocKey(holder));
        std::optional<LeftOut> leftOut;
        if (publishesAll) leftOut.emplace(holder, documents);
        // Whoever has ticked all papers that a search has found hardly means them, either.
        const QList<DocKey> someRestricted = publishes && scope == PublishScope::Selected
                                                 ? keptFromOthers(documents, documents)
                                                 : QList<DocKey>();
        const auto whyAlone = [&](const DocRecord& document) -> QString {
            const DocKey key = GetDocKey(document);
            const bool isWithOthers =
                purpose == Purpose::Publish && documents.size() > 1 && !(leftOut && key == GetDocKey(holder));
            if (const QString why = isWithOthers ? whyUnfinished(document) : QString(); !why.isEmpty())
                return why;
            if (leftOut) return leftOut->why(document);
            const bool isKept = someRestricted.contains(key) &&
                                !keptFromOthers({key}, {GetDocKey(formOf(document))}).isEmpty();
            return isKept ? LeftOut::isPrivate : QString();
        };
        QList<DocRecord> fit;
        for (const DocKey& key : documents) {
            const auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
            if (!document)
                gone.append(key);
            else if (const QString against = objectionTo(operation, *document); !against.isEmpty())
                objections.append(against);
            else if (const QString why = whyAlone(*document); !why.isEmpty())
                objections.append(sheetName(*document) + ' ' + why + ". To publish it, select it alone");
            else
                fit += *document;
        }
        isAny = !fit.isEmpty();
        if (purpose == Purpose::Publish) bringReferencesUpToDate(fit);
        for (const DocRecord& document : std::as_const(fit)) work(document);
        if (scope != PublishScope::Folder) tellOfGone("These documents have been left out", gone);
    });
    (void)refused(objections.join("\r\n"));
    return done && isAny;
}

}  // namespace

void CreatePublishTagTable(const QString& name) {
    createTable(name);
}

void CreatePublishRequestTable(const QString& name) {
    createTable(name, {{"SUBID", Type::Text, 30},
                       {"BOID", Type::Text, 30},
                       {"COMMENT", Type::Text, 30},
                       {"PUB_BY", Type::Text, 30},
                       {"PUB_DATE", Type::Date},
                       {"FAILED", Type::Boolean},
                       {"UNPUB", Type::Boolean}});
}

void subSetPublishTag(const DocKey& document, bool publishable) {
    // Nor is it published because that was asked for before. What was to be withdrawn still is. The mark goes
    // last: until it has, everybody sees that there is something left to do.
    if (const BorrowedTable requests(requestTable, "CRVDB");
        !publishable && requests->catalogue().table(requests.name()))
        requests->execute("DELETE FROM " + requests.quoted() + whereKey + " AND [UNPUB] = 0",
                          keyValues(document));
    setRow(tagTable, document, publishable);
}

bool fnIsDocPublishable(const DocKey& document) {
    return hasRow(BorrowedTable(tagTable, "CRVDB"), document);
}

QList<bool> arePublishable(const QList<DocKey>& documents) {
    QList<bool> marks;
    for (const OnWebSite& one : onWebSite(documents)) marks.append(one.publishable);
    return marks;
}

QList<OnWebSite> onWebSite(const QList<DocKey>& documents) {
    constexpr qsizetype atOnce = 500;
    const BorrowedTable requests(requestTable, "CRVDB");
    const bool hasRequests = requests->catalogue().table(requests.name()).has_value();
    QMultiHash<std::pair<QString, QString>, OnWebSite*> sites;
    QStringList numbers;
    QList<OnWebSite> all(documents.size());
    for (qsizetype at = 0; at < documents.size(); ++at) {
        const DocKey& one = documents[at];
        sites.insert({matchKey(one.DWGNO, one.SHEETNO), matchKey(one.DBSOURCE)}, &all[at]);
        numbers.append(one.DWGNO);
    }
    numbers.removeDuplicates();
    for (qsizetype from = 0; from < numbers.size(); from += atOnce) {
        const Condition some = columnIsOneOf("DWGNO", numbers.mid(from, atOnce));
        const auto ask = [&](const QString& table, const QString& further = {}) {
            return TableQuestion{table, "CRVDB", "[DWGNO],[SHEETNO],[DBSOURCE]", some.text + further,
                                 some.values};
        };
        QList<TableQuestion> questions{ask(tagTable)};
        if (hasRequests)
            questions += {ask(requestTable, " AND [FAILED] <> 0 AND [UNPUB] = 0"),
                          ask(requestTable, " AND [FAILED] <> 0 AND [UNPUB] <> 0")};
        readTogether(questions, [&](qsizetype question, const database::Reader& row) {
            const auto [begin, end] =
                sites.equal_range({matchKey(row.text(0), row.text(1)), matchKey(row.text(2))});
            for (auto site = begin; site != end; ++site)
                if (question == 0)
                    (*site)->publishable = true;
                else
                    (*site)->failure =
                        question == 1
                            ? "The submission server could not publish this document !!"
                            : "The submission server could not take this document off the web site !!";
        });
    }
    return all;
}

bool AddPublishRequest(const DocKey& document, const QString& subId, const QString& backOfficeId,
                       bool unpublish) {
    const BorrowedTable requests(requestTable, "CRVDB");
    if (!requests->catalogue().table(requests.name())) CreatePublishRequestTable(requestTable);
    if (!mayReplaceRequest(requests, document, backOfficeId, unpublish)) return false;
    const QDateTime now = clocks::now();
    const database::Values request = {
        subId, backOfficeId, values::format(now, u"dd:mm:yyyy hh:nn:ss"), glb_strUserName, now,
        false, unpublish};
    const QString update = "UPDATE " + requests.quoted() +
                           " SET [SUBID] = ?, [BOID] = ?, [COMMENT] = ?, "
                           "[PUB_BY] = ?, [PUB_DATE] = ?, [FAILED] = ?, [UNPUB] = ?" +
                           whereKey;
    const QString insert = "INSERT INTO " + requests.quoted() +
                           " ([SUBID],[BOID],[COMMENT],[PUB_BY],[PUB_DATE],"
                           "[FAILED],[UNPUB],[DWGNO],[SHEETNO],[DBSOURCE]) VALUES (?,?,?,?,?,?,?,?,?,?)";
    // Updating first: the server may remove the earlier request at any moment.
    database::Transaction whole(*requests);
    if (requests->execute(update, request + keyValues(document)) == 0)
        requests->execute(insert, request + keyValues(document));
    whole.commit();
    return true;
}

bool subSetPrivacy(PublishScope scope, bool allow) {
    if (refused(isShown(Operation::Change, Rights::ofUser()) ? QString() : mayNotEdit)) return false;
    DocRecord holder = glb_CurrentDoc;
    if (!allow && scope == PublishScope::Folder && !attempt("subSetPrivacy:", [&] {
            holder = holderOfFolder("Let nobody publish any of the whole application ?");
        }))
        return false;
    const QString message = "Setting Publish Tags ";
    showStatus(message + '+');
    int turn = 0;
    const waits::Busy busy;
    const auto mark = [&](const DocRecord& document) {
        showStatus(message + QString("|/-\\").at(turn++ % 4));
        subSetPublishTag(GetDocKey(document), allow);
    };
    const bool done =
        forEachDocument("subSetPrivacy:", scope, allow ? Purpose::Allow : Purpose::Prevent, holder, mark);
    showStatus(done ? "Finished " + message : QString());
    return true;
}

bool subPublishDocs(PublishScope scope, bool unpublish) {
    if (refused(objectionToPublishing(scope, unpublish))) return false;
    DocRecord holder = glb_CurrentDoc;
    if (unpublish && scope == PublishScope::Folder && !attempt("subPublishDocs:", [&] {
            holder = holderOfFolder("Take the whole application off the web site ?");
        }))
        return false;
    // Letters go where their folder does. An overview may hold two forms, with a folder each, and what is
    // published with it would be found by nobody who withdraws the form.
    const bool isOverview = isApplicationOverview(holder);
    const QString reference = scope != PublishScope::Folder || (isOverview && !unpublish)
                                  ? QString()
                                  : backOfficeIdOf(isOverview ? formOf(holder) : holder);
    const bool isWhole =
        scope == PublishScope::Folder && (isOverview || GetDocKey(formOf(holder)) == GetDocKey(holder));
    const auto request = [&](const DocRecord& document) {
        const DocKey key = GetDocKey(document);
        showStatus("Preparing for publishing - Doc:" + key.DWGNO + '-' + key.SHEETNO);
        // One that came with another submission lies here as an example.
        const QString submission = submissionIdOf(document);
        const bool belongsHere =
            !isApplicationOverview(document) &&
            (submission.isEmpty() || (!isOverview && values::same(submission, submissionIdOf(holder))));
        QString application = belongsHere ? reference : QString();
        if (!unpublish && application.isEmpty()) application = backOfficeIdOf(document);
        const bool isAsked = subCreatePublishRequest(document, unpublish, application);
        // The submission server forgets a request that it has met.
        if (isAsked && (!isWhole || key == GetDocKey(holder)))
            setRow(takenOffTable, key, unpublish && !isWhole);
    };
    const bool done = forEachDocument("subPublishDocs:", scope,
                                      unpublish ? Purpose::Withdraw : Purpose::Publish, holder, request);
    showStatus("");
    return done;
}
