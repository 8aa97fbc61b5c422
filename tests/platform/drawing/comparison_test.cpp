#include "platform/drawing/comparison.h"

#include <gtest/gtest.h>

#include <QPainter>

using namespace drawing;

namespace {

struct Box : QRectF {
    Box(const QRectF& place, QColor ink = Qt::black) : QRectF(place), colour(ink) {}
    QColor colour;
};

/// One page with boxes on it.
class Boxes : public Document {
public:
    Boxes(const Page& page, const QList<Box>& boxes) : m_page(page), m_boxes(boxes) {}
    Page page(int) override { return m_page; }
    void draw(int, const QRectF& part, const Look&, QImage& picture, const Stop&) override {
        QPainter painter(&picture);
        painter.scale(picture.width() / part.width(), picture.height() / part.height());
        painter.translate(-part.topLeft());
        for (const Box& box : m_boxes) painter.fillRect(box, box.colour);
    }

private:
    Page m_page;
    QList<Box> m_boxes;
};

}  // namespace

TEST(Comparison, SaysWhichFileIsNotShownWhole) {
    std::vector<ComparedDocument> documents;
    for (const char* leftOut : {"", "Not shown: 1 solid."})
        documents.push_back(
            {std::make_unique<Boxes>(Page{.size = {10, 10}, .leftOut = leftOut}, QList<Box>())});
    EXPECT_EQ(comparisonOf(std::move(documents))->page(0).leftOut, "File 2. Not shown: 1 solid.");
}

TEST(Comparison, LaysTheSameDrawingOverItselfHoweverItIsStored) {
    // In units of the first: a box that both have, one that is gone, and a new one.
    const QRectF both(10, 10, 10, 10), gone(40, 10, 10, 10), added(70, 30, 10, 10);
    const struct {
        const char* what;
        Page first, second;
        QTransform toSecond;
        int turned = 0;
        QPointF grown{};  ///< to the left and upwards
    } cases[] = {
        {"a finer scan",
         {{100, 50}, 100, {100, 50}},
         {{300, 150}, 300, {300, 150}},
         QTransform::fromScale(3, 3)},
        {"a scan that is cut wider", {{100, 50}, 100, {100, 50}}, {{108, 54}, 100, {108, 54}}, {}},
        {"a half-size print", {{100, 50}, 72}, {{50, 25}, 72}, QTransform::fromScale(0.5, 0.5)},
        {"a scan on its side",
         {{100, 50}, 72},
         {{50, 100}, 72, {50, 100}},
         QTransform(0, -1, 1, 0, 0, 100),
         90},
        {"a drawing that has grown",
         {{100, 50}, 0, {}, {5, 45}},
         {{160, 70}, 0, {}, {65, 65}},
         QTransform::fromTranslate(60, 20),
         0,
         {60, 20}},
        {"a drawing that was moved to the survey's grid",
         {{100, 50}, 0, {}, {5, 45}},
         {{100, 50}, 0, {}, {-450000, 560000}},
         {}},
        {"a drawing that was moved to the site's grid",
         {{100, 50}, 0, {}, {5, 45}},
         {{100, 50}, 0, {}, {-995, 1045}},
         {}},
    };
    for (const auto& one : cases) {
        std::vector<ComparedDocument> documents;
        documents.push_back({std::make_unique<Boxes>(one.first, QList<Box>{both, gone})});
        documents.push_back({std::make_unique<Boxes>(one.second, QList<Box>{one.toSecond.mapRect(both),
                                                                            one.toSecond.mapRect(added)}),
                             one.turned});
        const auto compared = comparisonOf(std::move(documents));
        const QSizeF size = compared->page(0).size;
        QImage picture(size.toSize(), QImage::Format_RGB32), expected = picture.copy();
        compared->draw(0, {{}, size}, {}, picture, {});

        expected.fill(Qt::white);
        QPainter painter(&expected);
        painter.translate(one.grown);
        painter.fillRect(both, sharedColour());
        painter.fillRect(gone, comparedColour(0));
        painter.fillRect(added, comparedColour(1));
        painter.end();
        EXPECT_TRUE(picture == expected) << one.what;
    }
}

TEST(Comparison, ShowsWhatStandsOnAColouredGround) {
    const QRectF ground(0, 0, 60, 10), both(10, 0, 10, 10), gone(30, 0, 10, 10), added(50, 0, 10, 10);
    for (const QColor colour : {Qt::yellow, Qt::cyan, Qt::red, Qt::blue}) {
        std::vector<ComparedDocument> documents;
        for (const QRectF& changed : {gone, added})
            documents.push_back(
                {std::make_unique<Boxes>(Page{{60, 10}}, QList<Box>{{ground, colour}, {both}, {changed}})});
        QImage picture(60, 10, QImage::Format_RGB32);
        comparisonOf(std::move(documents))->draw(0, {0, 0, 60, 10}, {}, picture, {});
        const auto at = [&](int x) { return picture.pixelColor(x, 2); };
        EXPECT_EQ(at(15), sharedColour());
        EXPECT_EQ(at(35), recolouredColour());
        EXPECT_EQ(at(55), recolouredColour());
        EXPECT_EQ(at(5).saturation(), 0);
        EXPECT_GT(at(5).value(), sharedColour().value()) << "what they share can be read on it";
    }
}

/// Of two marks neither may undo the other: what is new would pass for what both have.
TEST(Comparison, ShowsWhatIsNewOnAnyGround) {
    constexpr int step = 17;
    QStringList grey;
    for (int red = 0; red < 256; red += step)
        for (int green = 0; green < 256; green += step)
            for (int blue = 0; blue < 256; blue += step) {
                const QColor ground(red, green, blue);
                if (ground.hsvSaturation() < 128 || ground.value() < 128) continue;  // black is lost there
                std::vector<ComparedDocument> documents;
                for (const QColor& ink : {ground, QColor(Qt::black)})
                    documents.push_back(
                        {std::make_unique<Boxes>(Page{{1, 1}}, QList<Box>{{{0, 0, 1, 1}, ink}})});
                QImage picture(1, 1, QImage::Format_RGB32);
                comparisonOf(std::move(documents))->draw(0, {0, 0, 1, 1}, {}, picture, {});
                if (picture.pixelColor(0, 0).hsvSaturation() < 64) grey += ground.name();
            }
    EXPECT_EQ(grey.join(' '), "");
}
