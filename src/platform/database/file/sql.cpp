#include "platform/database/file/sql.h"

#include <QRegularExpression>

#include "platform/database/connection.h"
#include "platform/database/file/text.h"
#include "platform/values/values.h"

using namespace database;

namespace {

/// A date between # signs as the files hold it.
QString storedDate(QStringView text, const QString& format) {
    static const QRegularExpression form(QStringLiteral("^ *(\\w+)[-/. ](\\w+)[-/. ](\\w+)( +[0-9:]+)? *$"));
    const auto parts = form.match(text);
    // The places of day, month and year in the format, whatever signs stand between them.
    QString order;
    for (const QChar letter : format.toLower())
        if (QStringView(u"dmy").contains(letter) && !order.contains(letter)) order += letter;
    const auto part = [&](QChar letter) { return parts.captured(int(order.indexOf(letter)) + 1); };
    const QDateTime when =
        parts.hasMatch() && order.size() == 3
            ? values::date(part('d') + "-" + part('m') + "-" + part('y') + parts.captured(4))
            : QDateTime();
    if (!when.isValid())
        throw Error(errors::wrongType, "'" + text.toString() + "' is no date in the form " + format);
    return "'" + values::format(when, u"yyyy-mm-dd hh:nn:ss") + "'";
}

}  // namespace

qsizetype file::tokenEnd(QStringView text, qsizetype at) {
    const QChar first = text[at];
    if (first.isLetterOrNumber() || first == '_') {
        while (at < text.size() && (text[at].isLetterOrNumber() || text[at] == '_')) ++at;
        return at;
    }
    if (!QStringView(u"'\"[`#").contains(first)) return at + 1;
    // A doubled quote inside a text ends one token and begins the next, which comes to the same.
    const qsizetype end = text.indexOf(first == '[' ? QChar(']') : first, at + 1);
    return end < 0 ? text.size() : end + 1;
}

QString file::translated(const QString& original, const Dialect& dialect) {
    static const QRegularExpression newTable(QStringLiteral("^\\s*CREATE\\s+TABLE\\b"),
                                             QRegularExpression::CaseInsensitiveOption);
    const QString statement = newTable.match(original).hasMatch() ? withDefinitions(original) : original;
    QString result;
    result.reserve(statement.size() + 16);
    for (qsizetype at = 0; at < statement.size();) {
        const qsizetype end = tokenEnd(statement, at);
        const QStringView token = QStringView(statement).mid(at, end - at);
        if (token.size() > 1 && token.startsWith('#'))
            result += storedDate(token.mid(1, token.size() - 2), dialect.dateFormat);
        else if (values::same(token, u"TRUE"))
            result += u"-1";
        else if (values::same(token, u"FALSE"))
            result += u"0";
        else
            result += token;
        at = end;
    }
    return result;
}

QString file::unquoted(QStringView name) {
    if (name.size() > 1 && QStringView(u"[\"`").contains(name.front())) name = name.mid(1, name.size() - 2);
    return name.toString();
}

