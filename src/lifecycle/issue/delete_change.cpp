#include "lifecycle/issue/delete_change.h"

#include "config/state.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "parts/lists.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "register/change.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/operations.h"

namespace {

/// A revision begins as a copy of the one before. Its parts list isn't kept in Recycle.
bool isWorkedOn(const DocRecord& change) {
    const auto previous = previousVersionOf(change);
    if (!previous) return false;
    const bool isDrawnOn = files::exists(previous->DWGFILE) && files::exists(change.DWGFILE) &&
                           !isCopyOf(change.DWGFILE, previous->DWGFILE);
    return isDrawnOn || (glb_ServerSettings.PartsEnabled &&
                         GetPartsListRows(GetDocKey(change)) != GetPartsListRows(GetDocKey(*previous)));
}

}  // namespace

bool subDeleteChangeDoc(const QString& number, const QString& sheet) {
    const auto change = findDocument(number, sheet, "MAIN");
    if (!change) return !refused("Unable to delete change file as it is in use");
    const auto confirmed = [&] {
        // Its status doesn't tell: whoever checks in may leave that as it is.
        const QString loss =
            isWorkedOn(*change) ? "\r\n\r\nIt has been worked on since it was released." : "";
        return ask::confirmed("Are you sure you wish to Recycle " + number + " Sht " + sheet + loss,
                              ask::Icon::Question, "Delete Document under change", 2);
    };
    if (!permitted(Operation::DeleteChange, *change, confirmed)) return false;
    DropView(change->FILEDESC);

    DocKey replaced;
    const auto requireRight = rightKept(Operation::DeleteChange, *change);
    const bool deleted = SendToRecycle(*change, [&] {
        requireRight();
        const auto previous = previousVersionOf(*change);  // somebody may have issued it just now
        if (previous) replaced = GetDocKey(*previous);
        if (previous) {
            // What was filed in the change meanwhile belongs to the document.
            for (const DocKey& entry : ReturnFolderSubEntries(GetDocKey(*change)))
                require(Addtofold(replaced, entry), "What lies in its folder could not be kept");
            handBackRecipients(GetDocKey(*change), replaced);
            replaceInFolders(GetDocKey(*change), replaced);
        }
        if (!previous || statusOf(*previous) != Status::IssuedUnderChange) return;
        DocRecord inForce = *previous;
        inForce.ISSUE = "ISSUED";
        require(changeDocument(*previous, inForce));
    });
    if (deleted) itemsFollow(GetDocKey(*change), replaced);
    return deleted;
}
