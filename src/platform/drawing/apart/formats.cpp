#include "platform/drawing/apart/formats.h"

#include "platform/drawing/apart/apart.h"

namespace {

/// An archive that keeps a drawing as it is begins like one, too. It would be shown as the last one in it.
bool hasMark(QByteArrayView start, QByteArrayView mark) {
    return start.contains(mark) && !start.startsWith("PK\3\4");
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
