#include "lifecycle/placed_items.h"

#include "foundation/attempt_rest.h"
#include "foundation/provided.h"
#include "register/read.h"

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

void itemsLeave(const DocKey& deleted) {
    itemsFollow(deleted, {});
}
