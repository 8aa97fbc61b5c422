#include "platform/drawing/formats.h"

#include <QFile>

#include "platform/drawing/apart/formats.h"
#include "platform/drawing/dxf/dxf.h"
#include "platform/drawing/raster/picture_document.h"
#include "platform/drawing/raster/tiff_document.h"
#include "platform/drawing/text/text_document.h"
#include "platform/files/ordinary.h"

namespace {

QList<drawing::Format>& known() {
    static QList<drawing::Format> all = {
        drawing::pdfFormat(),  drawing::svgFormat(),  drawing::dxfFormat(), drawing::tiffFormat(),
        drawing::pngFormat(),  drawing::jpegFormat(), drawing::bmpFormat(), drawing::gifFormat(),
        drawing::mailFormat(), drawing::textFormat(),
    };
    return all;
}

}  // namespace

const QList<drawing::Format>& drawing::formats() {
    return known();
}

void drawing::addFormat(const Format& format) {
    known().prepend(format);
}

const drawing::Format* drawing::formatOf(const QString& file, const QString& extension) {
    constexpr int enough = 1024;
    const QByteArray start = ordinary::beginning(file, enough);
    const auto find = [](const auto& fits) -> const Format* {
        for (const Format& format : formats())
            if (fits(format)) return &format;
        return nullptr;
    };
    const Format* const named =
        find([&](const Format& one) { return one.extensions.contains(extension, Qt::CaseInsensitive); });
    // Some programs write lines of their own in front of a PDF document, and a sender could put another
    // picture there: everybody else sees what the file's name tells.
    const qsizetype pdf = start.indexOf("%PDF-");
    if (named && !named->vague && pdf > 0 && named->fits(start.sliced(pdf))) return named;
    if (const Format* format = find([&](const Format& one) { return !one.vague && one.fits(start); }))
        return format;
    if (named) return named;
    return find([&](const Format& one) { return one.fits(start); });
}
