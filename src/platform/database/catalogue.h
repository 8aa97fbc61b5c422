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

/// The tables and columns of one open connection. Names are found without regard to letter case.
class Catalogue {
public:
    explicit Catalogue(Driver& driver) : m_driver(driver) {}

    [[nodiscard]] QStringList tables() const;
    /// The name as the database writes it, nothing when there is no such table.
    [[nodiscard]] std::optional<QString> table(const QString& name) const;
    /// Empty when there is no such table.
    [[nodiscard]] QList<Column> columns(const QString& table) const;
    [[nodiscard]] std::optional<Column> column(const QString& table, const QString& name) const;

    void createTable(const QString& name, const QList<Column>& columns);
    void addColumn(const QString& table, const Column& column);
    void renameColumn(const QString& table, const QString& from, const QString& to);
    void dropColumn(const QString& table, const QString& name);
    void setNullable(const QString& table, const QString& column, bool nullable);

private:
    Driver& m_driver;
};

}  // namespace database
