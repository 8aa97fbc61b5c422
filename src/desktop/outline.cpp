#include "desktop/outline.h"

#include <array>

#include "config/state.h"
#include "foundation/rows_of.h"
#include "platform/ask/ask.h"
#include "platform/values/values.h"
#include "register/references.h"

namespace {

using Parents = QList<Outlines::Parent>;
using Lists = QList<QList<Related>>;

constexpr int deepest = 10;

constexpr std::array ticks = {&Subitems::parts, &Subitems::references, &Subitems::folders,
                              &Subitems::whereReferenced, &Subitems::whereUsed};

/// Links that name no sheet, or sheet 0, mean the first.
QString sheetOf(const QString& sheet) {
    const QString text = fnSafeTrim(sheet);
    bool isNumber = false;
    const bool zero = text.toInt(&isNumber) == 0;
    return text.isEmpty() || (isNumber && zero) ? "1" : text;
}

QString keyOf(const QString& number, const QString& sheet) {
    return matchKey(number, sheetOf(sheet));
}
QString keyOf(const DocKey& document) {
    return keyOf(document.DWGNO, document.SHEETNO);
}

/// Documents that a table links to others, by the key of these.
using Links = QHash<QString, QList<DocKey>>;

/// Columns are the number and sheet of the documents asked for, then number, sheet and perhaps register of
/// those wanted. Sorted by number.
Links links(const QString& table, const QStringList& columns, const QList<DocKey>& of, Qt::SortOrder order) {
    QStringList numbers;
    for (const DocKey& document : of) numbers.append(fnSafeTrim(document.DWGNO));
    Links found;
    rowsOf(BorrowedTable(table, "MAIN"), '[' + columns.join("],[") + ']', columns[0], numbers,
           [&](const database::Reader& row) {
               const DocKey document{fnSafeTrim(row.text(2)), row.text(3).trimmed(),
                                     row.columns() > 4 ? row.text(4).trimmed() : ""};
               if (document.DWGNO.isEmpty() || isExternal(document)) return;
               found[keyOf(row.text(0), row.text(1))].append(document);
           });
    for (QList<DocKey>& documents : found)
        std::stable_sort(documents.begin(), documents.end(), [order](const DocKey& one, const DocKey& other) {
            const int compared = one.DWGNO.compare(other.DWGNO, Qt::CaseInsensitive);
            return order == Qt::AscendingOrder ? compared < 0 : compared > 0;
        });
    return found;
}

QList<DocKey> documentsOf(const Parents& parents) {
    QList<DocKey> documents;
    for (const auto& parent : parents) documents.append(parent.document);
    return documents;
}

Lists oneLevel(const Links& links, const Parents& parents) {
    Lists lists;
    for (const auto& parent : parents) {
        lists.emplace_back();
        for (const DocKey& document : links.value(keyOf(parent.document))) lists.last().append({document, 1});
    }
    return lists;
}

/// The documents that each one refers to.
Lists LoadGridRefsMulti(const Parents& parents, bool) {
    return oneLevel(links("REFERENCE", {"DWGNO", "SHEETNO", "REFDWGNO", "REFSHEETNO", "REFDBSOURCE"},
                          documentsOf(parents), Qt::AscendingOrder),
                    parents);
}

/// Those that refer to it. The table doesn't say in which register they lie.
Lists LoadGridUsedRefMulti(const Parents& parents, bool) {
    return oneLevel(links("REFERENCE", {"REFDWGNO", "REFSHEETNO", "DWGNO", "SHEETNO"}, documentsOf(parents),
                          Qt::AscendingOrder),
                    parents);
}

/// What is filed in a folder, never the folder itself.
void LoadGridFolderContents(const DocKey& folder, const Links& contents, int deeper, QList<Related>& list) {
    for (const DocKey& document : contents.value(keyOf(folder)))
        if (keyOf(document) != keyOf(folder)) list.append({document, deeper});
}

Lists LoagGridFolderMulti(const Parents& parents, bool rootFolders) {
    const QStringList folder = {"FDWGNO", "FSHEETNO", "FDBSOURCE"},
                      member = {"CDWGNO", "CSHEETNO", "CDBSOURCE"};
    const auto contentsOf = [&](const QList<DocKey>& folders) {
        return links("FOLDERTBL", folder.first(2) + member, folders, Qt::DescendingOrder);
    };
    const QList<DocKey> documents = documentsOf(parents);
    Lists lists(parents.size());
    if (!rootFolders) {
        const Links contents = contentsOf(documents);
        for (qsizetype i = 0; i < parents.size(); ++i)
            LoadGridFolderContents(documents[i], contents, 1, lists[i]);
        return lists;
    }
    const Links holders = links("FOLDERTBL", member.first(2) + folder, documents, Qt::DescendingOrder);
    QList<DocKey> folders;
    for (const QList<DocKey>& some : holders) folders += some;
    const Links contents = contentsOf(folders);
    for (qsizetype i = 0; i < parents.size(); ++i)
        for (const DocKey& holder : holders.value(keyOf(documents[i]))) {
            lists[i].append({holder, 1});
            LoadGridFolderContents(holder, contents, 2, lists[i]);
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
