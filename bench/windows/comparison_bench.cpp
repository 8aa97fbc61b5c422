#include <QEventLoop>
#include <QPainter>
#include <QTemporaryDir>
#include <random>
#include <stdexcept>

#include "bench.h"
#include "platform/files/files.h"
#include "platform/windows/drawing_view.h"

namespace {

/// A scanned A1 sheet of 300 dots an inch. A later revision has more lines.
void writeScan(const QString& file, int lines) {
    QImage sheet(9933, 7016, QImage::Format_Mono);
    sheet.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
    sheet.fill(0);
    QPainter painter(&sheet);
    painter.setPen(QPen(Qt::black, 3));
    std::mt19937 chance(1);
    for (int n = 0; n < lines; ++n) {
        const QPoint from(int(chance() % 9900), int(chance() % 7000));
        painter.drawLine(from, from + QPoint(n % 2 ? int(chance() % 900) : 0, n % 2 ? 0 : 600));
    }
    painter.end();
    if (!sheet.save(file)) throw std::runtime_error("the scan can't be written");
}

/// Returns when the files have their pictures, or their comparison has its own.
void show(DrawingView& view, const QStringList& scans, bool compared) {
    view.CloseFile();
    QStringList awaited = compared ? QStringList{DrawingView::comparison} : scans;
    QEventLoop loop;
    QObject::connect(&view, &DrawingView::LoadFinished, &loop,
                     [&](const QString& path, const QString& failure) {
                         if (!failure.isEmpty()) throw std::runtime_error(failure.toStdString());
                         awaited.removeAll(path);
                         if (awaited.isEmpty()) loop.quit();
                     });
    for (const QString& scan : scans) view.OpenFile({.path = scan, .extension = ".png"});
    if (compared) view.Compare();
    loop.exec();
    view.repaint();
}

}  // namespace

BENCH("Comparing two scanned A1 plans, against showing both", 1.5) {
    const QTemporaryDir folder;
    writeScan(folder.filePath("a.png"), 5000);
    writeScan(folder.filePath("b.png"), 5100);
    const QStringList scans{files::system(folder.filePath("a.png")), files::system(folder.filePath("b.png"))};
    DrawingView view("VmView");
    view.resize(1600, 1000);
    view.show();
    return bench::ratio([&] { show(view, scans, true); }, [&] { show(view, scans, false); });
}
