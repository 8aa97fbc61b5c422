#include "lifecycle/placed_items.h"

#include "foundation/attempt_rest.h"
#include "foundation/provided.h"

void itemsFollow(const DocKey& from, const DocKey& to) {
    auto* items = provided<PlacedItems>();
    if (!items) return;
    attemptRest("The equipment items of " + from.DWGNO + " could not be moved to " + to.DWGNO + "\r\n",
                [&] { items->move(from, to); });
}
