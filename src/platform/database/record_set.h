#pragma once

#include "platform/database/connection.h"

namespace database {

/// Rows of one table that can be read in any order, changed, added and deleted. The rows are a copy; each
/// update() writes one of them back, and only the columns whose value changed. When somebody else changed one
/// of these since it was read, or deleted the row, nothing is written and update() is an Error
/// (changedMeanwhile).
class RecordSet {
public:
    /// Rows of a table, for example ("NEWMAIN", "[DWGNO] = ? AND [SHEETNO] = ?", {number, sheet}).
    RecordSet(Connection& connection, const QString& table, const QString& condition = {},
              const Values& values = {}, const QString& order = {});

    [[nodiscard]] int count() const { return int(m_rows.size()); }
    [[nodiscard]] const QList<Column>& columns() const { return m_columns; }
    [[nodiscard]] bool has(QStringView name) const { return find(name) >= 0; }

    /// The current row: the first one after opening. What was set without update() is forgotten.
    void go(int row);
    [[nodiscard]] int row() const { return m_row; }
    [[nodiscard]] QVariant value(QStringView name) const;
    [[nodiscard]] QString text(QStringView name) const;

    /// Begins a new row; update() inserts it.
    void add();
    /// Converts the value to the column's type; an Error (wrongType) when that can't be done.
    void set(QStringView name, const QVariant& value);
    void set(std::initializer_list<std::pair<QStringView, QVariant>> values);
    void update();
    /// Forgets what set() and add() changed since the last update().
    void cancel();
    /// Deletes the current row; the one after it becomes the current one.
    void remove();

private:
    [[nodiscard]] int find(QStringView name) const;
    [[nodiscard]] int column(QStringView name) const;
    [[nodiscard]] Values& current();
    [[nodiscard]] QString selection() const;
    void insert();
    void store();
    /// The condition that finds the current row as it was read, and its values.
    [[nodiscard]] QString found(const QList<int>& columns, Values& values) const;

    Connection& m_connection;
    QString m_table, m_key;
    QList<Column> m_columns;
    QList<Values> m_rows;      ///< the row's values, then its key (invalid where it has none)
    QList<int> m_changed;      ///< columns of the current row set since the last update()
    Values m_before;           ///< the current row before the first set()
    mutable int m_found = -1;  ///< columns are mostly asked for in their order
    int m_row = 0;
    bool m_adding = false;
};

}  // namespace database
