#include "platform/drawing/apart/formats.h"

#include "platform/drawing/apart/apart.h"

namespace {

/// Archives, DWG drawings and the files of office programs may hold another drawing, which isn't what they
/// show.
bool hasMark(QByteArrayView start, QByteArrayView mark) {
    for (const char* other : {"PK\3\4", "AC10", "\xD0\xCF\x11\xE0"})
        if (start.startsWith(other)) return false;
    return start.contains(mark);
}

}  // namespace

drawing::Format drawing::pdfFormat() {
    return {"PDF document",
            {".PDF"},
            // Some programs write lines of their own in front.
            [](QByteArrayView start) { return hasMark(start, "%PDF-"); },
            [](const QString& file, const Stop& stop) { return openApart("PDF", file, stop); }};
}

drawing::Format drawing::svgFormat() {
    return {"SVG drawing",
            {".SVG"},
            [](QByteArrayView start) { return hasMark(start, "<svg"); },
            [](const QString& file, const Stop& stop) { return openApart("SVG", file, stop); }};
}
