#include "maintenance/item_desk.h"

#include <QSet>

#include "config/interface_layout.h"
#include "desktop/list_loading.h"
#include "foundation/date_ranges.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "foundation/wrong_entry.h"
#include "maintenance/due.h"
#include "maintenance/item_changes.h"
#include "platform/clock/clock.h"

namespace {

constexpr qsizetype atOnce = 1000;

using Item = const EquipmentRecord&;
using Cell = QString (*)(Item);

Cell cellOf(const QString& key) {
    static const QHash<QString, Cell> cells = {
        {"DESC", [](Item item) { return item.DESC; }},
        {"SIZE", [](Item item) { return item.SIZE; }},
        {"SUPP", [](Item item) { return item.SUPP; }},
        {"SERIAL", [](Item item) { return item.SERIAL; }},
        {"BLMA", [](Item item) { return item.BLMA; }},
        {"REC", [](Item item) { return dayText(item.REC); }},
        {"INST", [](Item item) { return dayText(item.INST); }},
        {"INSP", [](Item item) { return values::text(item.INSP); }},
        {"CRIT", [](Item item) { return item.isCritical() ? QStringLiteral("Yes") : QStringLiteral("No"); }},
        {"NEXTMAINT", [](Item item) {
             const auto due = GetNextMaint(item);
             return due ? QString(due->date + " - " + due->code) : QString();
         }}};
    return cells.value(key, [](Item) { return QString(); });
}

/// A tab or a line break in a value would move the cells that follow.
void appendCell(QString& row, const QString& text) {
    row += '\t';
    const bool plain = std::ranges::none_of(text, [](QChar sign) { return sign.unicode() < ' '; });
    row += plain ? text : text.simplified();
}

QString rowBeginning(const QString& number, bool ticked, bool overdue) {
    QString row;
    row.reserve(160);
    row += ticked ? u"\tTrue" : u"\tFalse";
    row += overdue ? u"\t1" : u"\t0";
    row += glb_blnSecEditPart ? u"\t1\t" : u"\t0\t";
    appendCell(row, number);
    return row;
}

struct DeskEntry {
    QString number;
    bool ticked = false;
};

QList<DeskEntry> readDesk() {
    auto row = desktopDb().read("SELECT [ITEM],[SELECTED] FROM [DESKMAINT]");
    QList<DeskEntry> entries;
    while (row.next())
        if (const QString number = fnSafeTrim(row.text(0)); !number.isEmpty())
            entries.append({number, row.boolean(1)});
    return entries;
}

QStringList rowsFor(const QList<DeskEntry>& entries, const ItemColumns& columns, const QDate& today) {
    QStringList numbers, rows(entries.size());
    QHash<QString, qsizetype> places;
    places.reserve(entries.size());
    for (const DeskEntry& entry : entries) {
        places.insert(entry.number.toUpper(), numbers.size());
        numbers.append(entry.number);
    }
    readItems(numbers, columns.fields(), [&](Item item) {
        const qsizetype place = places.value(item.ITEM.toUpper(), -1);
        if (place >= 0) rows[place] = columns.rowText(item, entries[place].ticked, today);
    });
    for (qsizetype n = 0; n < rows.size(); ++n)
        if (rows[n].isEmpty()) rows[n] = rowBeginning(entries[n].number, entries[n].ticked, false);
    return rows;
}

void replaceDesk(const QStringList& numbers) {
    database::Transaction whole(desktopDb());
    ClearDeskMaint();
    AddToDeskMaint(numbers);
    whole.commit();
}

QList<Criterion> SetupItemQueryGrid() {
    return {{"Item No", {}, "TEXT", "ITEM"},
            {"Descr.", {}, "TEXT", "DESC"},
            {"BLMA", {}, "TEXT", "BLMA"},
            {"DwgNo", {}, "TEXT", "DWGNO"},
            {"O/due Sched.", {}, "SELECT", "OVERDUESCHED"},
            {"Overdue", {}, "SELECT", "OVERDUE"},
            {"Size", {}, "TEXT", "SIZE"},
            {"Setting", {}, "TEXT", "SET"},
            {"Ser.No.", {}, "TEXT", "SERIAL"},
            {"Supplier.", {}, "SELECT", "SUPP"},
            {"Spec.", {}, "TEXT", "SPEC"},
            {"Received", {}, "SELECT", "REC"},
            {"Installed", {}, "SELECT", "INST"},
            {"Insp.Req", {}, "BOOLEANYN", "INSP"},
            {"Critical", {}, "BOOLEANYN", "CRIT"},
            {"Insp.Code", {}, "SELECT", "CODE"},
            {"Insp.Freq", {}, "TEXT", "FREQ"},
            {"Last Insp", {}, "SELECT", "LAST"},
            {"Next Insp", {}, "SELECT", "NEXT"}};
}

Condition inRange(const QString& column, const Criterion& criterion) {
    const DateRange range = BuildDateRangeSQL(criterion.value.trimmed(), criterion.label);
    if (!range) return {};
    return Condition{database::Connection::quoted(column) + ' ' + range.condition, range.values} &&
           dateIsSet(column);
}

/// Of one column; a field of the schedules has three.
Condition conditionOn(const QString& column, const Criterion& criterion) {
    const QString& field = criterion.field;
    const QString value = criterion.value.trimmed();
    if (field == "REC" || field == "INST" || field == "LAST" || field == "NEXT")
        return inRange(column, criterion);
    if (field == "INSP") return columnHolds(column, values::same(value, u"Yes"));
    if (field == "CRIT") return columnIs(column, values::same(value, u"Yes") ? "Y" : "N");
    if (field == "FREQ") {
        bool isNumber = false;
        const double weeks = value.toDouble(&isNumber);
        if (!isNumber) throw WrongEntry(criterion.label + " must be a number of weeks");
        return columnIs(column, weeks);
    }
    return criterion.type == "SELECT" ? columnIs(column, heldText(column, value))
                                      : columnFits(column, '*' + value + '*');
}

void checkChoice(const Criterion& criterion, const QStringList& choices) {
    if (!choices.contains(criterion.value.trimmed(), Qt::CaseInsensitive))
        throw WrongEntry('"' + criterion.value.trimmed() + "\" is no choice for \"" + criterion.label +
                         "\".\r\nChoose one from its list, such as " + choices.first());
}

/// All of them are about one and the same schedule: whoever asks for the code PMP in the next month doesn't
/// mean a pump whose other inspection is due.
Condition oneScheduleFits(const QList<Criterion>& criteria, const QString& overdueSchedule,
                          const QString& overdue, const QDate& today) {
    const QStringList choices = scheduleChoices();
    const bool any =
        overdue.isEmpty() || overdueSchedule.isEmpty() || values::same(overdueSchedule, choices.first());
    QList<Condition> each;
    for (int number = 1; number <= 3; ++number) {
        if (!any && !values::same(overdueSchedule, choices[number])) continue;
        Condition fits;
        for (const Criterion& one : criteria)
            fits = fits && conditionOn(one.field + QString::number(number), one);
        each.append(overdue.isEmpty() ? fits : fits && BuildOverdueSQL(choices[number], overdue, today));
    }
    return anyOf(each);
}

Condition itemCondition(const QList<Criterion>& criteria, const QDate& today) {
    static const QStringList ofSchedules = {"CODE", "FREQ", "LAST", "NEXT"};
    Condition wanted;
    QList<Criterion> aboutSchedule;
    QString schedule, overdue;
    for (const Criterion& one : criteria) {
        const QString value = one.value.trimmed();
        if (value.isEmpty()) continue;
        if (one.field == "OVERDUESCHED") checkChoice(one, scheduleChoices());
        if (one.field == "OVERDUE") checkChoice(one, overdueChoices());
        if (one.field == "OVERDUESCHED")
            schedule = value;
        else if (one.field == "OVERDUE")
            overdue = value;
        else if (ofSchedules.contains(one.field))
            aboutSchedule.append(one);
        else
            wanted = wanted && conditionOn(one.field, one);
    }
    if (!aboutSchedule.isEmpty()) return wanted && oneScheduleFits(aboutSchedule, schedule, overdue, today);
    return overdue.isEmpty() ? wanted : wanted && BuildOverdueSQL(schedule, overdue, today);
}

}  // namespace

