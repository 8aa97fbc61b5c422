#include "platform/database/driver.h"

#include "platform/database/connection.h"

using namespace database;

void Driver::resizeColumn(const QString& table, const QString& column, int) {
    throw Error(errors::general, "The width of '" + table + "." + column +
                                     "' is set by the administrator of the database server");
}

QVariant Driver::insertedKey(const QString&) {
    return {};
}

QString Driver::unchanged(const Column& column) const {
    return Connection::quoted(column.name) + " = ?";
}
