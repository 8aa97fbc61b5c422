#pragma once

#include <QDataStream>

#include "platform/drawing/document.h"

namespace drawing {

inline QDataStream& operator<<(QDataStream& stream, const Look& look) {
    return stream << look.background << look.monochrome << look.rasterScale << look.printed;
}
inline QDataStream& operator>>(QDataStream& stream, Look& look) {
    return stream >> look.background >> look.monochrome >> look.rasterScale >> look.printed;
}
inline QDataStream& operator<<(QDataStream& stream, const Page& page) {
    return stream << page.size << page.perInch << page.pixels << page.origin << page.leftOut << page.beside
                  << page.hasRemarks << page.isOnlyStamped;
}
inline QDataStream& operator>>(QDataStream& stream, Page& page) {
    stream >> page.size >> page.perInch >> page.pixels >> page.origin >> page.leftOut >> page.beside >>
        page.hasRemarks >> page.isOnlyStamped;
    // A file may have names of millions of letters, and windows lay these lines out.
    constexpr qsizetype longest = 500;
    for (QString* line : {&page.leftOut, &page.beside}) line->truncate(longest);
    return stream;
}

}  // namespace drawing

/// What this program and vlmarkreader say to one another: messages of a length (quint32) and as many bytes.
/// Both come from one build, so nothing here has to stay as it is.
namespace drawing::apart {

enum class Request : quint8 {
    Open,  ///< format, file; answered by the number of pages and the first Page
    Page,  ///< number; answered by a Page
    Close,
    Record,  ///< number, part, look, rectangle; answered by whether it could be done, and a QPicture
    Draw     ///< number, part, look, size, file that the picture goes to: four bytes a dot
};

/// How an answer begins. A failure's text follows.
enum class Outcome : quint32 { Done, Failed };

template <typename... Values>
[[nodiscard]] QByteArray written(const Values&... values) {
    QByteArray bytes;
    QDataStream stream(&bytes, QDataStream::WriteOnly);
    (stream << ... << values);
    return bytes;
}

template <typename Value>
[[nodiscard]] Value read(const QByteArray& bytes) {
    Value value{};
    QDataStream stream(bytes);
    stream >> value;
    return value;
}

}  // namespace drawing::apart
