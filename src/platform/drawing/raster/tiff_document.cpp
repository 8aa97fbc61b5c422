#include "platform/drawing/raster/tiff_document.h"

#include <QHash>
#include <QScopeGuard>

#include "platform/drawing/raster/raster_document.h"
#include "platform/drawing/raster/tiff_rows.h"
#include "platform/drawing/shared_file.h"
#include "platform/values/failure.h"

using namespace drawing;

namespace {

class TiffDocument : public RasterDocument {
public:
    TiffDocument(const QString& file, const Stop& stop) : m_file(file) {
        QFile content(file);
        openShared(content);
        m_pages = tiffPages(content, stop);
        if (m_pages.isEmpty()) throw Failure("The file is damaged: it has no pages.");
    }

    [[nodiscard]] int pages() const override { return int(m_pages.size()); }

protected:
    Sheet sheet(int number) override {
        const auto known = m_sheets.constFind(number);
        if (known != m_sheets.cend()) return *known;
        TiffRows& page = rows(number);
        page.letGo();
        const double bytes = page.format() == QImage::Format_Mono         ? 0.125
                             : page.format() == QImage::Format_Grayscale8 ? 1
                                                                          : 4;
        return *m_sheets.insert(
            number, {page.size(), page.orientation(), page.perInch(), bytes, false, page.cutOff()});
    }

    QImage read(int number, const QRect& part, int smaller, const Stop& stop) override {
        TiffRows& page = rows(number);
        const auto letGo = qScopeGuard([&] { page.letGo(); });
        int found = 0;
        const auto strip = [&](const QRect& lines) {
            QImage pixels(lines.size(), page.format());
            if (pixels.isNull()) throw std::bad_alloc();
            found += page.read(lines, pixels, stop);
            return pixels;
        };
        const QImage result = smaller == 1 ? strip(part) : inStrips(part, smaller, strip, stop);
        if (page.damaged()) noteDamage(number);
        if (found == 0 && !stop.asked()) throw Failure("The picture is damaged: nothing of it can be read.");
        return result;
    }

private:
    TiffRows& rows(int number) {
        if (!m_rows || m_open != number) {
            m_rows.reset();
            m_rows = std::make_unique<TiffRows>(m_file, m_pages.at(number));
            m_open = number;
        }
        return *m_rows;
    }

    QString m_file;
    QList<quint64> m_pages;
    QHash<int, Sheet> m_sheets;
    int m_open = -1;
    std::unique_ptr<TiffRows> m_rows;
};

}  // namespace

Format drawing::tiffFormat() {
    const auto fits = [](QByteArrayView start) {
        for (const char* mark : {"II*\0", "MM\0*", "II+\0", "MM\0+"})
            if (start.startsWith(QByteArrayView(mark, 4))) return true;
        return false;
    };
    const auto open = [](const QString& file, const Stop& stop) -> std::unique_ptr<Document> {
        return std::make_unique<TiffDocument>(file, stop);
    };
    return {QStringLiteral("TIFF picture"), {".TIF", ".TIFF"}, fits, open};
}
