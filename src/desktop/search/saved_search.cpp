#include "desktop/search/saved_search.h"

#include <algorithm>
#include <optional>

#include "foundation/db_access.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/database/connection.h"
#include "platform/values/day_begin.h"
#include "platform/values/values.h"

namespace {

using database::Column, database::Type;

struct Token {
    enum Kind { End, Word, Name, Text, Number, Date, Sign };
    Kind kind = End;
    QString text;
};

[[noreturn]] void refuse(const QString& what) {
    throw Failure("A saved search can only compare fields of the register with values.\r\nNot understood: " +
                  what);
}

/// Cuts a statement into its tokens. What is written in quotes is a text, whatever it says.
QList<Token> tokensOf(const QString& statement) {
    QList<Token> tokens;
    qsizetype at = 0;
    const auto quoted = [&](QChar end) {
        const qsizetype begin = at++;
        QString text;
        for (; at < statement.size(); ++at) {
            if (statement[at] != end) {
                text += statement[at];
                continue;
            }
            if (statement.mid(at + 1, 1) != end || end == '#' || end == ']') {
                ++at;
                return text;
            }
            text += statement[at++];  // doubled: the sign itself
        }
        refuse(statement.mid(begin));
    };
    const auto run = [&](auto belongs) {
        const qsizetype begin = at;
        while (at < statement.size() && belongs(statement[at])) ++at;
        return statement.mid(begin, at - begin);
    };
    while (at < statement.size()) {
        const QChar sign = statement[at];
        const bool negative = sign == '-' && at + 1 < statement.size() && statement[at + 1].isDigit();
        if (sign.isSpace())
            ++at;
        else if (sign == '\'' || sign == '"')
            tokens.append({Token::Text, quoted(sign)});
        else if (sign == '[')
            tokens.append({Token::Name, quoted(']')});
        else if (sign == '#')
            tokens.append({Token::Date, quoted('#')});
        else if (sign.isLetter())
            tokens.append({Token::Word, run([](QChar one) { return one.isLetterOrNumber() || one == '_'; })});
        else if (sign.isDigit() || negative) {
            ++at;
            tokens.append({Token::Number, sign + run([](QChar one) { return one.isDigit() || one == '.'; })});
        } else if (sign == '<' || sign == '>')
            tokens.append(
                {Token::Sign, run([](QChar one) { return one == '<' || one == '>' || one == '='; })});
        else {
            tokens.append({Token::Sign, sign});
            ++at;
        }
    }
    tokens.append({Token::End, "the end"});
    return tokens;
}

/// A date as the data set writes it, or year first.
QDateTime dateOf(const QString& text) {
    const QString date = text.trimmed().section(' ', 0, 0), time = text.trimmed().section(' ', 1).trimmed();
    QString format = glb_strDateFormat.toLower();
    format.replace("dd", "d").replace("mm", "m").replace('m', 'M');
    QDate day = QDate::fromString(date, format);
    if (!day.isValid()) day = QDate::fromString(date, "yyyy-MM-dd");
    if (!day.isValid()) refuse("the date " + text);
    if (time.isEmpty()) return day.startOfDay();
    const QTime moment = QTime::fromString(time, time.count(':') > 1 ? "H:m:s" : "H:m");
    if (!moment.isValid()) refuse("the date " + text);
    return values::at(day, moment);
}

double numberOf(const QString& text) {
    bool isNumber = false;
    const double number = text.trimmed().toDouble(&isNumber);
    if (!isNumber) refuse("the number " + text);
    return number;
}

/// Reads a statement from its first token to its last, one method for each thing that it can say.
class Reader {
public:
    Reader(const QString& statement, const QList<Column>& columns)
        : m_tokens(tokensOf(statement)), m_columns(columns) {}

    SavedQuestion question() {
        SavedQuestion asked;
        if (takes("WHERE")) asked.wanted = anyOf();
        if (takes("ORDER")) {
            expect("BY");
            asked.order = order();
            while (takes(",")) asked.order += ',' + order();
        }
        (void)takes(";");
        if (next().kind != Token::End) refuse(next().text);
        return asked;
    }

private:
    [[nodiscard]] const Token& next() const { return m_tokens[m_at]; }
    /// Goes on if the next token is this word or sign.
    bool takes(const char* word) {
        const bool same = (next().kind == Token::Word || next().kind == Token::Sign) &&
                          values::same(next().text, QString::fromLatin1(word));
        if (same) ++m_at;
        return same;
    }
    void expect(const char* word) {
        if (!takes(word)) refuse(next().text);
    }

    Condition anyOf() {
        QList<Condition> each{allOf()};
        while (takes("OR")) each.append(allOf());
        return ::anyOf(each);
    }
    Condition allOf() {
        QList<Condition> each{single()};
        while (takes("AND")) each.append(single());
        return ::allOf(each);
    }
    Condition single() {
        constexpr int deepest = 100;  // nobody writes so many brackets, and each takes room on the stack
        if (++m_depth > deepest) refuse("so many brackets");
        Condition wanted;
        if (takes("NOT")) {
            wanted = opposite(single());
        } else if (const auto bracketed = columnInBrackets()) {
            wanted = comparison(*bracketed);
        } else if (takes("(")) {
            wanted = anyOf();
            expect(")");
        } else {
            wanted = comparison(column());
        }
        --m_depth;
        return wanted;
    }
    /// Programs that write statements like to put brackets around a column alone: (NEWMAIN.PROJECT) = 'Quay'.
    std::optional<Column> columnInBrackets() {
        const qsizetype before = m_at;
        if (takes("(")) {
            const auto found = columnHere();
            if (found && takes(")")) return found;
        }
        m_at = before;
        return std::nullopt;
    }
    static Condition opposite(const Condition& one) {
        return {"NOT (" + one.text + ')', one.values, one.columns};
    }

