#include "foundation/text.h"

#include "platform/ask/ask.h"
#include "platform/values/failure.h"

QString withLatinTwins(const QString& text) {
    static const QString others = QStringLiteral("АВЕКМНОРСТУХЅІЈаеосрхуѕіјΑΒΕΖΗΙΚΜΝΟΡΤΥΧο"),
                         twins = QStringLiteral("ABEKMHOPCTYXSIJaeocpxysijABEZHIKMNOPTYXo");
    QString latin = text.normalized(QString::NormalizationForm_KC);
    for (QChar& letter : latin)
        if (const qsizetype at = letter.unicode() < 0x370 ? -1 : others.indexOf(letter); at >= 0)
            letter = twins[at];
    return latin;
}

QString ReplaceNoCase(QString text, const QString& find, const QString& replacement) {
    return find.isEmpty() ? text : text.replace(find, replacement, Qt::CaseInsensitive);
}

QString fnSanitiseText(const QString& text, bool dashes, bool noLineBreaks) {
    const QChar instead = dashes ? '-' : ' ';
    QString result;
    QChar last;  // what the character before became; null when it was dropped
    for (const QChar character : text) {
        QChar piece = character;
        if (character == ' ' && last == ' ')
            piece = QChar();
        else if (QStringView(u"\r',:").contains(character))
            piece = instead;
        else if (dashes && (character == '/' || character == '\\'))
            piece = '-';
        else if (noLineBreaks && character == '\n')
            piece = ' ';
        if (!piece.isNull()) result += piece;
        last = piece;
    }
    return result;
}

QString WrapText(const QString& text, int width) {
    const QString clean = fnSanitiseText(text.trimmed(), false, false);
    QStringList lines;
    for (qsizetype at = 0; at < clean.size();) {
        qsizetype end = qMin(at + width, clean.size());
        if (end < clean.size() && clean[end] != ' ')
            if (const qsizetype blank = clean.lastIndexOf(' ', end - 1); blank > at) end = blank + 1;
        lines += clean.mid(at, end - at).trimmed();
        for (at = end; at < clean.size() && clean[at] == ' ';) ++at;
    }
    return lines.join("\r\n");
}

TitleLines SplitTitleLines(const QString& title) {
    constexpr qsizetype width = 40;
    QString rest = title.trimmed().leftJustified(3 * width);
    const auto next = [&rest] {
        qsizetype end = rest.left(width).lastIndexOf(' ') + 1;
        if (end == 0) end = width;  // one long word
        const QString line = rest.left(end);
        rest.remove(0, end);
        return line.trimmed();
    };
    TitleLines lines{next(), next(), rest.left(width).trimmed()};
    if (lines.line2.isEmpty() && lines.line3.isEmpty()) std::swap(lines.line1, lines.line2);
    return lines;
}

QString fnStripSuffix(const QString& text, const QString& suffix, bool keepSeparator) {
    QString result = text.chopped(qMin(suffix.size(), text.size()));
    if (!keepSeparator && !result.isEmpty() && QStringView(u"-/_\\.,+").contains(result.back()))
        result.chop(1);
    return result;
}

QStringList SplitDelimited(const QString& text, QChar delimiter) {
    QStringList pieces = text.split(delimiter, Qt::KeepEmptyParts, Qt::CaseInsensitive);
    if (pieces.size() > 1 && pieces.last().isEmpty()) pieces.removeLast();
    return pieces;
}

QStringList SplitByChar(const QString& text, QChar delimiter) {
    return text.isEmpty() ? QStringList() : SplitDelimited(text, delimiter);
}

QStringList firstOf(QStringList lines, qsizetype most) {
    const qsizetype more = lines.size() - most;
    return more > 0 ? lines.first(most) << QString("and %1 more").arg(more) : lines;
}

void AddToDelimitedList(QString& list, const QString& value, QChar delimiter, int maximum) {
    if (value.isEmpty() || SplitDelimited(list, delimiter).contains(value, Qt::CaseInsensitive)) return;
    if (maximum != 0 && list.size() + value.size() >= maximum) {
        ask::message("Addition will make entry too long", ask::Icon::Exclamation);
        return;
    }
    if (!list.isEmpty()) list += delimiter;
    list += value;
}

bool KeyFilterDelimiters(QChar key) {
    return QStringView(u",\t\n\r").contains(key);
}

bool KeyFilterDelimitersQuotes(QChar key) {
    return KeyFilterDelimiters(key) || QStringView(u"\"';").contains(key);
}

bool LimitKeyLength(QChar key, const QString& text, int maximum) {
    return text.size() >= maximum && key != '\b';
}
