#include "desktop/tray_loader.h"

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/list_loading.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "platform/ask/afterwards.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"

namespace {

constexpr qsizetype atOnce = 1000;

struct Entry {
    DocKey document;
    bool ticked = false;
    bool operator==(const Entry&) const = default;
};

QList<Entry> readTray(int desk) {
    QList<Entry> entries;
    attempt("LoadDesktop:", [&] {
        auto row = desktopDb().read("SELECT [DWGNO],[SHEETNO],[DBSOURCE],[SELECTED] FROM [" +
                                    deskTable(desk) + "] WHERE [DISPLAY] <> 0 ORDER BY [DWGNO],[SHEETNO]");
        while (row.next()) {
            const Entry entry{{fnSafeTrim(row.text(0)), row.text(1).trimmed(), row.text(2).trimmed()},
                              row.boolean(3)};
            if (!entry.document.DWGNO.isEmpty() && (entries.isEmpty() || entries.last() != entry))
                entries.append(entry);
        }
    });
    return entries;
}

/// Those that the person may know of; all, if that can't be told now.
QList<Entry> knownAmong(const QList<Entry>& entries) {
    QList<DocKey> documents;
    documents.reserve(entries.size());
    for (const Entry& entry : entries) documents.append(entry.document);
    QList<bool> known;
    if (!quietly([&] { known = mayKnowOf(documents); })) return entries;
    QList<Entry> some;
    for (qsizetype i = 0; i < entries.size(); ++i)
        if (known[i]) some.append(entries[i]);
    return some;
}

/// What the person wants of a tray; nothing when he cancels. He isn't asked about documents that he won't
/// see.
std::optional<QList<Entry>> wanted(const QList<Entry>& entries, ListLoading& loading) {
    if (std::exchange(glb_blnWholeList, false) || entries.size() <= glb_UserDeskSettings.Truncate)
        return entries;
    const QList<Entry> documents = knownAmong(entries);
    const std::optional<qsizetype> count = loading.howMany(documents.size());
    return count ? std::optional(documents.first(*count)) : std::nullopt;
}

QList<ListedDocument> listed(const QList<Entry>& entries) {
    QList<ListedDocument> documents;
    documents.reserve(entries.size());
    for (const Entry& entry : entries) documents.append({.document = entry.document, .ticked = entry.ticked});
    return documents;
}

DeskTicks ticksOf(const QList<Entry>& entries) {
    QList<DocKey> ticked;
    for (const Entry& entry : entries)
        if (entry.ticked) ticked.append(entry.document);
    return DeskTicks(ticked);
}

/// What stands below the documents of the tray may lie there itself.
QList<ListedDocument> withTicks(QList<ListedDocument> documents, const QList<Entry>& tray,
                                std::optional<DeskTicks>& ticks) {
    for (ListedDocument& document : documents) {
        if (document.level == 0) continue;
        if (!ticks) ticks.emplace(ticksOf(tray));
        document.ticked = ticks->has(document.document);
    }
    return documents;
}

QList<DocKey> missingAmong(const QList<ListedDocument>& documents) {
    QList<DocKey> missing;
    for (const ListedDocument& document : documents)
        if (document.state == ListedDocument::Missing) missing.append(document.document);
    return missing;
}

}  // namespace

QList<std::optional<DocKey>> replaceGone(int desk, const QList<DocKey>& gone) {
    QList<std::optional<DocKey>> later(gone.size());
    // Until that is known they stay: nobody would miss them on the tray.
    if (desk < recentTray && !quietly([&] { later = replacementsOf(gone); })) return later;
    QSet<QString> present;
    const QList<Entry> tray = readTray(desk);
    for (const Entry& entry : tray) present.insert(matchKey(entry.document.DWGNO, entry.document.SHEETNO));
    for (std::optional<DocKey>& one : later) {
        if (!one) continue;
        const auto& [number, sheet, source] = *one;
        const QString key = matchKey(number, sheet);
        if (present.contains(key) ||
            !AddToDeskTable({.DWGNO = number, .SHEETNO = sheet, .DBSOURCE = source, .ACCESS = -1},
                            deskTable(desk)))
            one.reset();
        else
            present.insert(key);
    }
    removeFromDesk(desk, gone);
    const DeskTicks ticks = ticksOf(tray);
    QList<DocKey> chosen;
    for (qsizetype at = 0; at < gone.size(); ++at)
        if (later[at] && ticks.has(gone[at])) chosen.append(gone[at]);
    tellOfGone("These documents were ticked. Tick what has replaced them, if you want it instead", chosen);
    return later;
}

bool LoadDesktop(int desk, const DeskColumns& columns, const Outlines& outlines, const Subitems& subitems,
                 const std::function<void(const QList<TrayRow>&)>& add) {
    ListLoading loading("documents");
    const QList<Entry> entries = readTray(desk);
    const auto some = wanted(entries, loading);
    if (!some) return false;
    const qsizetype count = some->size();

    std::optional<DeskTicks> ticks;  // needed only for rows below others
    DeskRows rows(columns);
    QList<ask::Message> told;  // once the list is there
    loading.begin(count);
    for (qsizetype done = 0; done < count && !loading.stops();) {
        QList<ListedDocument> documents = listed(some->mid(done, atOnce));
        rows.ReadRdbForGrid(documents);
        if (const QList<DocKey> missing = missingAmong(documents); !missing.isEmpty()) {
            QList<std::optional<DocKey>> later;
            told += ask::toldBy([&] { later = replaceGone(desk, missing); });
            for (qsizetype at = 0; at < missing.size(); ++at)
                if (later[at])
                    *std::ranges::find(documents, missing[at],
                                       &ListedDocument::document) = {.document = *later[at]};
            rows.ReadRdbForGrid(documents);
        }
        done += documents.size();
        add(rows.BuildDeskRowText(
            withTicks(outlines.opened(std::move(documents), subitems, rows), entries, ticks)));
        loading.reached(done);
    }
    loading.finish();
    ask::tellTogether(told);
    return true;
}
