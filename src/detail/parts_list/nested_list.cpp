#include "detail/parts_list/nested_list.h"

#include <QSet>
#include <unordered_map>

#include "detail/parts_list/cells.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/status_line.h"
#include "parts/lists.h"
#include "parts/lookups.h"

namespace {

QString keyOf(const DocKey& sheet) {
    return matchKey(sheet.DWGNO, sheet.SHEETNO);
}

class ListLoader {
public:
    ListLoader(const PartsListLayout& layout, int levels) : m_cells(layout), m_levels(levels) {}

    NestedPartsList load(const DocKey& sheet) {
        const QString alias = sheet.DBSOURCE == "ARCH" ? "ARCHDB" : "PARTSDB";
        if (alias == "ARCHDB" && !DoesTableExist(alias, "PARTSLISTBL")) return {};
        QList<DocKey> sheets = {sheet};
        for (int level = 1; level <= m_levels && !sheets.isEmpty(); ++level) {
            showStatus("Adding parts at indentation  " + QString::number(level - 1));
            sheets = describeParts(readLists(sheets, level == 1 ? alias : "PARTSDB"));
        }
        if (m_levels > 0) AddPartsListLevel(keyOf(sheet), 1, {});
        QStringList problems = m_parts.empty() ? QStringList() : m_cells.problems();
        if (isFull()) problems.append("This parts list is too long to be shown with all its sub-assemblies");
        return {std::move(m_rows), problems};
    }

private:
    struct Entry {
        QString partNo, label;
        qint32 quantity;
        const ListedPart* part;
    };

    /// Gives the part numbers that no list had before.
    QStringList readLists(const QList<DocKey>& sheets, const QString& alias) {
        QStringList numbers, newParts;
        QHash<QString, QList<Entry>> lists;
        for (const DocKey& sheet : sheets) {
            if (m_lists.contains(keyOf(sheet))) continue;
            lists.insert(keyOf(sheet), {});
            numbers.append(sheet.DWGNO);
        }
        rowsOf(BorrowedTable("PARTSLISTBL", alias), "[DWGNO],[SHEETNO],[PARTNO],[DWLABEL],[QUANTITY]",
               "DWGNO", numbers, [&](const database::Reader& row) {
                   const auto list = lists.find(matchKey(row.text(0), row.text(1)));
                   const QString partNo = row.text(2).trimmed();
                   if (list == lists.end() || partNo.isEmpty()) return;
                   const auto [part, isNew] = m_parts.try_emplace(matchKey(partNo));
                   if (isNew) newParts.append(partNo);
                   list->append({partNo, row.text(3).trimmed(), qint32(row.integer(4)), &part->second});
               });
        for (QList<Entry>& list : lists)
            std::stable_sort(list.begin(), list.end(), [](const Entry& one, const Entry& other) {
                return labelComesBefore(one.label, other.label);
            });
        m_lists.insert(lists);
        return newParts;
    }

    static QSet<QString> numbersWithLists(const QHash<QString, PartDocument>& documents) {
        QStringList numbers;
        for (const PartDocument& one : documents) numbers.append(one.document.DWGNO);
        QSet<QString> found;
        rowsOf(BorrowedTable("PARTSLISTBL", "PARTSDB"), "DISTINCT [DWGNO]", "DWGNO", numbers,
               [&](const database::Reader& row) { found.insert(matchKey(row.text(0))); });
        return found;
    }

    /// Gives the sheets that hold the lists of these parts.
    QList<DocKey> describeParts(const QStringList& partNos) {
        if (partNos.isEmpty()) return {};
        const QHash<QString, QStringList> catalogue = partColumns(partNos, m_cells.partColumns());
        const QHash<QString, PartDocument> documents = documentsOfParts(partNos, Among::KnownToUser);
        const QSet<QString> listed = numbersWithLists(documents);
        QList<DocKey> sheets;
        for (const QString& partNo : partNos) {
            const QString key = matchKey(partNo);
            ListedPart& part = m_parts[key];
            const auto columns = catalogue.constFind(key);
            part = columns == catalogue.cend() ? m_cells.unknownPart(partNo)
                                               : ListedPart{*columns, documents.value(key).document, true};
            part.hasList = !part.document.DWGNO.isEmpty() && listed.contains(matchKey(part.document.DWGNO));
            if (part.hasList) sheets.append(part.document);
        }
        return sheets;
    }

    /// Lists that hold each other many times multiply, and could fill the memory.
    [[nodiscard]] bool isFull() const { return m_rows.size() > 100'000; }

    void AddPartsListLevel(const QString& sheet, int level, const QString& parentLabel) {
        m_open.append(sheet);
        const QList<Entry> entries = m_lists.value(sheet);
        for (const Entry& entry : entries) {
            const ListedPart& part = *entry.part;
            const QString label = level > 1 ? parentLabel + '-' + entry.label : entry.label;
            m_rows.append({level, part.hasList ? NestedPartsList::Assembly : NestedPartsList::Part,
                           m_cells.BuildPartsListRow({label, QString::number(entry.quantity), part}),
                           entry.partNo, entry.label, entry.quantity});
            if (part.hasList && level < m_levels && !isFull() && !m_open.contains(keyOf(part.document)))
                AddPartsListLevel(keyOf(part.document), level + 1, label);
        }
        m_open.removeLast();
    }

    PartsListCells m_cells;
    int m_levels;
    QHash<QString, QList<Entry>> m_lists;             ///< by sheet
    std::unordered_map<QString, ListedPart> m_parts;  ///< entries point into it
    QStringList m_open;                               ///< the sheets from the top down to the row being added
    QList<NestedPartsList::Row> m_rows;
};

/// Only the sheet's own rows count: a sub-assembly stands for its parts.
void AddPartsListTotals(NestedPartsList& list, const PartsListLayout& layout) {
    if (std::none_of(layout.begin(), layout.end(), [](const auto& column) { return column.Total; })) return;
    NestedPartsList::Row totals{0, NestedPartsList::Totals, QStringList(std::ssize(layout))};
    for (size_t column = 0; column < layout.size(); ++column) {
        if (!layout[column].Total) continue;
        double sum = 0;
        for (const NestedPartsList::Row& row : std::as_const(list.rows)) {
            if (row.level != 1) continue;
            const QString& text = row.cells[qsizetype(column)];
            const std::optional<double> number = cellNumber(text);
            if (!number) addUncounted(list.problems, layout[column].Label, text);
            sum += number.value_or(0);
        }
        totals.cells[qsizetype(column)] = QString::number(sum, 'g', 15);
    }
    list.rows.append(totals);
}

}  // namespace

int partsListLevels(int depth, int partsDeep) {
    return partsDeep < 0 ? depth + 1 : std::min(depth + 1, partsDeep);
}

NestedPartsList loadNestedPartsList(const DocKey& sheet, const PartsListLayout& layout, int levels) {
    if (sheet.DWGNO.isEmpty()) return {};
    NestedPartsList list = ListLoader(layout, levels).load(sheet);
    if (!list.rows.isEmpty()) AddPartsListTotals(list, layout);
    return list;
}
