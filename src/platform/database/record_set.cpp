#include "platform/database/record_set.h"

#include <QStringBuilder>
#include <algorithm>
#include <cmath>

#include "platform/database/far_driver.h"
#include "platform/values/values.h"

using namespace database;

namespace {

Error wrongType(const QVariant& value, const QString& column) {
    return Error(errors::wrongType,
                 "'" + values::text(value) + "' can't be stored in the column '" + column + "'");
}

double number(const QVariant& value, const QString& column) {
    if (value.typeId() == QMetaType::Bool) return values::stored(value.toBool());
    bool ok = false;
    const double result =
        value.typeId() == QMetaType::QString ? value.toString().trimmed().toDouble(&ok) : value.toDouble(&ok);
    if (!ok || !std::isfinite(result)) throw wrongType(value, column);
    return result;
}

QDateTime date(const QVariant& value, const QString& column) {
    const QDateTime result =
        value.typeId() == QMetaType::QString ? values::date(value.toString()) : value.toDateTime();
    if (!result.isValid()) throw wrongType(value, column);
    return result;
}

/// Statements name every column of wide tables, several times for each row that is saved: their texts are put
/// together without copies. Anybody on a share can name a column, so each name is checked.
template <typename Part>
void put(QString& list, QStringView between, const Part& part) {
    if (!list.isEmpty()) list += between;
    list += part;
}

QVariant converted(const QVariant& value, const Column& column) {
    if (!value.isValid()) return {};
    try {
        switch (column.type) {
            case Type::Text:
            case Type::Memo:
                return values::text(value);
            case Type::Integer:
                return qint64(values::toInt16(number(value, column.name)));
            case Type::Long:
                return qint64(values::toInt32(number(value, column.name)));
            case Type::Double:
                return number(value, column.name);
            case Type::Boolean:
                return values::boolean(values::text(value));
            case Type::Date:
                if (value.typeId() == QMetaType::QDateTime && !value.toDateTime().isValid()) return {};
                return date(value, column.name);
            case Type::Binary:
                return value.toByteArray();
        }
    } catch (const Error&) {
        throw;
    } catch (const Failure&) {
        throw wrongType(value, column.name);
    }
    return value;
}

/// The driver of a server takes these for the end of a statement within a name, too, and then ends the
/// program. A site's own column of such a name isn't compared.
bool seemsToEnd(const QString& name) {
    return name.contains(';') || name.contains('#') || name.contains(QLatin1String("--")) ||
           name.contains(QLatin1String("/*"));
}

}  // namespace

RecordSet::RecordSet(Connection& connection, const QString& table, const QString& condition,
                     const Values& values, const QString& order)
    : m_connection(connection), m_table(table), m_key(connection.driver().rowKey(table)) {
    QString statement = selection();
    if (!condition.isEmpty()) statement += " WHERE " + condition;
    if (!order.isEmpty()) statement += " ORDER BY " + order;
    Reader rows = connection.read(statement, values);
    m_columns = rows.description();
    if (!m_key.isEmpty()) m_columns.removeLast();
    while (rows.next()) {
        Values row;
        row.reserve(m_columns.size() + 1);
        for (int i = 0; i < rows.columns(); ++i) row.append(rows.value(i));
        row.resize(m_columns.size() + 1);
        m_rows.append(row);
    }
}

QString RecordSet::selection() const {
    return "SELECT *" % (m_key.isEmpty() ? QString() : ", " % m_key) % " FROM " % Connection::quoted(m_table);
}

int RecordSet::find(QStringView name) const {
    const int total = int(m_columns.size());
    for (int step = 1; step <= total; ++step) {
        const int at = (m_found + step) % total;
        if (m_columns[at].name == name || values::same(m_columns[at].name, name)) return m_found = at;
    }
    return -1;
}

int RecordSet::column(QStringView name) const {
    const int found = find(name);
    if (found >= 0) return found;
    throw Error(errors::itemNotFound, "The table '" + m_table + "' has no column '" + name.toString() + "'");
}

Values& RecordSet::current() {
    if (m_row < 0 || m_row >= count()) throw Error(errors::noRow, QStringLiteral("There is no current row"));
    return m_rows[m_row];
}

void RecordSet::go(int row) {
    cancel();
    m_row = row;
}

QVariant RecordSet::value(QStringView name) const {
    const int at = column(name);
    if (m_row < 0 || m_row >= count()) throw Error(errors::noRow, QStringLiteral("There is no current row"));
    return m_rows[m_row][at];
}

QString RecordSet::text(QStringView name) const {
    return values::text(value(name));
}

