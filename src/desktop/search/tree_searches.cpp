#include "desktop/search/tree_searches.h"

#include "desktop/search/saved_search.h"
#include "desktop/search/search.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/clock/clock.h"

namespace {

bool runSavedSearch(const QString& statement) {
    SavedQuestion asked;
    const bool understood = attempt("The query you tried to perform is Invalid\r\n", [&] {
        const BorrowedTable table("NEWMAIN", "MAIN");
        asked = readSavedSearch(statement, table->catalogue().columns(table.name()));
    });
    return understood && SQLSearchByADO("MAIN", asked.wanted, {.order = asked.order});
}

}  // namespace

bool SearchTreeNode(const QString& kind, const QString& value) {
    if (kind == "SAVEDSEARCHES") return runSavedSearch(value);
    return SQLSearchByADO("MAIN", columnIs(kind, value));
}

bool SearchByDocDate(int days) {
    const QDate today = clocks::now().date();
    return SQLSearchByADO("MAIN", columnWithin("DATE", today.addDays(-days), today.addDays(1)));
}
