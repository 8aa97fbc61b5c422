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
#include "foundation/text.h"
#include "lifecycle/gates.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/operations.h"
#include "startup/result_security.h"
#include "submissions/applications.h"
#include "submissions/left_out.h"
#include "submissions/publish_tables.h"
#include "submissions/references.h"

namespace {

const QString mayNotEdit = QStringLiteral("You do not have the security clearence to do this");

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

/// What a folder of the application holds. Another one's papers that lie there are on that one's page.
QList<DocKey> ownPapersIn(const DocKey& folder, const DocRecord& application) {
    QList<DocKey> papers = ReturnFolderSubEntries(folder);
    const auto documents = findDocuments(papers);
    // An overview has no reference, by which amended plans belong to the application.
    const DocRecord form = isApplicationOverview(application) ? formOf(application) : application;
    for (qsizetype at = papers.size() - 1; at >= 0; --at)
        if (documents[at] && isExampleIn(form, *documents[at])) papers.removeAt(at);
    return papers;
}

/// What else belongs to the current application, whose folder has these entries.
QList<DocKey> furtherOnSite(const DocRecord& application, const QList<DocKey>& entries) {
    QList<DocKey> further;
    // An application's overview holds its form alone, and that the rest.
    if (isApplicationOverview(application))
        for (const auto& form : findDocuments(entries))
            if (form) further += ownPapersIn(GetDocKey(*form), *form);
    const DocKey current = GetDocKey(application);
    further += otherRevisionsOnSite(entries + further + QList{current});
    // The applicant may have sent another form after the case was closed with all that belonged to it.
    const QList<DocKey> forms = isApplicationOverview(application) ? entries : QList{current};
    for (const DocKey& earlier : otherRevisionsOnSite(forms)) further += ownPapersIn(earlier, application);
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
    if (scope == PublishScope::Folder)
        documents = withdrawsAll ? ownPapersIn(current, holder) : ReturnFolderSubEntries(current);
    if (withdrawsAll) documents += furtherOnSite(holder, documents);
    documents += scope == PublishScope::Selected ? GetDeskDocs(DeskDocs::Selected) : QList{current};
    const QList<DocKey> known = onlyKnown(documents);
    if (withdrawsAll && known.size() < documents.size()) {
        QList<DocKey> hidden = documents;
        hidden.removeIf([&](const DocKey& one) { return known.contains(one); });
        if (std::ranges::any_of(onWebSite(hidden), &OnWebSite::mayBePublic))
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

enum class Purpose { Allow, Prevent, Publish, Withdraw };

[[nodiscard]] bool publishes(Purpose purpose) {
    return purpose == Purpose::Allow || purpose == Purpose::Publish;
}

struct Chosen {
    QList<DocRecord> fit;
    QList<DocKey> gone{};
    QStringList objections{};  ///< to others
};

/// The marks of what was taken along stay on the laptop, where no submission server looks for them.
QString objectionToMarking(const DocRecord& document) {
    const QString whyNotHere = objectionTo(Operation::AskToPublish, document, Objection::CopiedOut);
    return whyNotHere.isEmpty() ? objectionTo(Operation::Change, document) : whyNotHere;
}

/// Which documents allow it just now.
void choose(const QList<DocKey>& documents, Purpose purpose, const std::optional<LeftOut>& leftOut,
            Chosen& chosen) {
    const bool marks = purpose == Purpose::Allow || purpose == Purpose::Prevent;
    chosen.fit.clear();
    for (const DocKey& key : documents) {
        const auto document = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
        if (!document)
            chosen.gone.append(key);
        else if (const QString against =
                     marks ? objectionToMarking(*document) : objectionTo(Operation::AskToPublish, *document);
                 !against.isEmpty())
            chosen.objections.append(against);
        else if (const QString why = leftOut ? leftOut->why(*document) : QString(); !why.isEmpty())
            chosen.objections.append(sheetName(*document) + ' ' + why + ". To publish it, select it alone");
        else
            chosen.fit += *document;
    }
}

/// Does the work for each document that allows it, and says in the end which didn't. False when none did.
bool forEachDocument(const QString& routine, PublishScope scope, Purpose purpose, const DocRecord& holder,
                     const std::function<void(const DocRecord&)>& work) {
    const bool withdrawsAll = !publishes(purpose) && scope == PublishScope::Folder;
    Chosen chosen;
    const bool done = attempt(routine, [&] {
        const QList<DocKey> documents = documentsIn(scope, holder, withdrawsAll);
        // Somebody may have kept it from the person just now.
        if (scope == PublishScope::Single && documents.isEmpty()) chosen.gone.append(GetDocKey(holder));
        const auto leftOut = [&] {
            return publishes(purpose) ? std::optional<LeftOut>(std::in_place, scope, holder, documents,
                                                               purpose == Purpose::Allow)
                                      : std::nullopt;
        };
        choose(documents, purpose, leftOut(), chosen);
        // While somebody thinks about the question, colleagues go on writing, or restrict a paper.
        if (purpose == Purpose::Publish && bringReferencesUpToDate(chosen.fit)) {
            QList<DocKey> agreed;
            for (const DocRecord& document : std::as_const(chosen.fit)) agreed += GetDocKey(document);
            choose(agreed, purpose, leftOut(), chosen);
        }
        for (const DocRecord& document : std::as_const(chosen.fit)) work(document);
        if (scope != PublishScope::Folder) tellOfGone("These documents have been left out", chosen.gone);
    });
    (void)refused(chosen.objections.join("\r\n"));
    return done && !chosen.fit.isEmpty();
}

/// Whoever lets nobody publish them may think that they are off the web site.
void tellOfPublic(const QList<DocKey>& prevented) {
    QStringList names;
    const QList<OnWebSite> sites = onWebSite(prevented);
    for (qsizetype at = 0; at < prevented.size(); ++at)
        if (sites[at].mayBePublic) names += prevented[at].DWGNO + " Sht. " + prevented[at].SHEETNO;
    if (!names.isEmpty())
        ask::message("These may be on the web site, and stay there until you choose UnPublish:\r\n" +
                         firstOf(names).join("\r\n"),
                     ask::Icon::Exclamation);
}

}  // namespace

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
    QList<DocKey> prevented;
    const waits::Busy busy;
    const auto mark = [&](const DocRecord& document) {
        showStatus(message + QString("|/-\\").at(turn++ % 4));
        subSetPublishTag(GetDocKey(document), allow);
        if (!allow) prevented += GetDocKey(document);
    };
    const bool done =
        forEachDocument("subSetPrivacy:", scope, allow ? Purpose::Allow : Purpose::Prevent, holder, mark);
    showStatus(done ? "Finished " + message : QString());
    attempt("subSetPrivacy:", [&] { tellOfPublic(prevented); });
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
        if (isAsked && (!isWhole || key == GetDocKey(holder))) setTakenOff(key, unpublish && !isWhole);
    };
    const bool done = forEachDocument("subPublishDocs:", scope,
                                      unpublish ? Purpose::Withdraw : Purpose::Publish, holder, request);
    showStatus("");
    return done;
}
