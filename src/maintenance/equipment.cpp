#include "maintenance/equipment.h"

#include <QSet>
#include <bitset>

#include "foundation/rows_of.h"
#include "foundation/state.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/meanwhile.h"

EquipmentRecord glb_CurrentItem;

namespace {

using database::Connection;
using database::Reader;

const QString alias = QStringLiteral("PLINTHDB");
constexpr int anyWidth = -1;

/// Visits each member with the name of its column and, for a text, its width.
template <class Record, class Visit>
void eachMember(Record& item, Visit visit) {
    visit("ITEM", item.ITEM, anyWidth);
    visit("DESC", item.DESC, 50);
    visit("BLMA", item.BLMA, 30);
    visit("SIZE", item.SIZE, 20);
    visit("SET", item.SET, 10);
    visit("SUPP", item.SUPP, 12);
    visit("SERIAL", item.SERIAL, 30);
    visit("SPEC", item.SPEC, 3);
    visit("DOC", item.DOC, 6);
    visit("REC", item.REC, anyWidth);
    visit("INST", item.INST, anyWidth);
    visit("INSP", item.INSP, anyWidth);
    visit("CRIT", item.CRIT, 1);
    static constexpr const char* names[][4] = {{"CODE1", "FREQ1", "NEXT1", "LAST1"},
                                               {"CODE2", "FREQ2", "NEXT2", "LAST2"},
                                               {"CODE3", "FREQ3", "NEXT3", "LAST3"}};
    for (size_t n = 0; n < item.schedules.size(); ++n) {
        // NOLINTBEGIN(clang-analyzer-core.CallAndMessage): all names are given above
        visit(names[n][0], item.schedules[n].CODE, 3);
        visit(names[n][1], item.schedules[n].FREQ, anyWidth);
        visit(names[n][2], item.schedules[n].NEXT, anyWidth);
        visit(names[n][3], item.schedules[n].LAST, anyWidth);
        // NOLINTEND(clang-analyzer-core.CallAndMessage)
    }
    visit("DETAIL", item.DETAIL, anyWidth);
    visit("DWGNO", item.DWGNO, 30);
    visit("SHEETNO", item.SHEETNO, 4);
}

QDate dayOf(const Reader& row, int column) {
    const QDate day = row.date(column).date();
    return day.isValid() ? day : noDay;
}

/// Some of the table's columns: their names for a statement, and the record that a row of them makes.
class Selection {
public:
    /// Without names, all.
    explicit Selection(const QStringList& wanted = {}) {
        const EquipmentRecord any;
        size_t index = 0;
        eachMember(any, [&](const char* name, const auto&, int) {
            m_chosen[index] = wanted.isEmpty() || wanted.contains(QLatin1String(name));
            if (m_chosen[index++]) m_names.append(Connection::quoted(name));
        });
    }

    [[nodiscard]] QString names() const { return m_names.join(','); }

    [[nodiscard]] EquipmentRecord item(const Reader& row) const {
        EquipmentRecord read;
        size_t index = 0;
        int column = 0;
        eachMember(read, [&]<class Member>(const char*, Member& member, [[maybe_unused]] int width) {
            if (!m_chosen[index++]) return;
            if constexpr (std::is_same_v<Member, QString>) member = row.text(column).left(width).trimmed();
            if constexpr (std::is_same_v<Member, QDate>) member = dayOf(row, column);
            if constexpr (std::is_same_v<Member, double>) member = row.number(column);
            if constexpr (std::is_same_v<Member, bool>) member = row.boolean(column);
            ++column;
        });
        return read;
    }

private:
    std::bitset<32> m_chosen;
    QStringList m_names;
};

struct StoredValue {
    QString column;
    QVariant value;
};

QString storedText(const QString& column, const QString& text) {
    if (column == "SIZE") return text.leftJustified(20);
    return column == "DETAIL" && text.isEmpty() ? "N/A" : text;
}

QList<StoredValue> storedValues(const EquipmentRecord& item) {
    QList<StoredValue> stored;
    eachMember(
        item, [&]<class Member>(const QString& column, const Member& member, [[maybe_unused]] int width) {
            if (column == "DOC") return;
            if constexpr (std::is_same_v<Member, QString>)
                stored.append(
                    {Connection::quoted(column), storedText(column, member.trimmed().left(width).trimmed())});
            else if constexpr (std::is_same_v<Member, QDate>)
                stored.append({Connection::quoted(column), member.startOfDay()});
            else
                stored.append({Connection::quoted(column), member});
        });
    return stored;
}

QString whereOf(const Condition& wanted) {
    return wanted.isEmpty() ? QString() : " WHERE " + wanted.text;
}

std::pair<double, QString> placeOf(const QString& number) {
    return {values::number(number), number};
}

QList<EquipmentRecord> itemsWhere(const Condition& wanted) {
    static const Selection all;
    const BorrowedTable table("EQUIPMENT", alias);
    auto row =
        table->read("SELECT " + all.names() + " FROM " + table.quoted() + whereOf(wanted), wanted.values);
    QList<EquipmentRecord> items;
    while (row.next()) items.append(all.item(row));
    std::ranges::stable_sort(items, {}, [](const EquipmentRecord& item) { return placeOf(item.ITEM); });
    return items;
}

qint64 wholeNumber(const QString& number) {
    return qint64(values::roundHalfEven(std::clamp(values::number(number), 0.0, 1e15)));
}

QStringList textsByCode(const BorrowedTable& table, const QString& column) {
    auto row =
        table->read("SELECT " + Connection::quoted(column) + " FROM " + table.quoted() + " ORDER BY [CODE]");
    QStringList texts;
    while (row.next()) texts.append(fnSafeTrim(row.text(0)));
    texts.removeAll(QString());
    texts.removeDuplicates();
    return texts;
}

}  // namespace

