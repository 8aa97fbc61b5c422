#include "submissions/tasks.h"

#include "docfiles/application_papers.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/gates.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "startup/operations.h"
#include "submissions/applications.h"
#include "submissions/counters.h"
#include "submissions/publish_tables.h"
#include "submissions/server_logs.h"

namespace {

const QString alias = QStringLiteral("TESSERDB");
const QString checkType = QStringLiteral("CHECKSUBS"), planningType = QStringLiteral("SYNC");
const QString serverHint = QStringLiteral(
    "\r\nIf it was created a long time ago, it would appear Tesser Server is not running frequently"
    "\r\nPlease advise your system administrator of the issue");

void warn(const QString& text) {
    ask::message(text, ask::Icon::Exclamation);
}

void inform(const QString& text) {
    ask::message(text, ask::Icon::Information);
}

bool sure(const QString& question) {
    return ask::confirmed(question, ask::Icon::Question, ask::productName, 2);
}

void ensureTaskDocTable(const BorrowedTable& documents) {
    using database::Type;
    if (documents->catalogue().table(documents.name())) return;
    documents->catalogue().createTable(documents.name(), {{"TASKID", Type::Text, 20},
                                                          {"DWGNO", Type::Text, 30},
                                                          {"SHEETNO", Type::Text, 4},
                                                          {"DBSOURCE", Type::Text, 30}});
}

struct Request {
    QString subId, type, subtype;
    std::optional<DocKey> document{};
    std::function<bool()> waitsAlready{};
};

/// Stores a task together with its document. False, and nothing is stored, when an equal one waits.
bool queue(const Request& request) {
    const BorrowedTable documents("TASKDOC", alias);
    if (request.document) ensureTaskDocTable(documents);
    database::Transaction whole(*documents);
    // Drawing the id locks the counter, so two workstations can't both find the queue empty.
    const QString id = GetRecID("TASK");
    if (id.isEmpty()) throw Failure("The submission database gave no task id, so nothing was requested");
    if (request.waitsAlready && request.waitsAlready()) return false;
    AddTask({id, request.subId, clocks::now(), request.type, request.subtype});
    if (request.document) AddTaskDoc(id, *request.document);
    whole.commit();
    return true;
}

QString registrationType(const DocRecord& application) {
    static const QStringList planningKinds = {"ADVERTISEMENTCONSENT", "BREACHCOMPLAINT",    "HOUSEHOLDER",
                                              "LDC191APPLICATION",    "LDC192APPLICATION",  "LISTEDBUILDING",
                                              "PLANNINGAPPLICATION",  "WOODLANDAPPLICATION"};
    return planningKinds.contains(fnSafeTrim(application.DRGTYPE).toUpper()) ? planningType : "BC-SYNC";
}

void tellOfFailedRegistration() {
    auto last = fnCheckErrorLog("BC-SYNC");
    if (!last) last = fnCheckErrorLog("DC-SYNC");
    const QString outcome = last ? last->ERRORDESCRIPTION.toUpper() : QString();
    if (outcome != u"DC-SYNC CHECK FAILED" && outcome != u"BC-SYNC CHECK FAILED") return;
    inform("The last registration request failed at " + values::format(last->ERRORTIME, u"dd/mm/yy hh:nn") +
           "\r\nYou may wish to contact your system administrator to see why ?"
           "\r\nThis request will be added anyway");
}

/// When it isn't, the user has been told why.
bool isFormToRegister(const DocRecord& document) {
    if (!applicationFileTypes.contains(fnSafeTrim(document.EXT).toUpper()))
        warn("You can only register via the Submission Application form");
    else if (isApplicationOverview(document))
        inform(
            "Please select the actual Application form\r\nrather than the overview. It can be\r\n"
            "found by opening the folder");
    else if (submissionIdOf(document).isEmpty())
        warn("This document doesnt have a Submission ID\r\nIt probably isnt a valid application form");
    else
        return true;
    return false;
}

/// The server stores the new reference itself, and UnPublish would take nothing off the earlier one.
QString noteOnRegisteredBefore(const DocRecord& application) {
    bool mayBePublic = false;
    quietly([&] {
        mayBePublic =
            onWebSite({GetDocKey(application)}).first().mayBePublic || holdsPublicPapers(application);
    });
    return mayBePublic
               ? "\r\n\r\nIt, or what lies in its folder, may be on the web site under " +
                     backOfficeIdOf(application) +
                     ", and can't be taken off there once it has another reference.\r\nTo take it off "
                     "first, answer No and choose Publisher > Folder > UnPublish."
               : QString();
}

void queueRegistration(const DocRecord& application) {
    const DocKey key = GetDocKey(application);
    // Two people may deal with one submission, and the questions have waited for hours.
    const auto now = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    const QString its = now ? backOfficeIdOf(*now) : QString();
    if (!its.isEmpty() && !values::same(its, backOfficeIdOf(application)))
        throw Failure(sheetName(application) + " has got the reference " + its + " meanwhile");
    Request request{submissionIdOf(application), registrationType(application), glb_strUserName};
    if (request.type == planningType) request.document = key;
    request.waitsAlready = [&] { return fnDoesSubTaskExist(request.subId, request.type, key); };
    if (!queue(request))
        warn(
            "There is an outstanding request in place to register this submission\r\n"
            "Please process it in Tesser Server !!");
}

void tellOfWaitingCheck(const QDateTime& queued) {
    inform("A request to check submissions already exists, created " +
           values::format(queued, u"dd/mm/yyyy hh:nn") + serverHint);
}

void queueCheck() {
    std::optional<QDateTime> waiting;
    const auto waitsAlready = [&] { return (waiting = fnDoesTaskExist(checkType)).has_value(); };
    if (queue({"NA", checkType, glb_strUserName, {}, waitsAlready}))
        inform("Request Completed");
    else
        tellOfWaitingCheck(*waiting);
}

}  // namespace

