#include "submissions/publish_requests.h"

#include <optional>

#include "docfiles/application_papers.h"
#include "foundation/db_access.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "submissions/publish_tables.h"

namespace {

/// A document has one request. The one that takes it off another applicant's case, or publishes it with that,
/// may not have been met yet. Nobody is asked about a reference that has been corrected since.
bool mayReplaceRequest(const BorrowedTable& requests, const DocKey& document, const QString& reference,
                       bool unpublish) {
    QString other;
    bool withdraws = false;
    {
        auto earlier = requests->read("SELECT [BOID],[UNPUB] FROM " + requests.quoted() + whereDocument,
                                      keyValues(document));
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

/// What waits to be taken off, or to be published in place of that. Under another reference it stays there,
/// as the person has been told.
bool isStillToBeTakenOff(const BorrowedTable& requests, const DocKey& document, const QString& reference) {
    auto earlier = requests->read("SELECT [BOID],[UNPUB] FROM " + requests.quoted() + whereDocument,
                                  keyValues(document));
    return earlier.next() && values::same(earlier.text(0), reference) &&
           (earlier.boolean(1) || replacesWithdrawal(document));
}

}  // namespace

bool AddPublishRequest(const DocKey& document, const QString& subId, const QString& backOfficeId,
                       bool unpublish) {
    const BorrowedTable requests(publishRequests, "CRVDB");
    if (!requests->catalogue().table(requests.name())) CreatePublishRequestTable(publishRequests);
    if (!mayReplaceRequest(requests, document, backOfficeId, unpublish)) return false;
    const QDateTime now = clocks::now();
    const database::Values request = {
        subId, backOfficeId, values::format(now, u"dd:mm:yyyy hh:nn:ss"), glb_strUserName, now,
        false, unpublish};
    const QString update = "UPDATE " + requests.quoted() +
                           " SET [SUBID] = ?, [BOID] = ?, [COMMENT] = ?, "
                           "[PUB_BY] = ?, [PUB_DATE] = ?, [FAILED] = ?, [UNPUB] = ?" +
                           whereDocument;
    const QString insert = "INSERT INTO " + requests.quoted() +
                           " ([SUBID],[BOID],[COMMENT],[PUB_BY],[PUB_DATE],"
                           "[FAILED],[UNPUB],[DWGNO],[SHEETNO],[DBSOURCE]) VALUES (?,?,?,?,?,?,?,?,?,?)";
    setReplacesWithdrawal(document, !unpublish && isStillToBeTakenOff(requests, document, backOfficeId));
    if (!unpublish) setPublished(document, true);
    // Updating first: the server may remove the earlier request at any moment.
    database::Transaction whole(*requests);
    if (requests->execute(update, request + keyValues(document)) == 0)
        requests->execute(insert, request + keyValues(document));
    whole.commit();
    if (unpublish) setPublished(document, false);
    return true;
}
