#include "lifecycle/placed_items.h"

#include "foundation/attempt_rest.h"
#include "foundation/provided.h"
#include "register/read.h"

void itemsFollow(const DocKey& from, const DocKey& to) {
    auto* items = provided<PlacedItems>();
    if (!items || (from.DWGNO == to.DWGNO && from.SHEETNO == to.SHEETNO)) return;
    // A scan may have had the number of a drawing, and they are on that.
    if (registerKey(from.DBSOURCE) == u"SCAN" && findDocument(from.DWGNO, from.SHEETNO, "MAIN")) return;
    const QString place = to.DWGNO.isEmpty() ? QString(" off it") : " to " + to.DWGNO;
    attemptRest("The equipment items of " + from.DWGNO + " could not be moved" + place + "\r\n",
                [&] { items->move(from, to); });
}

void itemsLeave(const DocKey& deleted) {
    if (FindDocRegister(deleted.DWGNO, deleted.SHEETNO).isEmpty()) itemsFollow(deleted, {});
}
