#include <QFile>
#include <QPainter>
#include <QTemporaryDir>
#include <random>

#include "bench.h"
#include "platform/drawing/dxf/dxf.h"

namespace {

/// A plan of 200,000 lines on twenty layers: two thirds of them upright or level, like walls and hatches.
class Plan {
public:
    static Plan& get() {
        static Plan plan;
        return plan;
    }

    [[nodiscard]] QString path() const { return m_folder.filePath("plan.dxf"); }
    [[nodiscard]] const QList<QLineF>& lines() const { return m_lines; }
    [[nodiscard]] drawing::Document& document() const { return *m_document; }

private:
    Plan() {
        QByteArray text = "  0\nSECTION\n  2\nENTITIES\n";
        std::mt19937 dice(1);
        std::uniform_real_distribution<double> place(0, 100'000), reach(-2000, 2000);
        for (int n = 0; n < 200'000; ++n) {
            const QPointF from(place(dice), place(dice) * 0.6);
            const QPointF to = from + QPointF(n % 3 == 0 ? 0 : reach(dice), n % 3 == 1 ? 0 : reach(dice));
            m_lines.append({from, to});
            const QString number = QString::number(n + 256, 16);
            const auto value = [](double measure) { return QByteArray::number(measure, 'g', 16); };
            text += "  0\nLINE\n  5\n" + number.toLatin1() + "\n330\n1F\n100\nEntity\n  8\nLAYER" +
                    QByteArray::number(n / 50 % 20) + "\n100\nLine\n 10\n" + value(from.x()) + "\n 20\n" +
                    value(from.y()) + "\n 30\n0.0\n 11\n" + value(to.x()) + "\n 21\n" + value(to.y()) +
                    "\n 31\n0.0\n";
        }
        text += "  0\nENDSEC\n  0\nEOF\n";
        QFile file(path());
        if (!file.open(QFile::WriteOnly) || file.write(text) != text.size())
            throw std::runtime_error("the plan can't be written");
        file.close();
        m_document = drawing::dxfFormat().open(path(), m_stop);
    }

    QTemporaryDir m_folder;
    QList<QLineF> m_lines;
    drawing::Stop m_stop;
    std::unique_ptr<drawing::Document> m_document;
};

constexpr QSize window(1600, 960);

/// The same part of the plan by our reader and by a painter that is given all its lines.
double drawn(double zoom) {
    const Plan& plan = Plan::get();
    const QSizeF page = plan.document().page(0).size;
    const QRectF part(QPointF(page.width(), page.height()) * (0.5 - 0.5 / zoom), page / zoom);
    QImage picture(window, QImage::Format_RGB32);
    return bench::ratio(
        [&] {
            picture.fill(Qt::white);
            plan.document().draw(0, part, {}, picture, {});
        },
        [&] {
            picture.fill(Qt::white);
            QPainter painter(&picture);
            painter.setRenderHint(QPainter::Antialiasing);
            painter.scale(window.width() / part.width(), window.height() / part.height());
            painter.translate(-part.topLeft());
            QPen pen(Qt::black);
            pen.setCosmetic(true);
            painter.setPen(pen);
            painter.drawLines(plan.lines());
        });
}

}  // namespace

BENCH("DXF drawing: opening 200,000 lines, against reading the file line by line", 2) {
    const Plan& plan = Plan::get();
    return bench::ratio([&] { (void)drawing::dxfFormat().open(plan.path(), {}); },
                        [&] {
                            QFile file(plan.path());
                            if (!file.open(QFile::ReadOnly)) throw std::runtime_error("no file");
                            char line[256];
                            while (file.readLine(line, sizeof line) > 0) continue;
                        });
}

BENCH("DXF drawing: all of 200,000 lines, against a bare painter", 0.5) {
    return drawn(1);
}

BENCH("DXF drawing: a tenth of 200,000 lines as people move it, against a bare painter", 0.5) {
    return drawn(3);
}
