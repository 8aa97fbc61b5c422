#include <QCoreApplication>
#include <QEventLoop>
#include <QMouseEvent>
#include <QPainter>
#include <QTemporaryDir>
#include <random>
#include <stdexcept>

#include "bench.h"
#include "plans.h"
#include "platform/drawing/formats.h"
#include "platform/files/files.h"
#include "platform/windows/drawing/canvas.h"
#include "platform/windows/drawing_view.h"

namespace {

constexpr QSize windowSize(1600, 1000);

/// A scanned A1 sheet of 300 dots an inch.
const QString& scan() {
    static const QTemporaryDir folder;
    static const QString name = [] {
        QImage sheet(9933, 7016, QImage::Format_Mono);
        sheet.setColorTable({qRgb(255, 255, 255), qRgb(0, 0, 0)});
        sheet.fill(0);
        QPainter painter(&sheet);
        painter.setPen(QPen(Qt::black, 3));
        std::mt19937 chance(1);
        for (int n = 0; n < 5000; ++n) {
            const QPoint from(int(chance() % 9900), int(chance() % 7000));
            painter.drawLine(from, from + QPoint(n % 2 ? int(chance() % 900) : 0, n % 2 ? 0 : 600));
        }
        painter.end();
        if (!sheet.save(folder.filePath("plan.png"))) throw std::runtime_error("the plan can't be written");
        return folder.filePath("plan.png");
    }();
    return name;
}

const QString& plans() {
    static const QTemporaryDir folder;
    static const QString name = [] {
        const QString file = folder.filePath("plans.pdf");
        writePlans(file);
        return file;
    }();
    return name;
}

struct Viewer {
    Viewer() {
        view.resize(windowSize);
        view.show();
    }
    /// Returns when the first picture of the file is on the screen.
    void show(const QString& file) {
        QEventLoop loop;
        QObject::connect(&view, &DrawingView::LoadFinished, &loop,
                         [&loop](const QString&, const QString& failure) {
                             if (!failure.isEmpty()) throw std::runtime_error(failure.toStdString());
                             loop.quit();
                         });
        view.ShowFile({.path = files::system(file), .extension = file.mid(file.lastIndexOf('.'))});
        loop.exec();
        view.repaint();
    }
    DrawingView view{"VmView"};
};

/// The same picture by the reader alone.
void drawAlone(const QString& file, const QSize& room) {
    const drawing::Stop stop;
    const auto document = drawing::formatOf(file, {})->open(file, stop);
    const QSizeF page = document->page(0).size;
    QImage picture(page.scaled(room, Qt::KeepAspectRatio).toSize(), QImage::Format_RGB32);
    picture.fill(Qt::white);
    document->draw(0, {QPointF(), page}, {}, picture, stop);
}

/// A picture that follows the mouse, as large as the window.
class Bare : public QWidget {
public:
    Bare() {
        resize(windowSize);
        picture = QPixmap(windowSize * 2);
        picture.fill(Qt::white);
        show();
    }
    QPixmap picture;
    QPoint place;

protected:
    void paintEvent(QPaintEvent*) override { QPainter(this).drawPixmap(place, picture); }
};

void drag(QWidget& canvas, int step) {
    const QPointF place(600 + step % 100 * 3, 400 + step % 70 * 2);
    QMouseEvent move(QEvent::MouseMove, place, canvas.mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&canvas, &move);
    canvas.repaint();
}

}  // namespace

BENCH("First picture of a scanned A1 plan in its view, against the reader alone", 1.2) {
    scan();
    Viewer viewer;
    return bench::ratio([&] { viewer.show(scan()); }, [&] { drawAlone(scan(), viewer.view.canvas().size()); },
                        45);
}

BENCH("First picture of a PDF document of 100 plans in its view, against the reader alone", 1.2) {
    plans();
    Viewer viewer;
    return bench::ratio([&] { viewer.show(plans()); },
                        [&] { drawAlone(plans(), viewer.view.canvas().size()); }, 45);
}

BENCH("Moving a drawing that is looked at closely, against moving a picture", 2) {
    Viewer viewer;
    viewer.show(scan());
    DrawingCanvas& canvas = viewer.view.canvas();
    canvas.zoom(4);
    Bare bare;
    constexpr int steps = 200;
    return bench::ratio(
        [&] {
            for (int step = 0; step < steps; ++step) {
                drag(canvas, step);
                QCoreApplication::processEvents();
            }
        },
        [&] {
            for (int step = 0; step < steps; ++step) {
                bare.place = {-step % 100 * 3, -step % 70 * 2};
                bare.repaint();
                QCoreApplication::processEvents();
            }
        });
}
