#include "platform/drawing/dxf/paper.h"

#include <array>
#include <initializer_list>

#include "platform/drawing/dxf/records.h"

namespace drawing::dxf {

namespace {

constexpr double millimetresPerInch = 25.4, farthest = 1e6;

bool isNearly(double one, double other) {
    constexpr double rounding = 0.01;
    return std::abs(one - other) < rounding * other;
}

PaperFrame paperAt(QPointF corner, double width, double height, double perInch) {
    PaperFrame paper{.box = {}, .perInch = perInch};
    paper.box.add(corner);
    paper.box.add(corner + QPointF(width, height));
    return paper;
}

}  // namespace

bool PaperFrame::holds(const Box& drawn) const {
    const double rounding = box.width() / 1000;
    return drawn.left > box.left - rounding && drawn.right < box.right + rounding &&
           drawn.top > box.top - rounding && drawn.bottom < box.bottom + rounding;
}

std::vector<PaperFrame> paperFrames(const Records& layout) {
    double width = layout.real(44), height = layout.real(45);  // always in millimetres
    if (!(width > 0 && height > 0 && width < farthest && height < farthest)) return {};
    const int turns = layout.whole(73) & 3;  // counterclockwise, what is drawn against the paper
    if (turns % 2 != 0) std::swap(width, height);

    std::vector<PaperFrame> papers;
    // Programs that know where the paper lies write it down; others write some default. That also tells best
    // in what the sheet counts: the unit is at times that of the paper's name.
    const QPointF least = layout.point(10), most = layout.point(11);
    const double across = most.x() - least.x(), down = most.y() - least.y();
    for (const double perInch : {millimetresPerInch, 1.0})
        if (const double unit = millimetresPerInch / perInch;
            isNearly(across * unit, width) && isNearly(down * unit, height))
            papers.push_back(paperAt(least, width / unit, height / unit, perInch));

    // What is drawn counts from the corner of what a printer can reach.
    const std::array margins{layout.real(40), layout.real(41), layout.real(42), layout.real(43)};
    const double left = margins[std::size_t(turns)], below = margins[std::size_t(turns + 1) % 4];
    QPointF shift(layout.real(46), layout.real(47));
    if (turns % 2 != 0) shift = shift.transposed();
    const double unit = layout.whole(72) == 0 ? millimetresPerInch : 1;
    // Or from that of the paper, for people who draw a frame of its size.
    for (const QPointF corner : {-QPointF(left, below) - shift, QPointF()})
        if (length(corner) < farthest)
            papers.push_back(paperAt(corner / unit, width / unit, height / unit, millimetresPerInch / unit));
    return papers;
}

}  // namespace drawing::dxf
