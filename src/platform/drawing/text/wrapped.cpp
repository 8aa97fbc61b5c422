#include "platform/drawing/text/wrapped.h"

namespace {

constexpr int tabStops = 8;

QString spaced(QStringView line) {
    QString result;
    result.reserve(line.size());
    for (const QChar letter : line)
        if (letter == '\t')
            result.append(QString(tabStops - result.size() % tabStops, ' '));
        else if (letter.category() != QChar::Other_Control)
            result.append(letter);
    return result;
}

/// How much of a text that is too long stays in its line.
qsizetype fitting(QStringView text, int columns) {
    const qsizetype blank = text.left(columns + 1).lastIndexOf(' ');
    if (blank > columns / 2) return blank;
    return text[columns].isLowSurrogate() ? columns - 1 : columns;
}

}  // namespace

QStringList drawing::wrapped(const QString& text, int columns) {
    QStringList lines;
    for (qsizetype at = 0; at < text.size();) {
        qsizetype end = at;
        while (end < text.size() && text[end] != '\n' && text[end] != '\r') ++end;
        const QString line = spaced(QStringView(text).mid(at, end - at));
        QStringView rest = line;
        while (rest.size() > columns) {
            const qsizetype kept = fitting(rest, columns);
            lines.append(rest.left(kept).toString());
            rest = rest.mid(kept);
            if (rest.startsWith(' ')) rest = rest.mid(1);
        }
        lines.append(rest.toString());
        at = end + (QStringView(text).mid(end).startsWith(QLatin1String("\r\n")) ? 2 : 1);
    }
    return lines;
}