void ClearDeskMaint() {
    desktopDb().execute("DELETE FROM [DESKMAINT]");
}

void AddToDeskMaint(const QStringList& numbers) {
    database::Transaction whole(desktopDb());
    QSet<QString> present = {QString()};
    for (const DeskEntry& entry : readDesk()) present.insert(entry.number.toUpper());
    for (const QString& number : numbers) {
        if (present.contains(number.toUpper())) continue;
        present.insert(number.toUpper());
        desktopDb().execute("INSERT INTO [DESKMAINT] ([ITEM],[SELECTED]) VALUES (?,?)", {number, false});
    }
    whole.commit();
}

QStringList tickedItems() {
    QStringList numbers;
    for (const DeskEntry& entry : readDesk())
        if (entry.ticked) numbers.append(entry.number);
    return numbers;
}

ItemColumns::ItemColumns(const QStringList& keys, const QStringList& captions) {
    for (int n = 1; n <= 9; ++n)
        if (captions.value(n) != "NONE") m_captions.append(captions.value(n));
    for (int n = 2; n <= 9 && keys.value(n) != "NONE"; ++n) {
        m_keys.append(keys.value(n));
        m_cells.append(cellOf(keys.value(n)));
    }
}

QStringList ItemColumns::fields() const {
    return m_keys + QStringList{"CODE1", "CODE2", "CODE3", "NEXT1", "NEXT2", "NEXT3"};
}

