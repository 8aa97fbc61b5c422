#include "detail/text_chunks.h"

#include <QRegularExpression>

QStringList SplitTextBy5Lines(const QString& text) {
    static const QRegularExpression outerBreaks(QStringLiteral("\\A(\r?\n)+|(\r?\n)+\\z"));
    QStringList chunks;
    qsizetype start = 0;
    int breaks = 0;
    for (qsizetype at = 0; at < text.size(); ++at) {
        if (text[at] == '\n') ++breaks;
        if (breaks < 5 && at + 1 < text.size()) continue;
        chunks.append(text.mid(start, at + 1 - start).remove(outerBreaks));
        start = at + 1;
        breaks = 0;
    }
    return chunks;
}
