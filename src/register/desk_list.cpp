#include "register/desk_list.h"

#include "foundation/report.h"

void RefreshDesktopRow(const DocRecord& document, const DocKey& before) {
    if (auto* list = provided<DeskList>()) quietly([&] { list->refresh(document, before); });
}

void RemoveDeskGridRow(const DocKey& document) {
    if (auto* list = provided<DeskList>()) quietly([&] { list->takeOut(document); });
}