QString ItemColumns::rowText(const EquipmentRecord& item, bool ticked, const QDate& today) const {
    QString row = rowBeginning(item.ITEM, ticked, IsMaintOverdue(item, today));
    for (const Cell cell : m_cells) appendCell(row, cell(item));
    return row;
}

ItemColumns subLoadMaintGridCols() {
    InterfaceLayout layout;
    attempt("subLoadMaintGridCols:",
            [&] { layout = readInterfaceLayout("MAIN1").value_or(InterfaceLayout()); });
    return {layout.keys, layout.headings};
}

void LoadDeskMaint(const ItemColumns& columns, const QDate& today,
                   const std::function<void(const QStringList& rows)>& add) {
    const auto load = [&] {
        ListLoading loading("items");
        const QList<DeskEntry> entries = readDesk();
        const std::optional<qsizetype> count = loading.howMany(entries.size());
        if (!count) return;
        loading.begin(*count);
        for (qsizetype done = 0; done < *count && !loading.stops();) {
            const QList<DeskEntry> some = entries.mid(done, std::min(atOnce, *count - done));
            add(rowsFor(some, columns, today));
            done += some.size();
            loading.reached(done);
        }
        loading.finish();
    };
    attempt("An error reading search titles\r\n", load, ask::Icon::Exclamation,
            "Unable to carry out request");
}

bool quickFindItems() {
    const QString answer = ask::input({"Please enter Exact Item Number", "Quick Find"}).value_or(QString());
    if (answer.isEmpty()) return false;
    const QStringList found = itemNumbers(columnFits("ITEM", answer.trimmed() + '*'));
    if (found.isEmpty())
        ask::message("There are no items that match you criteria", ask::Icon::Information, "No Matches");
    else
        replaceDesk(found);
    return !found.isEmpty();
}

bool QuerySearchMaint(const QList<Criterion>& criteria, const QDate& today) {
    bool replaced = false;
    const auto search = [&] {
        const Condition wanted = itemCondition(criteria, today);
        if (wanted.isEmpty()) {
            ask::message("You must enter some search criteria", ask::Icon::Information, plinth::programTitle);
            return;
        }
        const waits::Busy busy;
        replaceDesk(itemNumbers(wanted));
        replaced = true;
    };
    attempt("QuerySearchMaint:", search, ask::Icon::None, plinth::programTitle);
    return replaced;
}

CriteriaSet itemCriteria() {
    const auto reported = [](QStringList (*load)()) {
        return [load] {
            QStringList choices;
            warnOnFailure([&] { choices = load(); });
            return choices;
        };
    };
    const auto past = [] { return LoadDateRangeChoices(DateDirection::Back); };
    return {
        "ITEM",
        SetupItemQueryGrid,
        {{"OVERDUESCHED", scheduleChoices},
         {"OVERDUE", overdueChoices},
         {"SUPP", reported(LoadSupplierOptions)},
         {"CODE", reported(LoadInspectCodes)},
         {"REC", past},
         {"INST", past},
         {"LAST", past},
         {"NEXT", [] { return LoadDateRangeChoices(DateDirection::Forward); }}},
        [](const QList<Criterion>& criteria) { return QuerySearchMaint(criteria, clocks::now().date()); }};
}
