#include "desktop/search/quick_find.h"

#include <optional>

#include "desktop/search/search.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "register/desk_list.h"
#include "register/doc_record.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"

namespace {

/// What the person typed, in his letters: capitals of "ß" and "ı" are others. Nothing when he typed nothing.
/// Blanks alone find everything.
std::optional<QString> askedNumber(const QString& question, const QString& title) {
    const auto answer = ask::input({question, title});
    if (!answer || answer->isEmpty()) return std::nullopt;
    return answer->trimmed();
}

void tellNoDrawings() {
    ask::message("There are no drawings that match you criteria", ask::Icon::Information, "No Matches");
}

QList<FoundDocument> previousVersions(const QString& number, const QString& legend) {
    const bool named = legendAtEnd(number, legend) > 0;
    const QString drawing = withoutLegend(number, legend), asWritten = number.chopped(legend.size());
    const Condition wanted = named ? columnBeginsWith("DWGNO", drawing) : columnIs("DWGNO", number);
    const BorrowedTable table("NEWMAIN", "ARCH");
    auto row = table->read("SELECT [DWGNO],[SHEETNO],[PARTNO],[PROJECT],[REVDESCRIPTION] FROM " +
                               table.quoted() + " WHERE " + wanted.text,
                           wanted.values);
    QList<FoundDocument> versions;
    while (row.next()) {
        const QString version = row.text(0).trimmed(), itsLegend = row.text(4).trimmed();
        // DRG1000A begins like DRG100B, but is another drawing. DRG100/1 may have been followed by DRG100-2.
        const bool isSame = values::same(withoutLegend(version, itsLegend), drawing) ||
                            (itsLegend.isEmpty() && version.startsWith(asWritten, Qt::CaseInsensitive));
        if (named && !isSame) continue;
        versions.append(
            {{version, row.text(1).trimmed(), "ARCH"}, row.text(2).trimmed(), row.text(3).trimmed()});
    }
    return versions;
}

}  // namespace

bool QuickFindByNumber(const QString& scope) {
    const auto number = askedNumber("Please enter Document Number prefix", "Quick Find - Main Database");
    if (!number) return false;
    showStatus("Starting Search");
    return SQLSearchByADO(scope, columnFits("DWGNO", *number + '*'));
}

bool QuickFindByPartNumber() {
    const auto number = askedNumber("Please enter Exact Part Number", "Quick Find");
    return number && SQLSearchByADO("MAIN", columnFits("PARTNO", '*' + *number + '*'),
                                    {.asks = false, .tellNone = tellNoDrawings});
}

bool FindPreviousVersions(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO), legend = fnSafeTrim(document.REVDESCRIPTION);
    if (legend.size() >= number.size()) return false;
    bool changed = false;
    attempt("FindPreviousVersions:", [&] {
        // The tray of recent documents is filled anew at each visit, and would lose them.
        const bool onTray = glb_IntCurrentDesktop < recentTray;
        const QList<FoundDocument> versions = previousVersions(number, legend);
        const bool some = takeFound(
            versions, {.asks = false, .keepsTray = true, .tray = onTray ? glb_IntCurrentDesktop : 0});
        if (!some) showStatus("There are no previous versions of " + number);
        changed = some && onTray;
        if (!some || onTray) return;
        for (const auto& [key, partNo, project] : versions)
            if (const auto version = findDocument(key.DWGNO, key.SHEETNO, "ARCH"))
                RefreshDesktopRow(*version);
    });
    return changed;
}
