#include "newdataset/schema.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QRegularExpression>

#include "platform/values/failure.h"

using database::Type;

namespace {

std::optional<database::Column> column(const QString& line) {
    static const QRegularExpression form(QStringLiteral("^\\s+(\\S+(?: \\S+)*)\\s{2,}([a-z]+)(?: (\\d+))?$"));
    static const QHash<QString, Type> types = {{"text", Type::Text},       {"memo", Type::Memo},
                                               {"integer", Type::Integer}, {"long", Type::Long},
                                               {"double", Type::Double},   {"boolean", Type::Boolean},
                                               {"date", Type::Date},       {"counter", Type::Long}};
    const auto parts = form.match(line);
    const QString type = parts.captured(2);
    if (!types.contains(type) || (type == QLatin1String("text")) == parts.captured(3).isEmpty()) return {};
    database::Column column{parts.captured(1), types[type], parts.captured(3).toInt()};
    column.autoIncrement = type == QLatin1String("counter");
    column.nullable = !column.autoIncrement && column.type != Type::Boolean;
    return column;
}

}  // namespace

QList<schema::Table> schema::parse(const QString& text) {
    QList<Table> tables, described;  // several tables of one heading are described together
    QStringList databases{"CRVDB"};
    const auto close = [&] {
        tables.append(described);
        described.clear();
    };
    for (const QString& line : text.split('\n')) {
        if (line.trimmed().isEmpty() || line.startsWith('#')) continue;
        if (line.startsWith('@')) {
            databases = line.mid(1).split(' ', Qt::SkipEmptyParts);
            continue;
        }
        if (!line[0].isSpace()) {
            close();
            for (const QString& name : line.split(',')) described.append({name.trimmed(), {}, {}, databases});
            continue;
        }
        const QString words = line.trimmed();
        const bool index = words.startsWith(QLatin1String("index  "));
        const auto found = index ? std::nullopt : column(line);
        if (described.isEmpty() || (!index && !found))
            throw Failure("The schema has a line that says nothing: " + line);
        for (Table& table : described) {
            if (found) {
                table.columns.append(*found);
                continue;
            }
            QStringList names;
            for (const QString& name : words.mid(7).split(',')) names.append(name.trimmed());
            table.indexes.append(names);
        }
    }
    close();
    return tables;
}

QList<schema::Table> schema::tables() {
    QList<Table> all;
    for (const QFileInfo& file : QDir(":/schema").entryInfoList(QDir::Files, QDir::Name)) {
        QFile source(file.filePath());
        if (!source.open(QIODevice::ReadOnly))
            throw Failure("The schema " + file.fileName() + " can't be read");
        all += parse(QString::fromUtf8(source.readAll()));
    }
    return all;
}

QString schema::version() {
    QStringList lines;
    for (const Table& table : tables())
        for (const database::Column& column : table.columns)
            lines.append(QString("%1 %2 %3 %4 %5")
                             .arg(table.databases.join(','), table.name, column.name)
                             .arg(int(column.type))
                             .arg(column.width));
    lines.sort();
    return QString::fromLatin1(
        QCryptographicHash::hash(lines.join('\n').toUtf8(), QCryptographicHash::Sha1).toHex());
}
