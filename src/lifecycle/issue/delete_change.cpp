#include "lifecycle/issue/delete_change.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_moves.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/issue/issue.h"
#include "platform/ask/ask.h"
#include "register/change.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"

namespace {

bool setStatus(DocRecord& document, const QString& status) {
    DocRecord wanted = document;
    wanted.ISSUE = status;
    const ChangeResult result = changeDocument(document, wanted);
    if (result) document = result.document;
    return !refused(result.error);
}

}  // namespace

bool subDeleteChangeDoc(const QString& number, const QString& sheet) {
    const auto change = findDocument(number, sheet, "MAIN");
    const auto confirmed = [&] {
        return ask::confirmed("Are you sure you wish to Recycle " + number + " Sht " + sheet,
                              ask::Icon::Question, "Delete Document under change", 2);
    };
    if (!change) return !refused("Unable to delete change file as it is in use");
    if (!permitted(Operation::DeleteChange, *change, confirmed)) return false;
    DropView(change->FILEDESC);

    // The predecessor comes first: if the program dies in between, the change can simply be deleted again.
    auto previous = previousVersionOf(*change);
    const bool superseded = previous && statusOf(*previous) == Status::IssuedUnderChange;
    if (superseded && !setStatus(*previous, "ISSUED")) return false;
    if (SendToRecycle(*change)) return true;
    if (superseded && CheckDocExists(number, sheet)) setStatus(*previous, "ISSUED_");
    return false;
}
