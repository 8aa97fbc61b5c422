#include "platform/database/catalogue.h"

#include "platform/database/connection.h"
#include "platform/database/far_driver.h"
#include "platform/values/values.h"

using namespace database;

namespace {

std::optional<QString> among(const QStringList& tables, const QString& name) {
    for (const QString& table : tables)
        if (values::same(table, name)) return table;
    return std::nullopt;
}

std::optional<Column> among(const QList<Column>& columns, const QString& name) {
    for (const Column& column : columns)
        if (values::same(column.name, name)) return column;
    return std::nullopt;
}

/// The name as the database writes it; an Error when the table is not there.
QString existing(const Catalogue& catalogue, const QString& table) {
    const auto name = catalogue.table(table);
    if (!name) throw Error(errors::noTable, "There is no table '" + table + "'");
    return *name;
}

QString existing(const Catalogue& catalogue, const QString& table, const QString& column) {
    const auto found = catalogue.column(table, column);
    if (!found) throw Error(errors::itemNotFound, "The table '" + table + "' has no column '" + column + "'");
    return found->name;
}

void checkNew(const Catalogue& catalogue, const QString& table, const QString& column) {
    if (catalogue.column(table, column))
        throw Error(errors::duplicate, "The table '" + table + "' has a column '" + column + "' already");
    (void)Connection::quoted(column);
}

}  // namespace

QStringList Catalogue::tables() const {
    return m_driver.tables();
}

std::optional<QString> Catalogue::table(const QString& name) const {
    if (const auto* far = dynamic_cast<const FarDriver*>(&m_driver))
        if (auto seen = among(far->seenTables(), name)) return seen;
    return among(tables(), name);
}

QList<Column> Catalogue::columns(const QString& table) const {
    const auto name = this->table(table);
    return name ? m_driver.columns(*name) : QList<Column>();
}

std::optional<Column> Catalogue::column(const QString& table, const QString& name) const {
    const auto found = this->table(table);
    if (!found) return std::nullopt;
    if (const auto* far = dynamic_cast<const FarDriver*>(&m_driver))
        if (auto seen = among(far->seenColumns(*found), name)) return seen;
    return among(m_driver.columns(*found), name);
}

void Catalogue::createTable(const QString& name, const QList<Column>& columns) {
    if (table(name)) throw Error(errors::duplicate, "There is a table '" + name + "' already");
    (void)Connection::quoted(name);
    for (const Column& column : columns) (void)Connection::quoted(column.name);
    m_driver.createTable(name, columns);
}

void Catalogue::addColumn(const QString& table, const Column& column) {
    const QString name = existing(*this, table);
    checkNew(*this, name, column.name);
    m_driver.addColumn(name, column);
}

void Catalogue::renameColumn(const QString& table, const QString& from, const QString& to) {
    const QString name = existing(*this, table);
    const QString old = existing(*this, name, from);
    if (!values::same(old, to)) checkNew(*this, name, to);
    m_driver.renameColumn(name, old, to);
}

void Catalogue::dropColumn(const QString& table, const QString& name) {
    const QString found = existing(*this, table);
    m_driver.dropColumn(found, existing(*this, found, name));
}

void Catalogue::setNullable(const QString& table, const QString& column, bool nullable) {
    const QString name = existing(*this, table);
    m_driver.setNullable(name, existing(*this, name, column), nullable);
}

void Catalogue::addIndex(const QString& table, const QStringList& columns) {
    m_driver.addIndex(table, table + '_' + columns.join('_'), columns);
}

void Catalogue::resizeColumn(const QString& table, const QString& column, int width) {
    const QString name = existing(*this, table);
    m_driver.resizeColumn(name, existing(*this, name, column), width);
}
