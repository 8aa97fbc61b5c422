#include "newdataset/rows.h"

#include <QDir>
#include <QFile>

#include "platform/values/failure.h"

QList<rows::Table> rows::parse(const QString& text) {
    QList<Table> tables;
    QString database = "CRVDB";
    for (const QString& line : text.split('\n')) {
        if (line.trimmed().isEmpty() || line.startsWith('#')) continue;
        if (line.startsWith('@')) {
            database = line.mid(1).trimmed();
            continue;
        }
        if (!line.contains('|')) {
            tables.append({line.trimmed(), {}, {}, database});
            continue;
        }
        QStringList values;
        for (const QString& value : line.split('|')) values.append(value.trimmed());
        if (tables.isEmpty() ||
            (!tables.last().columns.isEmpty() && values.size() != tables.last().columns.size()))
            throw Failure("A row doesn't fit its table: " + line);
        Table& table = tables.last();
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