QString file::target(QStringView statement) {
    static const QRegularExpression form(
        QStringLiteral("^\\s*(?:INSERT\\s+INTO|UPDATE|DELETE\\s+FROM)\\s*(\\[[^\\]]*\\]|\"[^\"]*\"|[\\w$]+)"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    return unquoted(form.match(statement).capturedView(1));
}

QString file::definition(const Column& column) {
    const QString name = Connection::quoted(column.name);
    if (column.autoIncrement) return name + " INTEGER PRIMARY KEY AUTOINCREMENT";
    const QString texts = QStringLiteral(" COLLATE ") + collation;
    const QString filled = column.nullable ? QString() : QStringLiteral(" NOT NULL");
    const auto whole = [&](const char* type, const char* least, const char* most) {
        return name + type + filled + " CHECK(" + name + " BETWEEN " + least + " AND " + most +
               " AND typeof(" + name + ") <> 'real')";
    };
    switch (column.type) {
        case Type::Text:
            if (column.width <= 0) return name + " VARCHAR" + texts + filled;
            return QStringLiteral("%1 VARCHAR(%2)%3%4 CHECK(length(%1) <= %2)")
                .arg(name, QString::number(column.width), texts, filled);
        case Type::Memo:
            return name + " LONGTEXT" + texts + filled;
        case Type::Integer:
            return whole(" SMALLINT", "-32768", "32767");
        case Type::Long:
            return whole(" INT", "-2147483648", "2147483647");
        case Type::Double:
            return name + " DOUBLE" + filled + " CHECK(typeof(" + name + ") IN ('real', 'null'))";
        case Type::Boolean:
            // A Null is stored as False, also when it is written on purpose.
            return name + " BOOLEAN NOT NULL ON CONFLICT REPLACE DEFAULT 0 CHECK(" + name + " IN (0, -1))";
        case Type::Date:
            return name + " DATETIME" + filled + " CHECK(" + name + " IS datetime(" + name + "))";
        default:
            return name + " BLOB" + filled;
    }
}

Column file::declared(const QString& name, QStringView type, bool filled, bool key) {
    static const QRegularExpression form(
        QStringLiteral("^\\s*([A-Za-z ]*?)\\s*(?:\\(\\s*([0-9]+)[^)]*\\))?\\s*$"));
    const auto parts = form.match(type);
    const QString word = parts.captured(1).toUpper();
    Column column{name, Type::Text, parts.captured(2).toInt()};
    const auto is = [&](std::initializer_list<const char*> words) {
        return std::any_of(words.begin(), words.end(),
                           [&](const char* each) { return word == QLatin1String(each); });
    };
    if (is({"LONGTEXT", "MEMO", "CLOB", "NOTE"}))
        column.type = Type::Memo;
    else if (is({"SMALLINT", "SHORT", "TINYINT", "BYTE"}))
        column.type = Type::Integer;
    else if (is({"INT", "INTEGER", "LONG", "BIGINT", "COUNTER"}))
        column.type = Type::Long;
    else if (is({"DOUBLE", "REAL", "FLOAT", "SINGLE", "NUMERIC", "DECIMAL", "CURRENCY"}))
        column.type = Type::Double;
    else if (is({"BOOLEAN", "BIT", "YESNO"}))
        column.type = Type::Boolean;
    else if (is({"DATETIME", "DATE", "TIME", "TIMESTAMP"}))
        column.type = Type::Date;
    else if (is({"BLOB", "BINARY", "LONGBINARY", "IMAGE"}))
        column.type = Type::Binary;
    if (column.type != Type::Text) column.width = 0;
    // The engine numbers the rows by a key of exactly this type.
    column.autoIncrement = word == "COUNTER" || (key && word == "INTEGER");
    column.nullable = !filled && !column.autoIncrement;
    return column;
}

file::TableText::TableText(const QString& statement) {
    int depth = 0;
    qsizetype start = 0;
    for (qsizetype at = 0; at < statement.size();) {
        const qsizetype end = tokenEnd(statement, at);
        const QChar sign = end == at + 1 ? statement[at] : QChar();
        if (sign == '(' && ++depth == 1) {
            before = statement.left(end);
            start = end;
        } else if ((sign == ',' && depth == 1) || (sign == ')' && --depth == 0)) {
            parts.append(statement.mid(start, at - start).trimmed());
            start = end;
            if (depth == 0) {
                after = statement.mid(at);
                return;
            }
        }
        at = end;
    }
    before = statement;
}

int file::TableText::part(QStringView column) const {
    for (int i = 0; i < parts.size(); ++i)
        if (values::same(unquoted(QStringView(parts[i]).left(tokenEnd(parts[i], 0))), column)) return i;
    return -1;
}

QString file::withDefinitions(const QString& createTable) {
    // Name, type, and what else is said of the column; conditions on the whole table begin with a word.
    static const QRegularExpression form(
        QStringLiteral("^(?!(?:PRIMARY|UNIQUE|CHECK|FOREIGN|CONSTRAINT)\\b)"
                       "(\\[[^\\]]+\\]|\"[^\"]+\"|\\w+)\\s+([A-Za-z]+\\s*(?:\\([0-9 ]+\\))?)\\s*(.*)$"),
        QRegularExpression::CaseInsensitiveOption | QRegularExpression::UseUnicodePropertiesOption);
    static const QRegularExpression filled(QStringLiteral("\\bNOT\\s+NULL\\b"),
                                           QRegularExpression::CaseInsensitiveOption);
    TableText table(createTable);
    for (QString& part : table.parts) {
        const auto words = form.match(part);
        QString rest = words.captured(3);
        // A key of this type numbers the rows, and one of our own definitions is complete.
        if (!words.hasMatch() || rest.contains(QLatin1String("CHECK(")) ||
            rest.contains(QLatin1String("COLLATE")) ||
            (values::same(words.captured(2).trimmed(), u"INTEGER") &&
             rest.contains(QLatin1String("KEY"), Qt::CaseInsensitive)))
            continue;
        const Column column =
            declared(unquoted(words.capturedView(1)), words.capturedView(2), rest.contains(filled), false);
        part = (definition(column) + ' ' + rest.remove(filled)).trimmed();
    }
    return table.text();
}
