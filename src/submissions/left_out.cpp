#include "submissions/left_out.h"

#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "submissions/publishing.h"

namespace {

QString keyOf(const DocRecord& document) {
    return matchKey(document.DWGNO, document.SHEETNO);
}

}  // namespace

LeftOut::LeftOut(const DocRecord& application, const QList<DocKey>& papers)
    : m_application(keyOf(application)), m_isArchived(isInRegister(application, u"ARCH")) {
    QStringList numbers{application.DWGNO};
    for (const DocKey& paper : papers) numbers += paper.DWGNO;
    for (const DocKey& paper : keptFromOthers(papers, {GetDocKey(application)}))
        m_private += matchKey(paper.DWGNO, paper.SHEETNO);
    findTakenOff(numbers);
}

QString LeftOut::why(const DocRecord& paper) const {
    // While the application goes on, it doesn't belong to that any more, or a later revision was a mistake.
    if (isInRegister(paper, u"ARCH") && !m_isArchived) return "is in the archive";
    if (m_takenOff.contains(keyOf(paper))) return "was taken off the web site";
    return m_private.contains(keyOf(paper)) ? isPrivate : QString();
}

void LeftOut::findTakenOff(const QStringList& numbers) {
    const BorrowedTable takenOff(takenOffTable, "CRVDB");
    if (!takenOff->catalogue().table(takenOff.name())) return;
    rowsOf(takenOff, "[DWGNO],[SHEETNO]", "DWGNO", numbers,
           [&](const database::Reader& row) { m_takenOff += matchKey(row.text(0), row.text(1)); });
    m_takenOff.remove(m_application);
}
