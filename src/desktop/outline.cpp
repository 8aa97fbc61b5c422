#include "desktop/outline.h"

#include <array>

#include "config/state.h"
#include "desktop/relations.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/read.h"

namespace {

using Parents = QList<Outlines::Parent>;
using Lists = QList<QList<Related>>;

constexpr int deepest = 10;

constexpr std::array ticks = {&Subitems::folders, &Subitems::parts, &Subitems::references,
                              &Subitems::whereReferenced, &Subitems::whereUsed};

const Relation references{
    "REFERENCE", "MAIN", {"DWGNO", "SHEETNO"}, {"REFDWGNO", "REFSHEETNO", "REFDBSOURCE"}};
/// Older rows don't say in which register the referring document lies.
const Relation referrers{"REFERENCE", "MAIN", {"REFDWGNO", "REFSHEETNO"}, {"DWGNO", "SHEETNO"}};
const Relation folderContents{
    "FOLDERTBL", "MAIN", {"FDWGNO", "FSHEETNO"}, {"CDWGNO", "CSHEETNO", "CDBSOURCE"}, Qt::DescendingOrder};
const Relation folderHolders{
    "FOLDERTBL", "MAIN", {"CDWGNO", "CSHEETNO"}, {"FDWGNO", "FSHEETNO", "FDBSOURCE"}, Qt::DescendingOrder};

/// Folders, and what is filed in them, stand two levels below their row.
constexpr int folderStep = 2;

QList<DocKey> documentsOf(const Parents& parents) {
    QList<DocKey> documents;
    for (const auto& parent : parents) documents.append(parent.document);
    return documents;
}

Lists oneLevel(const Relation& relation, const Parents& parents) {
    const Links links(relation, documentsOf(parents));
    Lists lists(parents.size());
    for (qsizetype i = 0; i < parents.size(); ++i)
        for (const DocKey& document : links.of(parents[i].document)) lists[i].append({document});
    return lists;
}

Lists LoadGridRefsMulti(const Parents& parents, bool) {
    return oneLevel(references, parents);
}

Lists LoadGridUsedRefMulti(const Parents& parents, bool) {
    return oneLevel(referrers, parents);
}

/// An archived folder has its entries in the archive's table.
Links folderLinks(Relation relation, QList<DocKey> documents) {
    Links links(relation, documents);
    documents.removeIf([](const DocKey& one) { return registerKey(one.DBSOURCE) != u"ARCH"; });
    relation.alias = "ARCH";
    links.add(relation, documents);
    return links;
}

/// What is filed in a folder, never the folder itself.
void LoadGridFolderContents(const DocKey& folder, const Links& contents, int deeper, QList<Related>& list) {
    for (const DocKey& document : contents.of(folder))
        if (Links::keyOf(document) != Links::keyOf(folder)) list.append({document, deeper});
}

/// Each document of a folder would list all of them. Of a large folder they fill the memory, so that it then
/// stands there closed.
bool mayListContents(const QList<DocKey>& documents, const Links& holders, const Links& contents) {
    constexpr qsizetype most = 50'000;
    qsizetype rows = 0;
    for (const DocKey& document : documents)
        for (const DocKey& holder : holders.of(document)) rows += contents.of(holder).size();
    if (rows <= most) return true;
    static bool told = false;
    if (!std::exchange(told, true))
        ask::message(
            "The folders of these documents hold too many to list them below each.\r\n"
            "Select a folder and press F to see what it holds.",
            ask::Icon::Information);
    return false;
}

Lists LoagGridFolderMulti(const Parents& parents, bool rootFolders) {
    const QList<DocKey> documents = documentsOf(parents);
    Lists lists(parents.size());
    if (!rootFolders) {
        const Links contents = folderLinks(folderContents, documents);
        for (qsizetype i = 0; i < parents.size(); ++i)
            LoadGridFolderContents(documents[i], contents, folderStep, lists[i]);
        return lists;
    }
    const Links holders = folderLinks(folderHolders, documents);
    const Links contents = folderLinks(folderContents, holders.all());
    const bool listsContents = mayListContents(documents, holders, contents);
    for (qsizetype i = 0; i < parents.size(); ++i)
        for (const DocKey& holder : holders.of(documents[i])) {
            lists[i].append({holder, folderStep});
            if (listsContents) LoadGridFolderContents(holder, contents, 2 * folderStep, lists[i]);
        }
    return lists;
}

QColor colourOf(Subitem kind) {
    const UserDeskSettings& settings = glb_UserDeskSettings;
    switch (kind) {
        case Subitem::Parts:
            return settings.PartColour;
        case Subitem::References:
            return settings.RefColour;
        case Subitem::Folders:
            return settings.FolderColour;
        case Subitem::WhereReferenced:
            return settings.WhereRefColour;
        case Subitem::WhereUsed:
            return settings.WhereUsedColour;
    }
    return {};
}

/// The documents that were found, less those that belong to one that wasn't.
QList<ListedDocument> present(QList<ListedDocument> documents) {
    constexpr int none = std::numeric_limits<int>::max();
    int missing = none;
    qsizetype kept = 0;
    for (ListedDocument& document : documents) {
        if (document.level > missing) continue;
        missing = document.state == ListedDocument::Found ? none : document.level;
        if (missing != none) continue;
        if (&documents[kept] != &document) documents[kept] = std::move(document);
        ++kept;
    }
    documents.resize(kept);
    return documents;
}

}  // namespace

bool Subitems::has(Subitem kind) const {
    return this->*ticks[size_t(kind)];
}

Outlines::Outlines() {
    add(Subitem::References, LoadGridRefsMulti);
    add(Subitem::Folders, LoagGridFolderMulti);
    add(Subitem::WhereReferenced, LoadGridUsedRefMulti);
}

QList<ListedDocument> Outlines::opened(QList<ListedDocument> documents, const Subitems& subitems,
                                       DeskRows& rows) const {
    QList<ListedDocument> found = present(std::move(documents));
    Parents parents;
    for (const ListedDocument& document : found) parents.append({document.document, document.record.PARTNO});
    std::map<Subitem, Lists> below;
    for (const auto& [kind, find] : m_kinds)
        if (subitems.has(kind))
            rows.attemptOnce("below " + QString::number(int(kind)),
                             [&] { below[kind] = find(parents, subitems.rootFolders); });
    if (below.empty()) return found;

    QList<ListedDocument> all;
    for (qsizetype i = 0; i < found.size(); ++i) {
        const int level = found[i].level;
        all.append(std::move(found[i]));
        for (const auto& [kind, lists] : below)
            for (const Related& related : lists[i])
                all.append({related.document, level + related.deeper, colourOf(kind)});
    }
    rows.ReadRdbForGrid(all);
    return present(std::move(all));
}

QList<TrayRow> Outlines::open(Subitem kind, const DocRecord& document, int level, bool rootFolders,
                              const DeskColumns& columns) const {
    if (level > deepest) {
        if (kind == Subitem::References || kind == Subitem::Folders)
            ask::message("Truncating parts indent at level 10", ask::Icon::Exclamation);
        if (kind == Subitem::WhereReferenced)
            ask::message("Truncating Refs indent at level 10", ask::Icon::Exclamation);
        return {};
    }
    Subitems only{.rootFolders = rootFolders};
    only.*ticks[size_t(kind)] = true;
    DeskRows rows(columns);
    const ListedDocument self = {.document = {document.DWGNO, document.SHEETNO, document.DBSOURCE},
                                 .level = level,
                                 .state = ListedDocument::Found,
                                 .record = document};
    return rows.BuildDeskRowText(opened({self}, only, rows).mid(1));
}
