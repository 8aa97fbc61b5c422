#include "newdataset/drawing/dxf_device.h"

#include <QPaintEngine>
#include <QPainterPath>
#include <QtMath>

namespace {

struct Layer {
    const char* name;
    int colour;
    const char* line;
};

constexpr Layer layers[] = {
    {"0", 7, "CONTINUOUS"},     {"WALLS", 7, "CONTINUOUS"}, {"OUTLINE", 7, "CONTINUOUS"},
    {"THIN", 7, "CONTINUOUS"},  {"HATCH", 8, "CONTINUOUS"}, {"AXES", 1, "CHAIN"},
    {"HIDDEN", 8, "DASHED"},    {"TEXT", 7, "CONTINUOUS"},  {"DIMENSIONS", 5, "CONTINUOUS"},
    {"FRAME", 7, "CONTINUOUS"}, {"SOLID", 7, "CONTINUOUS"}};

/// Writes codes with their values.
class Record {
public:
    explicit Record(const char* name) { add(0, name); }
    Record& add(int code, const QByteArray& value) {
        m_text += QByteArray::number(code).rightJustified(3) + "\r\n" + value + "\r\n";
        return *this;
    }
    Record& add(int code, int value) { return add(code, QByteArray::number(value)); }
    Record& add(int code, double value) { return add(code, QByteArray::number(value, 'f', 3)); }
    Record& add(int code, QPointF point) {
        return add(code, point.x()).add(code + 10, point.y()).add(code + 20, 0.0);
    }
    [[nodiscard]] const QByteArray& text() const { return m_text; }

private:
    QByteArray m_text;
};

/// Without the last corner, which is the first one again.
QPolygonF opened(QPolygonF outline) {
    outline.removeLast();
    return outline;
}

/// The nearest of the colours that drawing programs number; 0 for that of the layer.
int colourNumber(const QColor& colour) {
    if (colour.hsvSaturation() < 100) return colour.value() < 90 ? 7 : 8;
    const int hue = colour.hue();
    if (hue < 15 || hue > 345) return 1;
    return hue < 60 ? 34 : hue < 170 ? 3 : 5;
}

/// Signs beyond the first 128 by their numbers, which every program understands.
QByteArray written(const QString& text) {
    QByteArray line;
    for (const QChar sign : text)
        line += sign.unicode() < 128
                    ? QByteArray(1, sign.toLatin1())
                    : "\\U+" + QByteArray::number(sign.unicode(), 16).rightJustified(4, '0').toUpper();
    return line;
}

}  // namespace

class DxfDevice::Engine : public QPaintEngine {
public:
    Engine(double height, double scale)
        : QPaintEngine(PaintEngineFeatures(AllFeatures & ~(PerspectiveTransform | PixmapTransform))),
          m_sheet(scale, 0, 0, -scale, 0, height * scale),
          m_scale(scale) {}

    bool begin(QPaintDevice*) override { return true; }
    bool end() override { return true; }
    [[nodiscard]] Type type() const override { return User; }

    void updateState(const QPaintEngineState& now) override {
        if (now.state() & DirtyTransform) m_place = now.transform() * m_sheet;
        if (now.state() & DirtyPen) m_pen = now.pen();
        if (now.state() & DirtyBrush) m_brush = now.brush();
    }

    void drawLines(const QLineF* lines, int count) override {
        for (int n = 0; n < count; ++n) {
            Record line("LINE");
            look(line).add(10, m_place.map(lines[n].p1())).add(11, m_place.map(lines[n].p2()));
            put(line);
        }
    }

    void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override {
        const QPolygonF outline = m_place.map(QPolygonF(QList<QPointF>(points, points + count)));
        if (m_pen.style() == Qt::NoPen && m_brush.color() == Qt::white) uncover(outline);
        if (mode != PolylineMode && isDark()) fill(outline);
        if (m_pen.style() != Qt::NoPen) stroke(outline, mode != PolylineMode);
    }

    void drawEllipse(const QRectF& around) override {
        if (m_pen.style() == Qt::NoPen) return;
        Record circle("CIRCLE");
        look(circle).add(10, m_place.map(around.center())).add(40, around.width() / 2 * growth());
        put(circle);
    }

    void drawPath(const QPainterPath& path) override {
        if (m_pen.style() == Qt::NoPen) {
            if (isDark()) m_walls = m_walls.united(m_place.map(path));
            return;
        }
        for (const QPolygonF& part : path.toSubpathPolygons(m_place)) {
            const bool closed = part.size() > 2 && part.isClosed();
            stroke(closed ? opened(part) : part, closed);
        }
    }

