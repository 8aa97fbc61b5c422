#include "platform/drawing/text/wrapped.h"

#include <algorithm>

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

/// Chinese, Japanese and Korean letters take the place of two others. So do those of two codes.
int columnsOf(QChar letter) {
    constexpr std::pair<char16_t, char16_t> wide[] = {{0x1100, 0x115F}, {0x2E80, 0xA4CF}, {0xAC00, 0xD7A3},
                                                      {0xF900, 0xFAFF}, {0xFE30, 0xFE6F}, {0xFF01, 0xFF60},
                                                      {0xFFE0, 0xFFE6}};
    const auto holds = [&](const auto& range) {
        return letter.unicode() >= range.first && letter.unicode() <= range.second;
    };
    return std::ranges::any_of(wide, holds) ? 2 : 1;
}

/// How many letters have room in a line.
qsizetype room(QStringView text, int columns) {
    qsizetype letters = 0;
    while (letters < text.size() && (columns -= columnsOf(text[letters])) >= 0) ++letters;
    return letters;
}

/// How much of a text that is too long stays in its line.
qsizetype fitting(QStringView text, qsizetype most) {
    const qsizetype blank = text.left(most + 1).lastIndexOf(' ');
    if (blank > most / 2) return blank;
    return text[most].isLowSurrogate() ? most - 1 : most;
}

}  // namespace

QStringList drawing::wrapped(const QString& text, int columns) {
    QStringList lines;
    for (qsizetype at = 0; at < text.size();) {
        qsizetype end = at;
        while (end < text.size() && text[end] != '\n' && text[end] != '\r') ++end;
        const QString line = spaced(QStringView(text).mid(at, end - at));
        QStringView rest = line;
        for (qsizetype most = 0; (most = room(rest, columns)) < rest.size();) {
            const qsizetype kept = fitting(rest, most);
            lines.append(rest.left(kept).toString());
            rest = rest.mid(kept);
            if (rest.startsWith(' ')) rest = rest.mid(1);
        }
        lines.append(rest.toString());
        at = end + (QStringView(text).mid(end).startsWith(QLatin1String("\r\n")) ? 2 : 1);
    }
    return lines;
}
