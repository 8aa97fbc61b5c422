#include "newdataset/rows.h"

#include <QDir>
#include <QFile>
#include <utility>

#include "platform/values/failure.h"

QList<rows::Table> rows::parse(const QString& text) {
    QList<Table> tables;
    QString database = "CRVDB";
    bool follows = false;  // a line of the same table
    for (const QString& line : text.split('\n')) {
        if (line.startsWith('#')) continue;
        if (line.trimmed().isEmpty()) {
            follows = false;
            continue;
        }
        if (line.startsWith('@')) {
            database = line.mid(1).trimmed();
            follows = false;
            continue;
        }
        if (!std::exchange(follows, true)) {
            tables.append({line.trimmed(), {}, {}, database});
            continue;
        }
        QStringList values;
        for (const QString& value : line.split('|')) values.append(value.trimmed());
        Table& table = tables.last();
        if (!table.columns.isEmpty() && values.size() != table.columns.size())
            throw Failure("A row doesn't fit its table: " + line);
        if (table.columns.isEmpty())
            table.columns = values;
        else
            table.rows.append(values);
    }
    return tables;
}

QList<rows::Table> rows::read(const QString& file) {
    QFile source(":/" + file + ".rows");
    if (!source.open(QIODevice::ReadOnly)) throw Failure("There are no rows named " + file);
    return parse(QString::fromUtf8(source.readAll()));
}

QList<rows::Table> rows::readAll(const QString& folder) {
    QList<Table> all;
    for (const QFileInfo& file : QDir(":/" + folder).entryInfoList(QDir::Files, QDir::Name))
        all += read(folder + '/' + file.baseName());
    return all;
}
