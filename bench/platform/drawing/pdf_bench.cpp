#include <QPainter>
#include <QPdfDocument>
#include <QTemporaryDir>

#include "bench.h"
#include "plans.h"
#include "platform/drawing/formats.h"

namespace {

constexpr QSize screen{1600, 1130};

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
