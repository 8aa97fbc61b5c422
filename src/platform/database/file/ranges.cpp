#include "platform/database/file/ranges.h"

#include <QRegularExpression>

#include "platform/database/file/sql.h"
#include "platform/database/file/text.h"
#include "platform/values/values.h"

using namespace database;

namespace {

/// Shorter starts fit so many rows that reading the whole table is quicker.
constexpr int shortestStart = 3;

bool isName(QStringView token) {
    static const QStringList words = {"NOT", "AND", "OR", "WHERE", "ON", "WHEN", "THEN", "ELSE", "CASE"};
    return (token.front().isLetter() || token.front() == '[' || token.front() == '_') &&
           !words.contains(token, Qt::CaseInsensitive);
}

/// What may follow the pattern of a LIKE: " ESCAPE '~'". The sign stands in the first group.
QRegularExpressionMatch escapeIn(const QString& statement, qsizetype at) {
    static const QRegularExpression form(QStringLiteral("\\s*\\bESCAPE\\s*'([^'])'"),
                                         QRegularExpression::CaseInsensitiveOption);
    return form.match(statement, at, QRegularExpression::NormalMatch,
                      QRegularExpression::AnchorAtOffsetMatchOption);
}

/// Whether the value before it ends here: "LIKE ? || '%'" goes on.
bool endsValue(QStringView rest) {
    rest = rest.trimmed();
    if (rest.isEmpty()) return true;
    return rest.front().isLetter() ? !rest.startsWith(u"ESCAPE", Qt::CaseInsensitive) &&
                                         !rest.startsWith(u"COLLATE", Qt::CaseInsensitive)
                                   : QStringView(u");,").contains(rest.front());
}

/// The plain text that a pattern begins with; empty when no range comes of it.
QString start(const QString& pattern, const QString& wildcard, const QString& escape) {
    QString text;
    for (qsizetype at = 0; at < pattern.size(); ++at) {
        if (escape == pattern[at] && at + 1 < pattern.size())
            ++at;
        else if (pattern[at] == '%' || pattern[at] == '_' || wildcard.startsWith(pattern[at]))
            break;
        if (pattern[at].unicode() >= 0x80) break;  // the index knows the letter case of A to Z alone
        text += pattern[at];
    }
    // Numbers are found by their digits too, but negative ones lie in another order.
    return text.size() < shortestStart || text.startsWith('-') ? QString() : text;
}

/// For the LIKE at the end of the statement so far, whose column is named from a place on.
void addRange(file::Search& search, qsizetype column, const QString& from) {
    QString& text = search.statement;
    const QString name = text.mid(column, text.indexOf(u"LIKE", column, Qt::CaseInsensitive) - column);
    const auto number = search.values.size();
    text.insert(column, '(');
    text +=
        QStringLiteral(" AND %1 COLLATE %2 BETWEEN ?%3 AND ?%4)")
            .arg(name.trimmed(), file::collation, QString::number(number + 1), QString::number(number + 2));
    search.values << from << from + QString::fromUcs4(U"\U0010FFFF");
}

}  // namespace

file::Search file::withRanges(const QString& statement, const Values& values, const QString& wildcard) {
    Search search{{}, values};
    QString& text = search.statement;
    qsizetype column = -1;  // where in the text the name before the current place begins
    bool afterPoint = false, afterLike = false;
    int value = 0;
    for (qsizetype at = 0; at < statement.size();) {
        const qsizetype end = tokenEnd(statement, at);
        const QStringView token = QStringView(statement).mid(at, end - at);
        at = end;
        if (token.front().isSpace()) {
            text += token;
            continue;
        }
        if (token == u"?" && ++value <= values.size()) {
            text += "?" + QString::number(value);
            const auto escape = afterLike ? escapeIn(statement, at) : QRegularExpressionMatch();
            text += escape.capturedView();
            at += escape.capturedLength();
            const QString from = afterLike && column >= 0 && endsValue(QStringView(statement).mid(at))
                                     ? start(values[value - 1].toString(), wildcard, escape.captured(1))
                                     : QString();
            if (!from.isEmpty()) addRange(search, column, from);
            afterLike = false;
            column = -1;
            continue;
        }
        const bool like = values::same(token, u"LIKE");
        if (!like && token != u".") {
            if (!isName(token))
                column = -1;
            else if (!afterPoint)
                column = text.size();
        }
        afterLike = like;
        afterPoint = token == u".";
        text += token;
    }
    return search.values.size() > values.size() ? search : Search{statement, values};
}
