#include <QPainter>
#include <QPdfDocument>
#include <QPdfWriter>
#include <QTemporaryDir>

#include "bench.h"
#include "platform/drawing/formats.h"

namespace {

constexpr QSize screen{1600, 1130};

/// A hundred sheets of A1 with some thousand lines and words each.
void writePlans(const QString& file) {
    QPdfWriter writer(file);
    writer.setPageSize(QPageSize(QPageSize::A1));
    writer.setPageOrientation(QPageLayout::Landscape);
    writer.setResolution(300);
    QPainter painter(&writer);
    for (int page = 0; page < 100; ++page) {
        if (page > 0) writer.newPage();
        for (int n = 0; n < 1500; ++n) {
            const int x = n * 761 % 9000, y = n * 457 % 6400;
            painter.drawLine(x, y, x + n % 300, y + n % 170);
            if (n % 10 == 0) painter.drawText(x, y, "Room " + QString::number(n));
        }
    }
}

QImage drawn(const QString& file) {
    const auto document = drawing::formatOf(file, ".PDF")->open(file, {});
    QImage picture(screen, QImage::Format_RGB32);
    picture.fill(Qt::white);
    document->draw(0, {{0, 0}, document->page(0).size}, {}, picture, {});
    return picture;
}

/// On Linux this is slower than ours for drawings of many lines: see src/reader/memory.cpp.
QImage drawnBare(const QString& file) {
    QPdfDocument document;
    document.load(file);
    QImage picture(screen, QImage::Format_RGB32);
    picture.fill(Qt::white);
    QPainter(&picture).drawImage(0, 0, document.render(0, screen));
    return picture;
}

}  // namespace

BENCH("First picture of a PDF document of 100 plans", 1.2) {
    const QTemporaryDir folder;
    const QString file = folder.filePath("plans.pdf");
    writePlans(file);
    // People look at one document after the other.
    (void)drawn(file);
    return bench::ratio([&] { (void)drawn(file); }, [&] { (void)drawnBare(file); }, 15);
}
