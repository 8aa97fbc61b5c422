#include "platform/drawing/snap.h"

#include <gtest/gtest.h>

#include <QLineF>

#include "apart/pdf_file.h"
#include "dxf_file.h"

namespace {

struct Case {
    const char* what;
    QPointF place;
    std::optional<QPointF> found;
};

/// Places count upwards from an origin on the page.
void expectSnaps(drawing::Document& document, int page, QPointF origin, double reach, double exact,
                 const QList<Case>& cases) {
    const auto onPage = [&](QPointF place) { return origin + QPointF(place.x(), -place.y()); };
    for (const Case& one : cases) {
        const std::optional<QPointF> found = drawing::snap(document, page, onPage(one.place), reach);
        EXPECT_EQ(found.has_value(), one.found.has_value()) << one.what;
        if (found && one.found) {
            EXPECT_LT(QLineF(*found, onPage(*one.found)).length(), exact) << one.what;
        }
    }
}

}  // namespace

TEST(Snap, FindsTheExactEndsInADrawingAndThroughItsViewports) {
    const dxf_file::Opened file(dxf_file::text(
        {.entities = {"LINE|10 10|20 10|11 90.25|21 10", "LINE|10 92|20 11|11 92|21 60",
                      "ARC|10 50|20 50|40 10|50 0|51 90", "CIRCLE|10 20|20 50|40 5",
                      "VIEWPORT|67 1|10 200|20 200|40 200|41 200|68 2|69 2|12 50|22 50|45 100"}}));
    expectSnaps(*file.operator->(), 0, file->page(0).origin, 3, 1e-9,
                {{"the nearer of two", {90.5, 10.5}, QPointF(90.25, 10)},
                 {"an arc's end", {51, 59}, QPointF(50, 60)},
                 {"a circle's centre", {21, 51}, QPointF(20, 50)},
                 {"the middle of a line", {50, 10}, {}},
                 {"out of reach", {6, 10}, {}}});
    ASSERT_EQ(file->pages(), 2);
    expectSnaps(*file.operator->(), 1, file->page(1).origin, 3, 1e-9,
                {{"twice as large", {121, 121}, QPointF(120, 120)}});
}

TEST(Snap, TracesTheLinesOfAPdfDocument) {
    const dxf_file::Opened file(
        pdfPage("0.5 w 20 20 m 120 20 l 120 80 l S 60 20 m 60 50 l S 140 30 m 180 70 l S 150 20 m 170 10 l "
                "190 20 l S"));
    expectSnaps(*file.operator->(), 0, {0, 100}, 4, 0.45,
                {{"an end", {22, 21}, QPointF(20, 20)},
                 {"a corner", {118, 22}, QPointF(120, 20)},
                 {"a blunt corner", {171, 12}, QPointF(170, 10)},
                 {"a junction", {62, 22}, QPointF(60, 20)},
                 {"a slanted end", {178, 69}, QPointF(180, 70)},
                 {"the middle of a line", {90, 21}, {}},
                 {"the middle of a slanted line", {160, 50}, {}},
                 {"the middle of a flatter line", {160, 15}, {}}});
}
