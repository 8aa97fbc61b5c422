#include "parts/lists.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/schema_upkeep.h"
#include "foundation/text.h"
#include "parts/catalogue.h"
#include "platform/database/record_set.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"

namespace {

const QString listTable = "PARTSLISTBL";

/// The stored rows of one sheet.
class SheetList {
public:
    explicit SheetList(const DocKey& sheet)
        : m_number(fnSafeTrim(sheet.DWGNO)),
          m_sheet(fnSafeTrim(sheet.SHEETNO)),
          m_table(listTable, partsAlias(sheet.DBSOURCE)),
          m_rows(*m_table, m_table.name(), "[Dwgno] = ? AND [Sheetno] = ?", {m_number, m_sheet},
                 "[Dwlabel]") {}

    [[nodiscard]] QList<PartsListRow> all() {
        QList<PartsListRow> rows;
        for (int row = 0; row < m_rows.count(); ++row) rows.append(goTo(row));
        std::ranges::stable_sort(rows, labelComesBefore, &PartsListRow::label);
        return rows;
    }

    /// Makes the first row that fits the current one.
    [[nodiscard]] bool find(const std::function<bool(const PartsListRow&)>& fits) {
        for (int row = 0; row < m_rows.count(); ++row)
            if (fits(goTo(row))) return true;
        return false;
    }
    void change(const QString& partNo, qint32 quantity) {
        m_rows.set({{u"PartNo", partNo}, {u"Quantity", quantity}});
        m_rows.update();
    }
    void remove() { m_rows.remove(); }

    void add(const QList<PartsListRow>& rows) {
        QList<database::Values> added;
        for (const PartsListRow& row : rows)
            added.append({m_number, m_sheet, row.partNo, row.quantity, row.label});
        addRows(m_table, "[Dwgno],[Sheetno],[PartNo],[Quantity],[Dwlabel]", added);
    }

    /// All or none. Rows that an earlier attempt has left here count as added.
    void addMissing(const QList<PartsListRow>& rows) {
        QList<PartsListRow> present = all(), missing = rows;
        missing.removeIf([&](const PartsListRow& row) { return present.removeOne(row); });
        database::Transaction whole(*m_table);
        add(missing);
        whole.commit();
    }

    /// All or none.
    [[nodiscard]] bool change(const QList<PartsListChange>& changes) {
        const auto textOf = [](const PartsListRow& row) {
            return QStringList({row.label, row.partNo, QString::number(row.quantity)}).join('\n');
        };
        QMultiHash<QString, std::optional<PartsListRow>> wanted;
        QList<PartsListRow> added;
        for (const PartsListChange& one : changes) {
            if (one.read)
                wanted.insert(textOf(*one.read), one.wanted);
            else if (one.wanted)
                added.append(*one.wanted);
        }
        database::Transaction whole(*m_table);
        for (int row = m_rows.count() - 1; row >= 0 && !wanted.isEmpty(); --row) {
            const auto found = wanted.find(textOf(goTo(row)));
            if (found == wanted.end()) continue;
            if (*found)
                change((*found)->partNo, (*found)->quantity);
            else
                m_rows.remove();
            wanted.erase(found);
        }
        if (!wanted.isEmpty()) return false;
        add(added);
        whole.commit();
        return true;
    }

    /// All or none, and only among the rows that were read.
    void removeAll(bool keepHandMade) {
        database::Transaction whole(*m_table);
        for (int row = m_rows.count() - 1; row >= 0; --row)
            if (!(goTo(row).addedByHand() && keepHandMade)) m_rows.remove();
        whole.commit();
    }

private:
    PartsListRow goTo(int row) {
        m_rows.go(row);
        return {fnSafeTrim(m_rows.text(u"PartNo")), fnSafeTrim(m_rows.text(u"Dwlabel")),
                m_rows.value(u"Quantity").toInt()};
    }

    QString m_number, m_sheet;
    BorrowedTable m_table;
    database::RecordSet m_rows;
};

auto isRow(const PartsListRow& wanted) {
    return [wanted](const PartsListRow& row) {
        return values::same(row.label, fnSafeTrim(wanted.label)) &&
               values::same(row.partNo, fnSafeTrim(wanted.partNo)) && row.quantity == wanted.quantity;
    };
}

bool reported(const std::function<void()>& step) {
    return attempt("An error occured\r\n", step, ask::Icon::Critical, "Vellumark Error");
}

}  // namespace

