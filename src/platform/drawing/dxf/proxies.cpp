#include "platform/drawing/dxf/proxies.h"

#include <QtMath>
#include <array>
#include <bit>

#include "platform/drawing/dxf/lettering.h"
#include "platform/drawing/dxf/proxy_data.h"

namespace drawing::dxf {

using namespace proxy;

namespace {

enum Command {
    Extents = 1,
    Circle,
    CircleThrough,
    Arc,
    ArcThrough,
    Polyline,
    Polygon,
    Net,
    Faces,
    Text,
    StyledText,
    EndlessLine,
    Ray,
    Colour,
    Layer = 16,
    LineType = 18,
    Marker,
    Fill,
    ExactColour = 22,
    Weight,
    LineScale,
    Thickness,
    PlotStyle,
    PushClip,
    PopClip,
    PushFrame,
    PushOtherFrame,
    PopFrame,
    PolylineWithNormal,
    PackedPolyline,
    Material,
    Mapper,
    WideText,
    Unused,
    WideStyledText,
};

class Player {
public:
    explicit Player(Pen& pen) : m_pen(pen) {}

    /// Whether all commands could be followed.
    [[nodiscard]] bool play(Bytes list) {
        constexpr int head = 8;  // of the list and of each command: its size, and another number
        bool whole = true;
        if (list.left() < head) return false;
        list.take(head);
        while (list.left() >= head) {
            const qint64 size = list.whole();
            const int command = list.whole();
            if (size < head || size - head > list.left()) return false;
            try {
                follow(command, Bytes(list.take(size - head)));
            } catch (const Unreadable&) {
                whole = false;
            }
        }
        return whole;
    }

private:
    [[nodiscard]] QPointF at(const Vector& point) const { return m_frames.back().at(point).flat(); }
    [[nodiscard]] QPointF along(const Vector& way) const { return m_frames.back().along(way).flat(); }
    [[nodiscard]] std::vector<QPointF> points(Bytes& data, qint64 count) const {
        std::vector<QPointF> all;
        for (; count > 0; --count) all.push_back(at(data.vector()));
        return all;
    }

    void follow(int command, Bytes data) {
        switch (command) {
            case Circle:
            case Arc:
                return drawArc(data, command == Circle);
            case CircleThrough:
            case ArcThrough:
                return drawArcThrough(data, command == CircleThrough);
            case Polyline:
            case PolylineWithNormal:
            case Polygon:
                return drawCorners(points(data, data.whole()), command == Polygon);
            case PackedPolyline:
                return drawPacked(Bits(data.take(data.whole())));
            case Net:
                return drawNet(data);
            case Faces:
                return drawFaces(data);
            case Text:
            case WideText:
            case StyledText:
            case WideStyledText:
                return drawWords(data, command == StyledText || command == WideStyledText,
                                 command >= WideText);
            case EndlessLine:
            case Ray: {
                const std::vector<QPointF> two = points(data, 2);
                if (command == EndlessLine) m_pen.ray(two[0], two[0] - two[1]);
                return m_pen.ray(two[0], two[1] - two[0]);
            }
            case PushFrame:
            case PushOtherFrame:
                return push(data);
            case PopFrame:
                if (m_frames.size() > 1) m_frames.pop_back();
                return;
            default:
                return change(command, data);
        }
    }

    void change(int command, Bytes& data) {
        Style style = m_pen.style();
        const auto listed = [](const std::vector<int>& list, int place, int otherwise) {
            return std::size_t(place) < list.size() ? list[std::size_t(place)] : otherwise;
        };
        if (command < Extents || command > WideStyledText) throw Unreadable();
        if (command == Colour) style.colour = Tables::colour(data.whole());
        if (command == ExactColour) style.colour = exactColour(quint32(data.whole()));
        if (command == Layer) style.layer = listed(m_pen.tables().listedLayers(), data.whole(), style.layer);
        if (command == LineType) {
            constexpr int byBlock = 32766;
            const int place = data.whole();
            style.dashes = listed(m_pen.tables().listedDashes(), place,
                                  place == byBlock ? Style::lineByBlock : Style::lineByLayer);
        }
        if (command == Weight) style.weight = qBound(Style::weightDefault, data.whole(), 211);
        if (command == LineScale)
            if (const double scale = data.real(); scale > 0) style.dashScale = float(scale);
        if (command == Fill) m_fill = data.whole() == 1;
        m_pen.setStyle(style);
    }