    void drawTextItem(const QPointF& at, const QTextItem& item) override {
        const QPointF start = m_place.map(at), end = m_place.map(at + QPointF(item.width(), 0));
        const QFontMetricsF metrics(item.font());
        const double height = QLineF(start, m_place.map(at + QPointF(0, metrics.capHeight()))).length();
        const QLineF line(start, end);
        // It goes from here to there, whatever the width of its letters is elsewhere.
        constexpr int fitted = 5;
        Record text("TEXT");
        look(text, "TEXT").add(10, start).add(40, height).add(1, written(item.text()));
        text.add(50, line.angle() == 0 ? 0.0 : 360 - line.angle()).add(41, 0.9);
        text.add(7, item.font().bold() ? "BOLD" : "STANDARD").add(72, fitted).add(11, end);
        put(text);
    }

    void drawPixmap(const QRectF&, const QPixmap&, const QRectF&) override {}

    void open(const QByteArray& name, const Record& insert) { m_groups.append({name, insert.text(), {}}); }

    void openDimension(QPointF from, QPointF to, QPointF line, const QString& figure) {
        const QByteArray name = "*D" + QByteArray::number(++m_dimensions);
        const QPointF one = m_place.map(from), other = m_place.map(to);
        Record dimension("DIMENSION");
        dimension.add(8, "DIMENSIONS").add(2, name).add(10, m_place.map(line));
        dimension.add(11, (one + other) / 2 + m_place.map(line) - other).add(70, 1).add(1, written(figure));
        dimension.add(13, one).add(14, other);
        open(name, dimension);
    }

    void openBlock(const QByteArray& name) {
        Record insert("INSERT");
        insert.add(8, name).add(2, name).add(10, QPointF());
        open(name, insert);
    }

    void close() {
        const Group group = m_groups.takeLast();
        Record block("BLOCK");
        block.add(8, "0").add(2, group.name).add(70, group.name.startsWith('*') ? 1 : 0).add(10, QPointF());
        m_blocks += block.add(3, group.name).text() + group.content + Record("ENDBLK").add(8, "0").text();
        content() += group.insert;
    }

    [[nodiscard]] QByteArray file(const QSizeF& sheet) const {
        const auto section = [](const char* name, const QByteArray& content) {
            return Record("SECTION").add(2, name).text() + content + Record("ENDSEC").text();
        };
        const QPointF corner(sheet.width() * m_scale, sheet.height() * m_scale);
        Record header("SECTION");
        header.add(2, "HEADER");
        header.add(9, "$INSUNITS").add(70, 4).add(9, "$LTSCALE").add(40, m_scale);
        header.add(9, "$EXTMIN").add(10, QPointF()).add(9, "$EXTMAX").add(10, corner);
        return header.text() + Record("ENDSEC").text() + section("TABLES", tables()) +
               section("BLOCKS", m_blocks) + section("ENTITIES", m_content + walls()) + Record("EOF").text();
    }

private:
    struct Group {
        QByteArray name, insert, content;
    };

    static QByteArray table(const char* name, int size, const QByteArray& content) {
        return Record("TABLE").add(2, name).add(70, size).text() + content + Record("ENDTAB").text();
    }

    static QByteArray tables() {
        const auto line = [](const char* name, const char* looks, const QList<double>& lengths) {
            Record record("LTYPE");
            double whole = 0;
            for (const double length : lengths) whole += std::abs(length);
            record.add(2, name)
                .add(70, 0)
                .add(3, looks)
                .add(72, 65)
                .add(73, int(lengths.size()))
                .add(40, whole);
            for (const double length : lengths) record.add(49, length);
            return record.text();
        };
        const auto style = [](const char* name, const char* font) {
            Record record("STYLE");
            record.add(2, name).add(70, 0).add(40, 0.0).add(41, 1.0).add(50, 0.0).add(71, 0).add(42, 2.5);
            return record.add(3, font).add(4, "").text();
        };
        QByteArray all;
        for (const Layer& layer : layers)
            all +=
                Record("LAYER").add(2, layer.name).add(70, 0).add(62, layer.colour).add(6, layer.line).text();
        return table("LTYPE", 3,
                     line("CONTINUOUS", "Solid line", {}) + line("DASHED", "_ _ _", {3, -1.8}) +
                         line("CHAIN", "__ _ __", {9, -1.8, 1.8, -1.8})) +
               table("LAYER", int(std::size(layers)), all) +
               table("STYLE", 2, style("STANDARD", "arial.ttf") + style("BOLD", "arialbd.ttf"));
    }

    [[nodiscard]] QByteArray& content() { return m_groups.isEmpty() ? m_content : m_groups.last().content; }
    void put(const Record& record) { content() += record.text(); }

    /// How much larger things are in the drawing than they are painted.
    [[nodiscard]] double growth() const { return std::sqrt(std::abs(m_place.determinant())); }