QString heldText(const QString& column, const QString& text) {
    QString held = text.trimmed();
    const EquipmentRecord any;
    eachMember(any, [&](const QString& name, const auto&, int width) {
        if (name == column) held = held.left(width).trimmed();
    });
    return held;
}

QString dayText(const QDate& day) {
    int year = 0, month = 0, dayOfMonth = 0;
    day.getDate(&year, &month, &dayOfMonth);
    // The toolkit's date patterns are too slow for a list of many thousand rows.
    char text[40];
    std::snprintf(text, sizeof text, "%02d-%02d-%04d", dayOfMonth, month, year);
    return QString::fromLatin1(text);
}

QString weeksText(double weeks) {
    return QString::number(weeks, 'g', 15);
}

std::optional<EquipmentRecord> findItem(const QString& number) {
    const QList<EquipmentRecord> items = itemsWhere(columnIs("ITEM", number.trimmed()));
    return items.isEmpty() ? std::nullopt : std::optional(items.first());
}

EquipmentRecord existingItem(const QString& number) {
    if (const auto item = findItem(number)) return *item;
    throw Failure("Item no. " + number.trimmed() + " does not exist");
}

std::optional<EquipmentRecord> ReadMaintItem(const QString& number) {
    try {
        return findItem(number);
    } catch (const Failure& failure) {
        if (failure.number() == database::errors::pathNotValid)
            ask::message("Unable to locate Main Maintenance Database\r\n" + failure.description(),
                         ask::Icon::Exclamation, "Database Read Error");
        else
            ask::message("ReadMaintItem:" + failure.description());
        return {};
    }
}

void readItems(const QStringList& numbers, const QStringList& columns,
               const std::function<void(const EquipmentRecord&)>& visit) {
    const Selection some(columns + QStringList("ITEM"));
    rowsOf(BorrowedTable("EQUIPMENT", alias), some.names(), "ITEM", numbers,
           [&](const Reader& row) { visit(some.item(row)); });
}

QList<EquipmentRecord> itemsOnDrawing(const DocKey& drawing) {
    if (drawing.DWGNO.isEmpty()) return {};
    return itemsWhere(columnIs("DWGNO", drawing.DWGNO) && columnIs("SHEETNO", drawing.SHEETNO));
}

QStringList itemNumbers(const Condition& wanted) {
    const BorrowedTable table("EQUIPMENT", alias);
    auto row = table->read("SELECT [ITEM] FROM " + table.quoted() + whereOf(wanted), wanted.values);
    QList<std::pair<double, QString>> places;
    while (row.next()) places.append(placeOf(fnSafeTrim(row.text(0))));
    std::ranges::sort(places);
    QStringList numbers;
    for (const auto& place : std::as_const(places)) numbers.append(place.second);
    return numbers;
}

QString nextItemNumber() {
    const QStringList numbers = itemNumbers();
    return QString::number(numbers.isEmpty() ? 1 : wholeNumber(numbers.last()) + 1);
}

QString firstFreeItemNumber() {
    qint64 last = 0;
    for (const QString& number : itemNumbers()) {
        if (wholeNumber(number) > last + 1) break;
        last = wholeNumber(number);
    }
    return QString::number(last + 1);
}

void WriteMaintItem(const EquipmentRecord& read, const EquipmentRecord& wanted) {
    const QList<StoredValue> before = storedValues(read), after = storedValues(wanted);
    QStringList changes;
    database::Values bound;
    for (qsizetype n = 0; n < after.size(); ++n) {
        if (after[n].value == before[n].value) continue;
        changes.append(after[n].column + " = ?");
        bound.append(after[n].value);
    }
    bound.append(read.ITEM);
    const BorrowedTable table("EQUIPMENT", alias);
    const QString statement = "UPDATE " + table.quoted() + " SET " + changes.join(", ") + " WHERE [ITEM] = ?";
    if (changes.isEmpty() || table->execute(statement, bound) == 0) (void)existingItem(read.ITEM);
}

