#include "register/desk_list.h"

#include "foundation/report.h"

void RefreshDesktopRow(const DocRecord& document) {
    if (auto* list = provided<DeskList>()) quietly([&] { list->refresh(document); });
}

void RemoveDeskGridRow(const DocKey& document) {
    if (auto* list = provided<DeskList>()) quietly([&] { list->takeOut(document); });
}