    /// The layer follows from what it is drawn with.
    Record& look(Record& record, const char* wanted = nullptr) const {
        constexpr double fine = 0.3, thin = 0.6;
        const char* layer = wanted;
        if (!m_groups.isEmpty()) {
            layer = m_groups.last().name.startsWith('*') ? "DIMENSIONS" : "0";
        } else if (!layer) {
            const qsizetype dashes = m_pen.style() == Qt::CustomDashLine ? m_pen.dashPattern().size() : 0;
            layer = dashes > 2               ? "AXES"
                    : dashes > 0             ? "HIDDEN"
                    : m_pen.widthF() <= fine ? "HATCH"
                    : m_pen.widthF() <= thin ? "THIN"
                                             : "OUTLINE";
        }
        record.add(8, layer);
        const auto* found = std::find_if(std::begin(layers), std::end(layers),
                                         [&](const Layer& one) { return qstrcmp(one.name, layer) == 0; });
        const int colour = colourNumber(m_pen.color());
        if (found != std::end(layers) && found->colour != colour) record.add(62, colour);
        return record;
    }

    [[nodiscard]] bool isDark() const {
        return m_brush.style() == Qt::SolidPattern && qGray(m_brush.color().rgb()) < 110;
    }

    /// Arrows and cut steel: solids have three or four corners, the last two of which change places.
    void fill(const QPolygonF& outline) {
        const QPolygonF corners = outline.isClosed() ? opened(outline) : outline;
        if (corners.size() < 3 || corners.size() > 4) return;
        Record solid("SOLID");
        solid.add(8, m_groups.isEmpty() ? "SOLID" : "0").add(62, colourNumber(m_brush.color()));
        solid.add(10, corners[0]).add(11, corners[1]).add(12, corners.last()).add(13, corners[2]);
        put(solid);
    }

    /// Rooms and doors are white on a dark ground: what stays dark are the walls.
    void uncover(const QPolygonF& area) {
        if (!m_walls.intersects(area.boundingRect())) return;
        QPainterPath free;
        free.addPolygon(area);
        free.closeSubpath();
        m_walls = m_walls.subtracted(free);
    }

    [[nodiscard]] QByteArray walls() const {
        QByteArray all;
        for (const QPolygonF& part : m_walls.toSubpathPolygons())
            all += polyline(Record("POLYLINE").add(8, "WALLS"), part.isClosed() ? opened(part) : part, true);
        return all;
    }

    static QByteArray polyline(Record line, const QPolygonF& points, bool closed) {
        QByteArray text = line.add(66, 1).add(10, QPointF()).add(70, closed ? 1 : 0).text();
        for (const QPointF& point : points) text += Record("VERTEX").add(8, "0").add(10, point).text();
        return text + Record("SEQEND").add(8, "0").text();
    }

    void stroke(const QPolygonF& points, bool closed) {
        Record line("POLYLINE");
        content() += polyline(look(line), points, closed);
    }

    const QTransform m_sheet;
    const double m_scale;
    QTransform m_place = m_sheet;
    QPen m_pen;
    QBrush m_brush;
    QPainterPath m_walls;
    QByteArray m_content, m_blocks;
    QList<Group> m_groups;
    int m_dimensions = 0;
};

DxfDevice::DxfDevice(const QSizeF& sheet, double scale)
    : m_engine(std::make_unique<Engine>(sheet.height(), scale)), m_sheet(sheet) {}

DxfDevice::~DxfDevice() = default;

QPaintEngine* DxfDevice::paintEngine() const {
    return m_engine.get();
}

QByteArray DxfDevice::file() const {
    return m_engine->file(m_sheet);
}

int DxfDevice::metric(PaintDeviceMetric metric) const {
    constexpr double millimetresPerInch = 25.4;
    switch (metric) {
        case PdmWidth:
        case PdmWidthMM:
            return qRound(m_sheet.width());
        case PdmHeight:
        case PdmHeightMM:
            return qRound(m_sheet.height());
        case PdmDpiX:
        case PdmDpiY:
        case PdmPhysicalDpiX:
        case PdmPhysicalDpiY:
            return qRound(millimetresPerInch);
        case PdmDevicePixelRatio:
            return 1;
        case PdmDevicePixelRatioScaled:
            return qRound(devicePixelRatioFScale());
        default:
            return 0;
    }
}

DxfGroup::DxfGroup(QPainter& painter, const QString& name)
    : m_engine(dynamic_cast<DxfDevice::Engine*>(painter.paintEngine())) {
    if (m_engine) m_engine->openBlock(name.toLatin1());
}

DxfGroup::DxfGroup(QPainter& painter, QPointF from, QPointF to, QPointF line, const QString& figure)
    : m_engine(dynamic_cast<DxfDevice::Engine*>(painter.paintEngine())) {
    if (m_engine) m_engine->openDimension(from, to, line, figure);
}

DxfGroup::~DxfGroup() {
    if (m_engine) m_engine->close();
}