    /// The highest byte says what the others are.
    static quint32 exactColour(quint32 value) {
        enum { ByBlock = 0xC1, Exact = 0xC2, Numbered = 0xC3 };
        const quint32 form = value >> 24;
        if (form == Exact) return Tables::trueColour(int(value));
        if (form == Numbered) return Tables::colour(int(value & 0xFF));
        return form == ByBlock ? Style::byBlock : Style::byLayer;
    }

    void push(Bytes& data) {
        Frame frame;
        for (const auto row : {&Vector::x, &Vector::y, &Vector::z})
            for (const auto column : {&Frame::x, &Frame::y, &Frame::z, &Frame::origin})
                frame.*column.*row = data.real();
        m_frames.push_back(m_frames.back().after(frame));
    }

    void drawArc(Bytes& data, bool whole) {
        const Vector centre = data.vector();
        const double radius = data.real();
        const Vector normal = data.normal(), start = whole ? normal.across() : data.vector().unit();
        const double turn = whole ? 2 * M_PI : data.real();
        m_pen.arc(at(centre), along(start * radius), along(normal.cross(start) * radius), 0, turn);
    }

    void drawArcThrough(Bytes& data, bool whole) {
        const Vector first = data.vector();
        const QPointF from = first.flat(), via = data.vector().flat() - from,
                      to = data.vector().flat() - from;
        const double side = cross(via, to);
        Pen pen(m_pen.tables(), m_pen.content(), m_pen.style(),
                m_frames.back().after({.origin = {0, 0, first.z}}).fromAbove());
        if (side == 0) return pen.line(from, from + to);
        const QPointF centre =
            left(to * QPointF::dotProduct(via, via) - via * QPointF::dotProduct(to, to)) / (-2 * side);
        const QPointF start = -centre, second = side > 0 ? left(start) : -left(start), end = to - centre;
        const double turn = std::atan2(QPointF::dotProduct(end, second), QPointF::dotProduct(end, start));
        pen.arc(from + centre, start, second, 0, whole ? 2 * M_PI : turn > 0 ? turn : turn + 2 * M_PI);
    }

    void drawCorners(std::vector<QPointF> corners, bool closed) {
        if (corners.empty()) return;
        if (closed && m_fill) m_pen.add(Kind::Area, corners);
        if (closed) corners.push_back(corners.front());
        m_pen.add(corners.size() == 1 ? Kind::Dot : Kind::Line, corners);
    }

    void drawPacked(Bits bits) {
        enum {
            HasNormal = 1,
            HasThickness = 2,
            HasWidth = 4,
            HasHeight = 8,
            HasBulges = 16,
            HasWidths = 32,
            DashesThrough = 256,
            Closed = 512,
            HasIds = 1024
        };
        const quint64 flags = bits.whole(2);
        const double width = flags & HasWidth ? bits.real() : 0, height = flags & HasHeight ? bits.real() : 0;
        if (flags & HasThickness) bits.real();
        const Vector normal =
            flags & HasNormal ? Vector{bits.real(), bits.real(), bits.real()}.unit() : Vector{0, 0, 1};
        const quint64 count = bits.whole(4), bulges = flags & HasBulges ? bits.whole(4) : 0;
        const quint64 ids = flags & HasIds ? bits.whole(4) : 0,
                      widths = flags & HasWidths ? bits.whole(4) : 0;
        if (bulges > count || widths > count) throw Unreadable();
        std::vector<Corner> corners;
        QPointF point;
        for (quint64 n = 0; n < count; ++n) {
            point.setX(n == 0 ? bits.plainReal() : bits.realNear(point.x()));
            point.setY(n == 0 ? bits.plainReal() : bits.realNear(point.y()));
            corners.push_back({point, 0, width, width});
        }
        for (quint64 n = 0; n < bulges; ++n) corners[n].bulge = bits.real();
        for (quint64 n = 0; n < ids; ++n) bits.whole(4);
        for (quint64 n = 0; n < widths; ++n) {
            corners[n].from = bits.real();
            corners[n].to = bits.real();
        }
        const Frame plane{normal.across(), normal.cross(normal.across()), normal, normal * height};
        Pen(m_pen.tables(), m_pen.content(), m_pen.style(), m_frames.back().after(plane).fromAbove())
            .polyline(std::move(corners), flags & Closed,
                      flags & DashesThrough ? Pen::Dashes::Through : Pen::Dashes::ByPiece);
    }

