#include "register/desk_list.h"

#include "foundation/report.h"

namespace {
DeskList* present = nullptr;
}

void deskListIs(DeskList* list) {
    present = list;
}

void RefreshDesktopRow(const DocRecord& document) {
    if (present) quietly([&] { present->refresh(document); });
}

void RemoveDeskGridRow(const DocKey& document) {
    if (present) quietly([&] { present->takeOut(document); });
}
