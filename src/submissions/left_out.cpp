#include "submissions/left_out.h"

#include "docfiles/application_papers.h"
#include "foundation/read_together.h"
#include "foundation/rows_of.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/receipts.h"
#include "register/revisions.h"
#include "startup/access_rights.h"
#include "submissions/applications.h"
#include "submissions/publish_tables.h"

namespace {

const QString unissued = QStringLiteral("isn't issued yet");

QString keyOf(const DocRecord& document) {
    return matchKey(document.DWGNO, document.SHEETNO);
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
    // The applicant's own plan is the one in force.
    if (isUnderChange(paper)) return unissued;
    const QString why = status == Status::InWorkflow ? "waits for signatures"
                        : status == Status::Rejected ? "has been rejected"
                        : isInUse(paper)             ? "is being worked on"
                        : status == Status::InWork   ? unissued
                                                     : QString();
    return why.isEmpty() || cameWithForm(paper) ? QString() : why;
}

/// A search for previous versions lists them beside the one in force.
QList<DocKey> replacedOf(QList<DocKey> papers) {
    papers.removeIf([](const DocKey& one) { return registerKey(one.DBSOURCE) != u"ARCH"; });
    const auto later = replacementsOf(papers);
    QList<DocKey> replaced;
    for (qsizetype at = 0; at < papers.size(); ++at)
        if (later[at]) replaced += papers[at];
    return replaced;
}

}  // namespace

LeftOut::LeftOut(PublishScope scope, const DocRecord& holder, const QList<DocKey>& papers, bool onlyAllows)
    : m_scope(scope), m_holder(holder), m_mustBeFinished(!onlyAllows && papers.size() > 1) {
    if (scope == PublishScope::Single) return;
    const bool isFolder = scope == PublishScope::Folder;
    for (const DocKey& paper : keptFromOthers(papers, isFolder ? QList{GetDocKey(holder)} : papers))
        m_private += matchKey(paper.DWGNO, paper.SHEETNO);
    if (!isFolder) {
        m_replaced = replacedOf(papers);
        return;
    }
    QStringList numbers{holder.DWGNO};
    for (const DocKey& paper : papers) numbers += paper.DWGNO;
    m_takenOff = takenOff(numbers);
    m_takenOff.remove(keyOf(holder));
}

QString LeftOut::why(const DocRecord& paper) const {
    const DocKey key = GetDocKey(paper);
    const bool isFolder = m_scope == PublishScope::Folder;
    if (m_mustBeFinished && !(isFolder && key == GetDocKey(m_holder))) {
        if (m_replaced.contains(key)) return "has been replaced";
        if (const QString why = whyUnfinished(paper); !why.isEmpty()) return why;
    }
    if (const QString why = isFolder ? whyNotWithFolder(paper) : QString(); !why.isEmpty()) return why;
    // Ticked with others, a letter may be as private as its own application.
    const bool isPrivate = m_private.contains(keyOf(paper)) &&
                           (isFolder || !keptFromOthers({key}, {GetDocKey(formOf(paper))}).isEmpty());
    return isPrivate ? "is kept from others by its trustees" : QString();
}

QString LeftOut::whyNotWithFolder(const DocRecord& paper) const {
    // Who has the next revision of a form selected means its folder, which stays with the one in force.
    if (isUnderChange(paper)) return unissued;
    // While the application goes on, it doesn't belong to that any more, or a later revision was a mistake.
    if (isInRegister(paper, u"ARCH") && !isInRegister(m_holder, u"ARCH")) return "is in the archive";
    if (isExampleIn(m_holder, paper)) return "belongs to another application";
    return m_takenOff.contains(keyOf(paper)) ? "was taken off the web site" : QString();
}