    void drawNet(Bytes& data) {
        const qint64 rows = data.whole(), columns = data.whole();
        if (rows < 1 || columns < 1) throw Unreadable();
        const std::vector<QPointF> all = points(data, rows * columns);
        const auto step = std::size_t(columns);
        for (std::size_t n = 0; n < all.size(); ++n) {
            if ((n + 1) % step != 0) m_pen.line(all[n], all[n + 1]);
            if (n + step < all.size()) m_pen.line(all[n], all[n + step]);
        }
    }

    /// Corners; then for each face how many it has and which; then lists of one number for each edge.
    void drawFaces(Bytes& data) {
        const std::vector<QPointF> all = points(data, data.whole());
        std::vector<std::array<QPointF, 2>> edges;
        for (Bytes faces(data.take(qint64(4) * data.whole())); faces.left() > 0;) {
            std::vector<QPointF> face;
            for (qint64 count = std::abs(qint64(faces.whole())); count > 0; --count) {
                const auto corner = std::size_t(faces.whole());
                if (corner >= all.size()) throw Unreadable();
                face.push_back(all[corner]);
            }
            for (std::size_t n = 0; n < face.size(); ++n)
                edges.push_back({face[n], face[(n + 1) % face.size()]});
        }
        constexpr uint listsBefore = 0x01 | 0x02 | 0x04 | 0x20, visibility = 0x40;
        const uint lists = data.left() >= 4 ? uint(data.whole()) : 0;
        if (lists & visibility) data.take(qint64(4) * std::ssize(edges) * std::popcount(lists & listsBefore));
        for (const auto& edge : edges)
            if (!(lists & visibility) || data.whole() != 0) m_pen.add(Kind::Line, edge);
    }

    void drawWords(Bytes& data, bool styled, bool wide) {
        const Vector start = data.vector(), normal = data.normal(), direction = data.vector().unit();
        QString raw;
        if (styled) {
            raw = words(data, wide);
            data.take(8);  // their length, and whether they have codes
        }
        const double height = data.real(), width = data.real(), slant = std::tan(data.real());
        if (!styled) raw = words(data, wide);
        Lettering lettering{plainText(raw), m_pen.tables().textStyle({}).face};
        measure(lettering, m_pen.tables().shared().faces[std::size_t(lettering.face)]);
        m_pen.text(lettering, at(start), along(direction * height * (width > 0 ? width : 1)),
                   along((normal.cross(direction) + direction * slant) * height));
    }

    QString words(Bytes& data, bool wide) {
        const QByteArrayView bytes = data.text(wide ? 2 : 1);
        if (wide) return QStringDecoder(QStringDecoder::Utf16LE)(bytes);
        return m_pen.tables().decoded({bytes.data(), std::size_t(bytes.size())});
    }

    Pen& m_pen;
    std::vector<Frame> m_frames{Frame()};
    bool m_fill = false;
};

/// The commands follow their size, in pieces. Further pieces after another size are the entity's own data.
QByteArray commandsOf(const Records& record) {
    QByteArray commands;
    bool begun = false;
    for (const Records::Value& value : record.values()) {
        if (begun && value.code == 310)
            commands += record.bytes(value);
        else if (!commands.isEmpty())
            break;
        else
            begun = value.code == 92 || value.code == 160;
    }
    return commands;
}

}  // namespace

void drawProxy(const Records& record, Pen& pen) {
    const QByteArray commands = commandsOf(record);
    const std::size_t before = pen.content().shapes.size();
    Pen changing = pen;
    if (!Player(changing).play(Bytes(commands)) || pen.content().shapes.size() == before)
        pen.omit(Omission::Foreign);
}

}  // namespace drawing::dxf
