#include "platform/drawing/apart/formats.h"

#include "platform/drawing/apart/apart.h"

drawing::Format drawing::pdfFormat() {
    return {"PDF document",
            {".PDF"},
            // Some programs write lines of their own in front.
            [](QByteArrayView start) { return start.contains("%PDF-"); },
            [](const QString& file, const Stop& stop) { return openApart("PDF", file, stop); }};
}

drawing::Format drawing::svgFormat() {
    return {"SVG drawing",
            {".SVG"},
            [](QByteArrayView start) { return start.contains("<svg"); },
            [](const QString& file, const Stop& stop) { return openApart("SVG", file, stop); }};
}
