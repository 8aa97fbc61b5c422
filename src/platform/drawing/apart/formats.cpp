#include "platform/drawing/apart/formats.h"

#include "platform/drawing/apart/apart.h"

namespace {

/// Archives, mails and other drawings may hold one as well, which isn't what other programs show of them.
bool begins(QByteArrayView start, QByteArrayView mark) {
    constexpr QByteArrayView utf8 = "\xEF\xBB\xBF";
    if (start.startsWith(utf8)) start = start.sliced(utf8.size());
    return start.trimmed().startsWith(mark);
}

}  // namespace

drawing::Format drawing::pdfFormat() {
    return {"PDF document",
            {".PDF"},
            [](QByteArrayView start) { return begins(start, "%PDF-"); },
            [](const QString& file, const Stop& stop) { return openApart("PDF", file, stop); }};
}

drawing::Format drawing::svgFormat() {
    return {"SVG drawing",
            {".SVG"},
            [](QByteArrayView start) { return begins(start, "<") && start.contains("<svg"); },
            [](const QString& file, const Stop& stop) { return openApart("SVG", file, stop); }};
}
