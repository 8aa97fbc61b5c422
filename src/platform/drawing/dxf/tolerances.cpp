#include "platform/drawing/dxf/tolerances.h"

#include <QRegularExpression>
#include <QtMath>

#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/signs.h"

namespace drawing::dxf {

namespace {

/// Sets the cells of a row one after the other. Its pen counts in heights of a capital.
class Row {
public:
    Row(Pen& pen, double middle) : m_pen(pen), m_middle(middle) {}

    void addCell(const QString& cell) {
        static const QRegularExpression symbol(QStringLiteral(R"(\{\\Fgdt[^;{]*;([^{}]*)\})"),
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
        Lettering made{plainText(raw), m_pen.tables().textStyle({}).face};
        measure(made, m_pen.tables().shared().faces[std::size_t(made.face)]);
        return made;
    }

    void addWords(QString raw) {
        static const QRegularExpression looks(QStringLiteral(R"(\\[ACcFfHQTW][^;\\]*;|[{}])"));
        const Lettering words = lettering(raw.remove(looks));
        m_pen.text(words, {m_at, m_middle - 0.5}, {1, 0}, {0, 1});
        m_at += double(words.width);
    }

    void addSymbol(QChar letter) {
        if (!(signWidth(letter) > 0)) return addWords(letter);
        constexpr double width = 1.6;
        drawSign(letter, m_pen, {m_at + width / 2, m_middle}, {1, 0}, {0, 1});
        m_at += width;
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
