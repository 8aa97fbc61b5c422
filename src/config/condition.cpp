#include "config/condition.h"

#include <QLocale>
#include <QRegularExpression>
#include <functional>

#include "config/doc_value.h"
#include "platform/database/connection.h"

namespace {

Condition joined(const Condition& one, const char* word, const Condition& other) {
    if (one.isEmpty()) return other;
    if (other.isEmpty()) return one;
    return {'(' + one.text + ") " + word + " (" + other.text + ')', one.values + other.values,
            one.columns + other.columns};
}

Condition about(const QString& column, const QString& test, const database::Values& values) {
    return {database::Connection::quoted(column) + test, values, {column}};
}

/// The text as a part of a pattern in which it stands for itself, whatever the kind of database: each has
/// signs of its own that stand for others.
QString plain(const QString& text) {
    static const QString special = QStringLiteral("%_*?[\\~");
    QString escaped;
    for (const QChar sign : text) {
        if (special.contains(sign)) escaped += '~';
        escaped += sign;
    }
    return escaped;
}

/// The same for what a person looks for. Word processors print other quotes and dashes than keyboards have.
/// Not behind a digit: 2" isn't 20.
QString asPrinted(const QString& text) {
    static const QRegularExpression quotes(QStringLiteral("(?<![0-9])['\"\u2018-\u201E]")),
        dashes(QStringLiteral("(?<= )-(?= )|[\u2012-\u2015\u2212]"));
    return plain(withoutHidden(text)).replace(quotes, "_").replace(dashes, "_");
}

Condition like(const QString& column, const QString& pattern) {
    return about(column, pattern.contains('~') ? " LIKE ? ESCAPE '~'" : " LIKE ?", {pattern});
}

/// The text as it may stand in a register: in capitals or small letters where these are others, as STRASSE
/// for "Straße" and in Turkish KİRİŞ for "kiriş", and with the quotes, or marks of inches, that word
/// processors and web pages print.
QStringList spellings(const QString& text) {
    static const QRegularExpression single("(?<=[0-9])['\u2018\u2019]"),
        twofold("(?<=[0-9])[\"\u201C\u201D]");
    const QLocale own = QLocale::system();
    QStringList all;
    for (const QString& one : {text, own.toUpper(text), own.toLower(text)})
        for (const QString marks : {"'\"", "\u2019\u201D", "\u2018\u201C", "\u2032\u2033", "\u203A\u00BB"}) {
            const QString written = QString(one).replace(single, marks[0]).replace(twofold, marks[1]);
            if (!all.contains(written, Qt::CaseInsensitive)) all.append(written);
        }
    return all;
}

Condition likeTyped(const QString& column, const QString& text,
                    const std::function<QString(const QString&)>& pattern) {
    QList<Condition> each;
    for (const QString& one : spellings(text)) each.append(like(column, pattern(one)));
    return anyOf(each);
}

/// Halves are joined, since databases refuse brackets that nest deeply.
template <typename Join>
Condition joinedAll(const QList<Condition>& conditions, Join join) {
    if (conditions.size() <= 1) return conditions.value(0);
    const qsizetype half = conditions.size() / 2;
    return join(joinedAll(conditions.first(half), join), joinedAll(conditions.sliced(half), join));
}

/// A database file compares such a text without regard to letter case only by LIKE.
bool hasOtherLetters(const QVariant& value) {
    const QString text = value.typeId() == QMetaType::QString ? value.toString() : QString();
    return std::any_of(text.begin(), text.end(),
                       [](QChar sign) { return sign.unicode() >= 0x80 && sign.isLetter(); });
}

}  // namespace

Condition operator&&(const Condition& one, const Condition& other) {
    return joined(one, "AND", other);
}

Condition operator||(const Condition& one, const Condition& other) {
    return one.isEmpty() || other.isEmpty() ? Condition() : joined(one, "OR", other);
}

Condition anyOf(const QList<Condition>& conditions) {
    return joinedAll(conditions, [](const Condition& one, const Condition& other) { return one || other; });
}

Condition allOf(const QList<Condition>& conditions) {
    return joinedAll(conditions, [](const Condition& one, const Condition& other) { return one && other; });
}

Condition columnIs(const QString& column, const QVariant& value) {
    if (hasOtherLetters(value)) return like(column, plain(value.toString()));
    return about(column, " = ?", {value});
}

Condition columnIsPadded(const QString& column, const QString& text) {
    // Only the text with some blanks sorts between these two, and a range can use the column's index.
    const QString bare = text.trimmed();
    return about(column, " BETWEEN ? AND ?", {bare, QString(bare + QString(32, ' '))});
}

Condition columnHolds(const QString& column, bool yes) {
    return about(column, yes ? " <> 0" : " = 0", {});
}

Condition columnIsOneOf(const QString& column, const QStringList& values) {
    return about(column, " IN (" + QStringList(values.size(), "?").join(',') + ')',
                 database::Values(values.begin(), values.end()));
}

Condition columnIsNoneOf(const QString& column, const QStringList& values) {
    if (values.isEmpty()) return {};
    const Condition any = columnIsOneOf(column, values);
    return {"NOT (" + any.text + ") OR " + database::Connection::quoted(column) + " IS NULL", any.values,
            any.columns};
}

Condition columnBeginsWith(const QString& column, const QString& text) {
    return like(column, plain(text) + '%');
}

Condition columnContains(const QString& column, const QString& text) {
    return likeTyped(column, text, [](const QString& one) { return '%' + asPrinted(one) + '%'; });
}

Condition columnFits(const QString& column, const QString& pattern) {
    return likeTyped(column, pattern, [](const QString& one) {
        QStringList pieces = QString(one).replace('*', '%').split('%');
        for (QString& piece : pieces) piece = asPrinted(piece);
        return pieces.join('%');
    });
}

Condition columnWithin(const QString& column, const QDate& first, const QDate& last) {
    const QString name = database::Connection::quoted(column);
    return {
        name + " >= ? AND " + name + " < ?", {first.startOfDay(), last.addDays(1).startOfDay()}, {column}};
}
