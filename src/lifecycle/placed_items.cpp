#include "lifecycle/placed_items.h"

#include "foundation/provided.h"
#include "foundation/report.h"

void itemsFollow(const DocKey& from, const DocKey& to) {
    auto* items = provided<PlacedItems>();
    if (!items) return;
    attempt(
        "The equipment items of " + from.DWGNO + " could not be moved to " + to.DWGNO + "\r\n",
        [&] { items->move(from, to); }, ask::Icon::Exclamation);
}
