#include "platform/drawing/dxf/tolerances.h"

#include <QRegularExpression>
#include <QtMath>

#include "platform/drawing/dxf/lettering.h"

namespace drawing::dxf {

namespace {

/// Files write a symbol as a letter of a font that only drawing programs have, so they are drawn with lines:
/// around their middle, in heights of a capital.
struct Symbol {
    char16_t letter;
    std::vector<std::vector<QPointF>> lines;
    std::vector<double> circles = {};
    char inside = 0;
    bool dome = false;
};

const std::vector<Symbol>& symbols() {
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
        {'n', {{{-.5, -.6}, {.5, .6}}}, {.45}},  // diameter
        {'p', {}, {.7}, 'P'},
        {'r', {}, {.35, .6}},  // concentricity
        {'s', {}, {.7}, 'S'},
        {'t',
         {{{0, .6}, {-.7, -.6}, {0, -.6}, {.7, .6}},
          {{-.38, .28}, {0, .6}, {-.09, .11}},
          {{.32, .28}, {.7, .6}, {.61, .11}}}},  // total run-out
        {'u', {{{-.7, 0}, {.7, 0}}}},            // straightness
    };
    return all;
}

/// Sets the cells of a row one after the other. Its pen counts in heights of a capital.
class Row {
public:
    Row(Pen& pen, double middle) : m_pen(pen), m_middle(middle) {}

    void addCell(const QString& cell) {
        static const QRegularExpression symbol(QStringLiteral(R"(\{\\Fgdt[^;]*;([^}]*)\})"),
                                               QRegularExpression::CaseInsensitiveOption);
        constexpr double margin = 0.4;
        const double from = m_at;
        m_at += margin;
        qsizetype done = 0;
        for (auto found = symbol.globalMatch(cell); found.hasNext();) {
            const QRegularExpressionMatch match = found.next();
            addWords(cell.mid(done, match.capturedStart() - done));
            for (const QChar letter : match.captured(1)) addSymbol(letter);
            done = match.capturedEnd();
        }
        addWords(cell.mid(done));
        m_at += margin;
        const double top = m_middle + 1, bottom = m_middle - 1;
        m_pen.add(Kind::Line, std::initializer_list<QPointF>{
                                  {from, top}, {m_at, top}, {m_at, bottom}, {from, bottom}, {from, top}});
    }

private:
    [[nodiscard]] Lettering lettering(const QString& raw) {
        Lettering made = plainText(raw);
        made.face = m_pen.tables().textStyle({}).face;
        measure(made, m_pen.tables().shared().faces[std::size_t(made.face)]);
        return made;
    }

    void addWords(QString raw) {
        static const QRegularExpression looks(QStringLiteral(R"(\\[ACcFfHQTW][^;]*;|[{}])"));
        const Lettering words = lettering(raw.remove(looks));
        m_pen.text(words, {m_at, m_middle - 0.5}, {1, 0}, {0, 1});
        m_at += double(words.width);
    }

    void addSymbol(QChar letter) {
        const auto found = std::ranges::find(symbols(), letter.unicode(), &Symbol::letter);
        if (found == symbols().end()) return addWords(letter);
        constexpr double width = 1.6, domeRadius = 0.7, small = 0.75;
        const QPointF middle(m_at + width / 2, m_middle);
        m_at += width;
        for (std::vector<QPointF> line : found->lines) {
            for (QPointF& point : line) point += middle;
            m_pen.add(Kind::Line, line);
        }
        for (const double radius : found->circles) m_pen.circle(middle, radius, 0, 2 * M_PI);
        if (found->dome) m_pen.circle(middle - QPointF(0, domeRadius / 2), domeRadius, 0, M_PI);
        if (!found->inside) return;
        const Lettering inside = lettering(QChar(found->inside));
        m_pen.text(inside, middle - QPointF(double(inside.width), 1) * small / 2, {small, 0}, {0, small});
    }

    Pen& m_pen;
    const double m_middle;
    double m_at = 0;
};

}  // namespace

void drawTolerance(const Records& record, Pen& pen) {
    const DimensionStyle style = pen.tables().dimensionStyle(record);
    const double height = style.text * style.scale;
    // The point is in the middle of the first row's left side.
    const Affine place = Affine::moved(record.point(10))
                             .after(Affine::turned(std::atan2(record.real(21), record.real(11, 1))))
                             .after(Affine::scaled(height, height));
    Pen framed(pen.tables(), pen.content(), pen.style(), place);
    double middle = 0;
    for (const QString& line : pen.tables().decoded(record.text(1)).split(QStringLiteral("^J"))) {
        const QStringList cells = line.split(QStringLiteral("%%v"), Qt::SkipEmptyParts, Qt::CaseInsensitive);
        Row row(framed, middle);
        for (const QString& cell : cells) row.addCell(cell);
        if (!cells.isEmpty()) middle -= 2;
    }
}

}  // namespace drawing::dxf