void AddTask(const TaskRecord& task, bool bySubmission) {
    const BorrowedTable tasks("TASKLIST", alias);
    const QString find = "SELECT [TASKID] FROM " + tasks.quoted();
    const QVariant found =
        bySubmission ? tasks->value(find + " WHERE [SUBID] = ? AND [TaskType] = ? AND [TaskSubType] = ?",
                                    {task.SUBID, task.TaskType, task.TaskSubType})
                     : tasks->value(find + " WHERE [TASKID] = ?", {task.TASKID});
    const QString update =
        "UPDATE " + tasks.quoted() +
        " SET [SUBID] = ?, [TaskDateTime] = ?, [TaskType] = ?, [TaskSubType] = ? WHERE [TASKID] = ?";
    const QString insert = "INSERT INTO " + tasks.quoted() +
                           " ([SUBID],[TaskDateTime],[TaskType],[TaskSubType],[TASKID]) VALUES (?,?,?,?,?)";
    tasks->execute(found.isNull() ? insert : update,
                   {task.SUBID, task.TaskDateTime, task.TaskType, task.TaskSubType,
                    found.isNull() ? task.TASKID : found.toString()});
}

void AddTaskDoc(const QString& taskId, const DocKey& document) {
    const BorrowedTable documents("TASKDOC", alias);
    ensureTaskDocTable(documents);
    documents->execute(
        "INSERT INTO " + documents.quoted() + " ([TASKID],[DWGNO],[SHEETNO],[DBSOURCE]) VALUES (?,?,?,?)",
        {taskId, document.DWGNO, document.SHEETNO, document.DBSOURCE});
}

void moveTaskDocs(const DocKey& before, const DocKey& now) {
    const BorrowedTable documents("TASKDOC", alias);
    if (!documents->catalogue().table(documents.name())) return;
    // A scan may have the number of another document.
    const QString there = registerKey(before.DBSOURCE) == u"SCAN" ? "=" : "<>";
    documents->execute(
        "UPDATE " + documents.quoted() +
            " SET [DWGNO] = ?, [DBSOURCE] = ? WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [DBSOURCE] " + there +
            " 'SCAN'",
        {now.DWGNO, now.DBSOURCE, before.DWGNO, before.SHEETNO});
}

std::optional<QDateTime> fnDoesTaskExist(const QString& type) {
    const BorrowedTable tasks("TASKLIST", alias);
    auto row = tasks->read("SELECT [TaskDateTime] FROM " + tasks.quoted() + " WHERE [TaskType] = ?", {type});
    return row.next() ? std::optional(row.date(0)) : std::nullopt;
}

bool fnDoesSubTaskExist(const QString& subId, const QString& type, const DocKey& document) {
    const BorrowedTable tasks("TASKLIST", alias), documents("TASKDOC", alias);
    if (!tasks
             ->read("SELECT 1 FROM " + tasks.quoted() + " WHERE [SUBID] = ? AND [TaskType] = ?",
                    {subId, type})
             .next())
        return false;
    if (!values::same(type, planningType)) return true;
    return documents
        ->read("SELECT 1 FROM " + documents.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
               {document.DWGNO, document.SHEETNO})
        .next();
}

void addResultTask(const DocRecord& document, const QString& outcome) {
    if (const QString subId = submissionIdOf(document); !subId.isEmpty()) queue({subId, "RESULT", outcome});
}

void requestRegistration(const DocRecord& selected) {
    // A letter that was added is selected since, and has the submission's ID. Another form stands for itself.
    const DocRecord application = isAddition(selected) ? formOf(selected) : selected;
    if (!glb_blnSecEditDoc) return warn("You do not have the rights to perform this function");
    if (refused(objectionTo(Operation::AskToRegister, application))) return;
    tellOfFailedRegistration();
    if (!isFormToRegister(application)) return;
    if (!backOfficeIdOf(application).isEmpty() &&
        !sure("This Submission already has a BC/DC-Ref, are you sure you want to register it again" +
              noteOnRegisteredBefore(application)))
        return;
    if (sure("Are you sure you wish to ask Tesser Server to \r\n"
             "register this application with your Building/Development Control System\r\n"
             "(This will only be done when Manual Tasks are carried out by Tesser)"))
        attempt(
            "subCreateTask:", [&] { queueRegistration(application); }, ask::Icon::Exclamation);
}

void requestCheckForApplications() {
    if (!glb_blnSecEditDoc) return warn("You do not have the security clearance to perform this function");
    std::optional<QDateTime> waiting;
    if (!attempt(
            "fnDoesTaskExist:", [&] { waiting = fnDoesTaskExist(checkType); }, ask::Icon::Exclamation))
        return;
    if (waiting) return tellOfWaitingCheck(*waiting);
    if (const auto last = fnCheckErrorLog("SUBCHECK");
        last && last->ERRORDESCRIPTION == u"Submissions Check Complete")
        inform("The last check was done at " + values::format(last->ERRORTIME, u"dd/mm/yyyy hh:nn") +
               serverHint);
    attempt("subCreateTask:", queueCheck, ask::Icon::Exclamation);
}