bool labelComesBefore(const QString& label, const QString& other) {
    const auto parts = [](const QString& text) {
        const auto digit = std::ranges::find_if(text, [](QChar sign) { return sign >= '0' && sign <= '9'; });
        const qsizetype at = digit - text.begin();
        qsizetype end = at;
        while (end < text.size() && text[end] >= '0' && text[end] <= '9' && end - at < 18) ++end;
        return std::tuple(text.left(at).toUpper(), at == end ? -1 : text.mid(at, end - at).toLongLong(),
                          text.mid(end).toUpper());
    };
    return parts(label) < parts(other);
}

QList<PartsListRow> GetPartsListRows(const DocKey& sheet) {
    DocKey key = sheet;
    if (key.DBSOURCE.isEmpty()) key.DBSOURCE = FindDocRegister(key.DWGNO, key.SHEETNO);
    return GetPartsListRows(BorrowedTable(listTable, partsAlias(key.DBSOURCE)), key);
}

QList<PartsListRow> GetPartsListRows(const BorrowedTable& lists, const DocKey& sheet) {
    auto row = lists->read("SELECT [PartNo],[Dwlabel],[Quantity] FROM " + lists.quoted() +
                               " WHERE [Dwgno] = ? AND [Sheetno] = ? ORDER BY [Dwlabel]",
                           {fnSafeTrim(sheet.DWGNO), fnSafeTrim(sheet.SHEETNO)});
    QList<PartsListRow> rows;
    while (row.next()) rows.append({fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1)), row.value(2).toInt()});
    std::ranges::stable_sort(rows, labelComesBefore, &PartsListRow::label);
    return rows;
}

bool fnHasPartsList(const QString& number) {
    if (fnSafeTrim(number).isEmpty()) return false;
    const BorrowedTable table(listTable, "PARTSDB");
    return table->read("SELECT [Dwgno] FROM " + table.quoted() + " WHERE [Dwgno] = ?", {fnSafeTrim(number)})
        .next();
}

bool UpdatePartsListRow(const DocKey& sheet, const PartsListRow& row, ListAction action) {
    SheetList list(sheet);
    if (action == ListAction::New) {
        list.add({row});
        return true;
    }
    if (!list.find(isRow(row))) return false;
    list.remove();
    ask::message("Part number " + row.partNo + "\r\nRemoved from Partslist", ask::Icon::Information,
                 "Confirmation");
    return true;
}

bool changePartsList(const DocKey& sheet, const QList<PartsListChange>& changes) {
    return changes.isEmpty() || SheetList(sheet).change(changes);
}

bool setPartsListQuantity(const DocKey& sheet, const PartsListRow& chosen, qint32 quantity) {
    SheetList list(sheet);
    if (!list.find(isRow(chosen))) return false;
    list.change(fnSafeTrim(chosen.partNo), quantity);
    return true;
}

QString noteOnNextList(const DocRecord& sheet) {
    return statusOf(sheet) == Status::IssuedUnderChange
               ? "The next revision of " + sheetName(sheet) +
                     " is under way, and its parts list stays as it is. Change it there, too"
               : QString();
}

void tellOfNextList(const DocRecord& sheet) {
    static DocKey told;
    const QString note = noteOnNextList(sheet);
    if (const DocKey key = GetDocKey(sheet); !note.isEmpty() && std::exchange(told, key) != key)
        ask::message(note, ask::Icon::Exclamation);
}

void ClearSheetPartsList(const DocKey& sheet) {
    SheetList(sheet).removeAll(true);
}

bool ArchivePartsList(const QString& number, const QString& sheet) {
    const auto needTable = [] {
        if (!DoesTableExist("ARCHDB", listTable))
            throw Failure("The table " + listTable + " is missing from the Archive Database");
    };
    std::optional<SheetList> list;
    QList<PartsListRow> rows;
    if (!reported([&] { rows = list.emplace(DocKey{number, sheet, "MAIN"}).all(); })) return false;
    if (rows.isEmpty()) return true;
    return attempt({}, needTable, ask::Icon::Exclamation) && reported([&] {
               SheetList({number, sheet, "ARCH"}).addMissing(rows);
               list->removeAll(false);
           });
}

bool CopyPartsListToNewRev(const DocKey& document, const DocKey& successor) {
    return reported([&] {
        const bool isArchived = registerKey(document.DBSOURCE) == u"ARCH";
        if (isArchived && !DoesTableExist("ARCHDB", listTable)) return;
        const QList<PartsListRow> rows =
            SheetList({document.DWGNO, document.SHEETNO, isArchived ? "ARCH" : "MAIN"}).all();
        SheetList({successor.DWGNO, successor.SHEETNO, "MAIN"}).addMissing(rows);
    });
}

bool DeletePartsList(const QString& number, const QString& sheet) {
    return reported([&] { SheetList({number, sheet, "MAIN"}).removeAll(false); });
}