void RecordSet::add() {
    cancel();
    m_rows.append(Values(m_columns.size() + 1));
    m_row = count() - 1;
    for (int i = 0; i < m_columns.size(); ++i)
        if (m_columns[i].type == Type::Boolean) current()[i] = false;  // as the database fills it in
    m_before = m_rows.last();
    m_adding = true;
}

void RecordSet::set(QStringView name, const QVariant& value) {
    const int at = column(name);
    Values& row = current();
    const QVariant stored = converted(value, m_columns[at]);
    if (m_before.isEmpty()) m_before = row;
    row[at] = stored;
    if (!m_changed.contains(at)) m_changed.append(at);
}

void RecordSet::set(std::initializer_list<std::pair<QStringView, QVariant>> values) {
    for (const auto& [name, value] : values) set(name, value);
}

void RecordSet::cancel() {
    if (m_adding)
        m_rows.removeLast();
    else if (!m_before.isEmpty())
        m_rows[m_row] = m_before;
    m_before.clear();
    m_changed.clear();
    m_adding = false;
}

void RecordSet::update() {
    if (m_adding)
        insert();
    else if (!m_changed.isEmpty())
        store();
    m_before.clear();
    m_changed.clear();
    m_adding = false;
}

void RecordSet::insert() {
    QString names, marks;
    Values values;
    QVariant key;
    for (const int at : std::as_const(m_changed)) {
        const QString name = Connection::quoted(m_columns[at].name);
        put(names, u", ", name);
        put(marks, u", ", u"?");
        values.append(current()[at]);
        if (m_key == name) key = values.last();
    }
    const QString table = Connection::quoted(m_table);
    if (names.isEmpty()) throw Error(errors::invalidArgument, "The new row of '" + m_table + "' is empty");
    m_connection.execute("INSERT INTO " + table + " (" + names + ") VALUES (" + marks + ")", values);

    // What the database filled in by itself: numbers of its own, defaults.
    if (m_key.isEmpty()) return;
    QString found = QStringLiteral("?");
    if (const auto* far = dynamic_cast<const FarDriver*>(&m_connection.driver()); far && !key.isValid())
        found = far->lastKey();
    else if (!key.isValid())
        key = m_connection.driver().insertedKey(m_table);
    Reader stored = m_connection.read(selection() + " WHERE " + m_key + " = " + found,
                                      key.isValid() ? Values{key} : Values());
    if (!stored.next()) return;
    // An update of the program, or a colleague, may have added columns meanwhile. The key stands last.
    const int last = stored.columns() - 1;
    current().last() = stored.value(last);
    for (int i = 0; i < last; ++i)
        if (const int at = find(stored.name(i)); at >= 0) current()[at] = stored.value(i);
}

void RecordSet::store() {
    QString changes;
    QList<int> columns;
    Values values;
    const Values& row = current();
    for (const int at : std::as_const(m_changed)) {
        if (row[at] == m_before[at] && row[at].isValid() == m_before[at].isValid()) continue;
        put(changes, u", ", Connection::quoted(m_columns[at].name) % QLatin1String(" = ?"));
        columns.append(at);
        values.append(row[at]);
    }
    if (changes.isEmpty()) return;
    const QString statement =
        "UPDATE " + Connection::quoted(m_table) + " SET " + changes + " WHERE " + found(columns, values);
    if (m_connection.execute(m_connection.driver().onlyOne(statement), values) == 0)
        throw Error(errors::changedMeanwhile,
                    "The row of '" + m_table + "' was changed or deleted by somebody else since it was read");
}

QString RecordSet::found(const QList<int>& columns, Values& values) const {
    const Values& before = m_before.isEmpty() ? m_rows[m_row] : m_before;
    const QVariant& key = before.last();
    QString conditions;
    if (key.isValid()) {
        conditions = m_key % " = ?";
        values.append(key);
    }
    for (int at = 0; at < m_columns.size(); ++at) {
        if (!columns.contains(at) && (key.isValid() || seemsToEnd(m_columns[at].name))) continue;
        if (before[at].isValid()) {
            if (!key.isValid() && m_columns[at].type == Type::Text) {
                // An index serves a plain comparison only.
                put(conditions, u" AND ", Connection::quoted(m_columns[at].name) % QLatin1String(" = ?"));
                values.append(before[at]);
            }
            put(conditions, u" AND ", m_connection.driver().unchanged(m_columns[at]));
            values.append(before[at]);
        } else {
            put(conditions, u" AND ", Connection::quoted(m_columns[at].name) % QLatin1String(" IS NULL"));
        }
    }
    return conditions;
}

void RecordSet::remove() {
    cancel();
    (void)current();
    Values values;
    const QString statement = "DELETE FROM " + Connection::quoted(m_table) + " WHERE " + found({}, values);
    m_connection.execute(m_connection.driver().onlyOne(statement), values);
    m_rows.removeAt(m_row);
}