bool mayReplaceOthersChanges(EquipmentRecord& read, const EquipmentRecord& wanted,
                             const QHash<QString, QString>& labels) {
    QVariantList stored, entered;
    const EquipmentRecord now = existingItem(read.ITEM);
    eachMember(now,
               [&](const char*, const auto& member, int) { stored.append(QVariant::fromValue(member)); });
    eachMember(wanted,
               [&](const char*, const auto& member, int) { entered.append(QVariant::fromValue(member)); });
    Meanwhile others;
    qsizetype at = 0;
    eachMember(read, [&]<class Member>(const QString& column, Member& member, int) {
        others.compare(labels.value(column, column), member, stored[at].value<Member>(),
                       entered[at].value<Member>());
        ++at;
    });
    return others.mayBeReplaced("Item " + read.ITEM);
}

void addMaintItem(const EquipmentRecord& item) {
    QStringList columns;
    database::Values bound;
    for (const StoredValue& stored : storedValues(item)) {
        columns.append(stored.column);
        bound.append(stored.value);
    }
    const BorrowedTable table("EQUIPMENT", alias);
    const BorrowedTable map("EQUIPMAP", alias);
    database::Transaction whole(*table);
    // A server locks no row that isn't there yet. Whoever adds an item holds these instead, so that a second
    // workstation waits, and then finds the number taken.
    map->execute("UPDATE " + map.quoted() + " SET [SEARCH] = [SEARCH]");
    if (findItem(item.ITEM)) throw Failure("Item no. " + item.ITEM + " already exists");
    table->execute("INSERT INTO " + table.quoted() + " (" + columns.join(',') + ") VALUES (" +
                       QStringList(columns.size(), "?").join(',') + ')',
                   bound);
    whole.commit();
}

void moveItemsOfDrawing(const DocKey& from, const DocKey& to) {
    const BorrowedTable table("EQUIPMENT", alias);
    table->execute(
        "UPDATE " + table.quoted() + " SET [DWGNO] = ?, [SHEETNO] = ? WHERE [DWGNO] = ? AND [SHEETNO] = ?",
        {to.DWGNO, to.SHEETNO, from.DWGNO, from.SHEETNO});
}

void AddMaintHistory(const InspectionHistory& row) {
    const BorrowedTable table("HISTORY", alias);
    table->execute("INSERT INTO " + table.quoted() +
                       " ([ITEM],[Code],[BLMA],[I_Date],[Name],[pass],[Comment]) VALUES (?,?,?,?,?,?,?)",
                   {row.ITEM, row.Code.isEmpty() ? "N/A" : row.Code, row.BLMA, row.I_Date.startOfDay(),
                    row.Name, row.pass.isEmpty() ? "N" : row.pass, row.Comment});
}

QList<InspectionHistory> inspectionsOf(const QString& item) {
    const BorrowedTable table("HISTORY", alias);
    auto row = table->read("SELECT [Code],[BLMA],[I_Date],[Name],[pass],[Comment] FROM " + table.quoted() +
                               " WHERE [ITEM] = ? ORDER BY [I_Date]",
                           {item});
    const auto text = [&](int column) { return fnSafeTrim(row.text(column)); };
    QList<InspectionHistory> history;
    while (row.next()) history.append({item, text(0), text(1), dayOf(row, 2), text(3), text(4), text(5)});
    return history;
}

std::optional<InspectCode> GetInspectCodeInfo(const QString& code) {
    const BorrowedTable table("INSPECT", alias);
    auto row =
        table->read("SELECT [DESC],[FREQ] FROM " + table.quoted() + " WHERE [CODE] = ?", {code.trimmed()});
    if (!row.next()) return {};
    return InspectCode{fnSafeTrim(row.text(0)), fnSafeTrim(row.text(1))};
}

QString GetInspectDesc(const QString& code) {
    return GetInspectCodeInfo(code).value_or(InspectCode()).DESC;
}

QStringList LoadInspectCodes() {
    return textsByCode(BorrowedTable("INSPECT", alias), "CODE");
}

QStringList LoadSelectOptions(const QString& table) {
    if (table.isEmpty()) return {};
    const BorrowedTable options(table, alias);
    if (!options->catalogue().tables().contains(options.name(), Qt::CaseInsensitive)) return {};
    return textsByCode(options, "OPTION");
}

QStringList LoadSupplierOptions() {
    return LoadSelectOptions("MAINT5");
}

void WriteItemListFile(const DocKey& drawing) {
    const QString path = glb_strLocalPath.trimmed() + "\\FOLIANT.ITL";
    QStringList lines;
    for (const EquipmentRecord& item : itemsOnDrawing(drawing))
        lines.append(QString("%1.,%2,%3,%4,%3")
                         .arg(QString::number(lines.size() + 1),
                              QString(item.DESC).remove('\r').replace('\n', ' '), item.BLMA,
                              item.BLMA.right(3)));
    if (!lines.isEmpty())
        files::writeLines(path, QStringList("Vellumark Item List") + lines);
    else if (files::exists(path))
        files::remove(path);
}
