#include "platform/drawing/dxf/signs.h"

#include <QtMath>

#include "platform/drawing/dxf/lettering.h"

namespace drawing::dxf {

namespace {

/// What it consists of, around its middle, in heights of a capital.
struct Symbol {
    char16_t letter;
    std::vector<std::vector<QPointF>> lines;
    std::vector<double> circles = {};
    char inside = 0;
    bool dome = false;
};

constexpr double domeRadius = 0.7;

const std::vector<Symbol>& signs() {
    static const std::vector<Symbol> all = {
        {'a', {{{.6, .4}, {-.6, -.5}, {.6, -.5}}}},                                    // angularity
        {'b', {{{-.6, -.5}, {.6, -.5}}, {{0, -.5}, {0, .6}}}},                         // perpendicularity
        {'c', {{{-.7, -.4}, {.3, -.4}, {.7, .4}, {-.3, .4}, {-.7, -.4}}}},             // flatness
        {'d', {{{-.7, -.35}, {.7, -.35}}}, {}, 0, true},                               // profile of a surface
        {'e', {}, {.5}},                                                               // roundness
        {'f', {{{-.6, -.6}, {0, .6}}, {{0, -.6}, {.6, .6}}}},                          // parallelism
        {'g', {{{-.7, -.6}, {-.1, .6}}, {{.1, -.6}, {.7, .6}}}, {.35}},                // cylindricity
        {'h', {{{-.4, -.6}, {.4, .6}}, {{0, .3}, {.4, .6}, {.28, .12}}}},              // run-out
        {'i', {{{-.7, 0}, {.7, 0}}, {{-.4, .3}, {.4, .3}}, {{-.4, -.3}, {.4, -.3}}}},  // symmetry
        {'j', {{{-.7, 0}, {.7, 0}}, {{0, -.7}, {0, .7}}}, {.42}},                      // position
        {'k', {}, {}, 0, true},                                                        // profile of a line
        {'l', {}, {.7}, 'L'},
        {'m', {}, {.7}, 'M'},
        {'n', {{{-.5, -.6}, {.5, .6}}}, {.45}},                                       // diameter
        {'o', {{{-.45, -.45}, {.45, -.45}, {.45, .45}, {-.45, .45}, {-.45, -.45}}}},  // square
        {'p', {}, {.7}, 'P'},
        {'q',  // centre line: a C behind an L
         {{{.3, .3},
           {.13, .52},
           {-.13, .55},
           {-.38, .35},
           {-.45, .05},
           {-.38, -.25},
           {-.13, -.45},
           {.1, -.4}},
          {{0, .75}, {0, -.65}, {.45, -.65}}}},
        {'r', {}, {.35, .6}},  // concentricity
        {'s', {}, {.7}, 'S'},
        {'t',
         {{{0, .6}, {-.7, -.6}, {0, -.6}, {.7, .6}},
          {{-.38, .28}, {0, .6}, {-.09, .11}},
          {{.32, .28}, {.7, .6}, {.61, .11}}}},                     // total run-out
        {'u', {{{-.7, 0}, {.7, 0}}}},                               // straightness
        {'v', {{{-.7, .35}, {-.7, -.35}, {.7, -.35}, {.7, .35}}}},  // counterbore
        {'w', {{{-.6, .5}, {0, -.5}, {.6, .5}}}},                   // countersink
        {'x', {{{-.5, .5}, {.5, .5}}, {{0, .5}, {0, -.5}}, {{-.2, -.1}, {0, -.5}, {.2, -.1}}}},  // depth
        {'y', {{{-.8, 0}, {.8, 0}}, {{-.5, .4}, {.5, 0}, {-.5, -.4}, {-.5, .4}}}},  // conical taper
        {'z', {{{.7, -.4}, {-.6, -.4}, {-.6, .4}, {.4, -.4}}}},                     // slope
    };
    return all;
}

const Symbol* signOf(QChar letter) {
    const auto found = std::ranges::find(signs(), letter.unicode(), &Symbol::letter);
    return found != signs().end() ? &*found : nullptr;
}

}  // namespace

double signWidth(QChar letter) {
    const Symbol* sign = signOf(letter);
    if (!sign) return 0;
    double half = sign->dome ? domeRadius : 0;
    for (const std::vector<QPointF>& line : sign->lines)
        for (const QPointF& point : line) half = qMax(half, std::abs(point.x()));
    for (const double radius : sign->circles) half = qMax(half, radius);
    constexpr double beside = 0.15;
    return 2 * (half + beside);
}

void drawSign(QChar letter, Pen& pen, QPointF middle, QPointF along, QPointF up) {
    const Symbol* sign = signOf(letter);
    if (!sign) return;
    const Style own = pen.style();
    // As thin as letters are, whatever the lines beside them look like.
    constexpr int thin = 18;
    Style letters = own;
    letters.dashes = 0;
    letters.weight = thin;
    pen.setStyle(letters);
    const auto arc = [&](QPointF centre, double radius, double turn) {
        pen.arc(centre, along * radius, up * radius, 0, turn);
    };
    for (std::vector<QPointF> line : sign->lines) {
        for (QPointF& point : line) point = middle + along * point.x() + up * point.y();
        pen.add(Kind::Line, line);
    }
    for (const double radius : sign->circles) arc(middle, radius, 2 * M_PI);
    if (sign->dome) arc(middle - up * (domeRadius / 2), domeRadius, M_PI);
    pen.setStyle(own);
    if (!sign->inside) return;
    constexpr double small = 0.75;
    Lettering inside{QChar(sign->inside), pen.tables().textStyle({}).face};
    measure(inside, pen.tables().shared().faces[std::size_t(inside.face)]);
    const QPointF corner = along * double(inside.width) + up;
    pen.text(inside, middle - corner * (small / 2), along * small, up * small);
}

void drawSigns(const Lettering& text, Pen& pen, QPointF start, QPointF along, QPointF up) {
    const std::vector<Face>& faces = pen.tables().shared().faces;
    const int plain = faces[std::size_t(text.face)].plain;
    Lettering words = text;
    words.text.clear();
    words.face = plain;
    const auto endWords = [&] {
        measure(words, faces[std::size_t(plain)]);
        pen.text(words, start, along, up);
        start += along * double(words.width);
        words.text.clear();
    };
    for (const QChar letter : text.text) {
        const double width = signWidth(letter);
        if (!(width > 0)) {
            words.text += letter;
            continue;
        }
        endWords();
        drawSign(letter, pen, start + along * (width / 2) + up / 2, along, up);
        start += along * width;
    }
    endWords();
}

}  // namespace drawing::dxf
