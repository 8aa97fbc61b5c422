#include "platform/database/driver.h"

#include "platform/database/connection.h"

using namespace database;

QString database::storable(const QString& text) {
    QString result = text;
    result.remove(QChar(0));
    // One that was cut within an emoji ends with half of it, at which drivers fail.
    return result.isValidUtf16() ? result : QString::fromUtf8(result.toUtf8());
}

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
