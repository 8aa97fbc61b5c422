#pragma once

#include <QList>
#include <QString>
#include <QStringList>
#include <optional>

namespace database {

enum class Type { Text, Memo, Integer, Long, Double, Boolean, Date, Binary };

struct Column {
    QString name;
    Type type = Type::Text;
    int width = 0;  ///< characters a Text column holds; 0: no limit
    bool autoIncrement = false;
    bool nullable = true;
};

class Driver;

/// The tables and columns of one open connection. Names are found without regard to letter case. Each change
/// is made as a whole or not at all, and no value is lost by it. Boolean columns are never Null: they hold
/// False where nothing was stored.
class Catalogue {
public:
    explicit Catalogue(Driver& driver) : m_driver(driver) {}

    [[nodiscard]] QStringList tables() const;
    /// The name as the database writes it, nothing when there is no such table.
    [[nodiscard]] std::optional<QString> table(const QString& name) const;
    /// Empty when there is no such table.
    [[nodiscard]] QList<Column> columns(const QString& table) const;
    [[nodiscard]] std::optional<Column> column(const QString& table, const QString& name) const;

    /// A table may begin without columns.
    void createTable(const QString& name, const QList<Column>& columns);
    void addColumn(const QString& table, const Column& column);
    void renameColumn(const QString& table, const QString& from, const QString& to);
    void dropColumn(const QString& table, const QString& name);
    void setNullable(const QString& table, const QString& column, bool nullable);
    /// What is looked for by these columns, or read from them alone, is found without the table's rows.
    /// Nothing happens when the table has that index.
    void addIndex(const QString& table, const QStringList& columns);
    /// Gives a text column another width; an Error when a value would not fit.
    void resizeColumn(const QString& table, const QString& column, int width);

private:
    Driver& m_driver;
};

}  // namespace database
