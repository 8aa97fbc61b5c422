#include "submissions/left_out.h"

#include "docfiles/application_papers.h"
#include "foundation/read_together.h"
#include "foundation/rows_of.h"
#include "lifecycle/import/receipts.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/read.h"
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

}  // namespace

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

LeftOut::LeftOut(const DocRecord& application, const QList<DocKey>& papers) : m_application(application) {
    QStringList numbers{application.DWGNO};
    for (const DocKey& paper : papers) numbers += paper.DWGNO;
    for (const DocKey& paper : keptFromOthers(papers, {GetDocKey(application)}))
        m_private += matchKey(paper.DWGNO, paper.SHEETNO);
    m_takenOff = takenOff(numbers);
    m_takenOff.remove(keyOf(application));
}

QString LeftOut::why(const DocRecord& paper) const {
    // Who has the next revision of a form selected means its folder, which stays with the one in force.
    if (isUnderChange(paper)) return unissued;
    // While the application goes on, it doesn't belong to that any more, or a later revision was a mistake.
    if (isInRegister(paper, u"ARCH") && !isInRegister(m_application, u"ARCH")) return "is in the archive";
    if (isExampleIn(m_application, paper)) return "belongs to another application";
    if (m_takenOff.contains(keyOf(paper))) return "was taken off the web site";
    return m_private.contains(keyOf(paper)) ? isPrivate : QString();
}