    /// A column, if one is named here. Its table can stand before it.
    std::optional<Column> columnHere() {
        const auto isName = [this] { return next().kind == Token::Word || next().kind == Token::Name; };
        if (!isName()) return std::nullopt;
        if (values::same(next().text, u"NEWMAIN") && m_tokens[m_at + 1].text == ".") m_at += 2;
        const auto found = std::find_if(m_columns.begin(), m_columns.end(), [&](const Column& one) {
            return isName() && values::same(one.name, next().text);
        });
        if (found == m_columns.end()) return std::nullopt;
        ++m_at;
        return *found;
    }
    Column column() {
        const auto found = columnHere();
        if (!found) refuse(next().text);
        return *found;
    }

    Condition comparison(const Column& column) {
        if (takes("IS")) {
            const bool filled = takes("NOT");
            expect("NULL");
            return about(column, filled ? " IS NOT NULL" : " IS NULL");
        }
        if (takes("NOT")) return opposite(choice(column));
        for (const char* sign : {"=", "<>", "<=", ">=", "<", ">"})
            if (takes(sign)) return compared(column, sign);
        return choice(column);
    }
    Condition compared(const Column& column, const QString& sign) {
        if (const auto other = columnHere())
            return {quoted(column) + ' ' + sign + ' ' + quoted(*other), {}, {column.name, other->name}};
        return compared(column, sign, value(column));
    }
    /// What can follow NOT as well.
    Condition choice(const Column& column) {
        if (takes("LIKE")) {
            if (next().kind != Token::Text) refuse(next().text);
            return about(column, " LIKE ?", {m_tokens[m_at++].text});
        }
        if (takes("BETWEEN")) {
            const QVariant first = value(column);
            expect("AND");
            return compared(column, ">=", first) && compared(column, "<=", value(column));
        }
        expect("IN");
        expect("(");
        QList<Condition> each{compared(column, "=", value(column))};
        while (takes(",")) each.append(compared(column, "=", value(column)));
        expect(")");
        return ::anyOf(each);
    }

    /// A day without a time means all of it, and what is not 0 is true.
    static Condition compared(const Column& column, const QString& sign, const QVariant& value) {
        if (column.type == Type::Boolean) {
            if (sign != "=" && sign != "<>") refuse(sign);
            return about(column, value.toBool() == (sign == "=") ? " <> 0" : " = 0");
        }
        const QDateTime moment = value.toDateTime();
        if (column.type != Type::Date || values::writtenTime(moment) != QTime(0, 0))
            return sign == "=" ? columnIs(column.name, value) : about(column, ' ' + sign + " ?", {value});
        const QDate day = moment.date();
        if (sign == "=") return columnWithin(column.name, day, day);
        if (sign == "<>") return opposite(columnWithin(column.name, day, day));
        const bool afterIt = sign == ">" || sign == "<=";
        return about(column, sign.startsWith('<') ? " < ?" : " >= ?",
                     {(afterIt ? day.addDays(1) : day).startOfDay()});
    }

    /// The value that stands here, as the column holds it.
    QVariant value(const Column& column) {
        const Token token = next();
        const bool truth = token.kind == Token::Word && column.type == Type::Boolean;
        if (!truth && token.kind != Token::Text && token.kind != Token::Number && token.kind != Token::Date)
            refuse(token.text);
        ++m_at;
        switch (column.type) {
            case Type::Date:
                return dateOf(token.text);
            case Type::Boolean:
                return values::boolean(token.text);
            case Type::Integer:
            case Type::Long:
            case Type::Double:
                return numberOf(token.text);
            default:
                return token.text;
        }
    }

    /// One column of an order.
    QString order() {
        const QString by = quoted(column());
        if (takes("DESC")) return by + " DESC";
        (void)takes("ASC");
        return by;
    }

    static QString quoted(const Column& column) { return database::Connection::quoted(column.name); }
    static Condition about(const Column& column, const QString& test, const database::Values& values = {}) {
        return {quoted(column) + test, values, {column.name}};
    }

    QList<Token> m_tokens;
    const QList<Column>& m_columns;
    qsizetype m_at = 0;
    int m_depth = 0;
};

}  // namespace

QList<SavedSearch> savedSearches() {
    QList<SavedSearch> searches;
    const BorrowedTable table("SAVEDSEARCHES", "CRVDB");
    auto row = table->read(
        "SELECT [SAVENAME],[SQLSTRING] FROM " + table.quoted() + " WHERE [USERNAME] = ? ORDER BY [SAVENAME]",
        {glb_strUserName.trimmed()});
    while (row.next()) searches.append({row.text(0).trimmed(), row.text(1).trimmed()});
    return searches;
}

SavedQuestion readSavedSearch(const QString& statement, const QList<Column>& columns) {
    return Reader(statement, columns).question();
}
