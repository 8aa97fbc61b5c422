#include "lifecycle/placed_items.h"

#include "foundation/attempt_rest.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/revisions.h"

void itemsFollow(const DocKey& from, const DocKey& to) {
    auto* items = provided<PlacedItems>();
    if (!items || (from.DWGNO == to.DWGNO && from.SHEETNO == to.SHEETNO)) return;
    const bool leave = to.DWGNO.isEmpty();
    attemptRest("The equipment items of " + from.DWGNO + " could not be moved" +
                    (leave ? QString(" off it") : " to " + to.DWGNO) + "\r\n",
                [&] {
                    // A scan may have had the number of a drawing, and they are on that.
                    const bool stay = leave ? !FindDocRegister(from.DWGNO, from.SHEETNO).isEmpty()
                                            : registerKey(from.DBSOURCE) == u"SCAN" &&
                                                  findDocument(from.DWGNO, from.SHEETNO, "MAIN");
                    if (!stay) items->move(from, to);
                });
}

void itemsFollowFromArchive(const DocRecord& inForce) {
    if (!provided<PlacedItems>() || !isIssued(inForce)) return;
    std::optional<DocRecord> before;
    quietly([&] { before = lastInForce(inForce); });
    if (before) itemsFollow(GetDocKey(*before), GetDocKey(inForce));
}

void itemsLeave(const DocRecord& deleted) {
    std::optional<DocRecord> before;
    if (provided<PlacedItems>() && !isInRegister(deleted, u"SCAN"))
        quietly([&] { before = lastInForce(deleted); });
    const bool goBack = before && RevisionOrder(deleted.DRAWINGREGISTER).revisions(*before, deleted) < 0;
    itemsFollow(GetDocKey(deleted), goBack ? GetDocKey(*before) : DocKey());
}
