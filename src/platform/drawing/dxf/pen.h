#pragma once

#include <span>

#include "platform/drawing/dxf/tables.h"

namespace drawing::dxf {

/// A corner of a polyline and the line to the next one: by how much that is bent (the tangent of a quarter of
/// the arc's angle), and how wide it is at both ends.
struct Corner {
    QPointF at;
    double bulge = 0, from = 0, to = 0;
};

/// Adds the shapes of one entity to the content it belongs to, in the entity's look. Points are those of the
/// entity's own plane.
class Pen {
public:
    Pen(Tables& tables, Content& content, const Style& style, const Affine& plane);

    void add(Kind kind, std::span<const QPointF> points);
    /// A Failure when the drawing can't take so many more points. A few bytes of a file make a hundred points
    /// of a curve, so whoever collects curves asks as he goes.
    void checkSpace(std::size_t points) const;
    void line(QPointF from, QPointF to) { add(Kind::Line, std::initializer_list<QPointF>{from, to}); }
    /// Part of an ellipse, from its centre to the ends of its half axes; radians run from the first to the
    /// second one.
    void arc(QPointF centre, QPointF first, QPointF second, double from, double turn);
    void circle(QPointF centre, double radius, double from, double turn) {
        arc(centre, {radius, 0}, {0, radius}, from, turn);
    }
    /// A line without an end.
    void ray(QPointF from, QPointF direction) {
        add(Kind::Ray, std::initializer_list<QPointF>{from, from + direction});
    }
    /// Stands for something that can't be drawn. People are told of it where it would have been seen.
    void omit(Omission what) { m_content.shapes.push_back({quint32(what), 0, m_number, Kind::Omitted}); }
    void insert(const Insert& insert);
    /// Where the pattern of a polyline begins: anew at each corner, or at its start alone.
    enum class Dashes : quint8 { ByPiece, Through };
    void polyline(std::vector<Corner> corners, bool closed, Dashes dashes);
    /// One line of text. The directions are as long as a capital is wide and high.
    void text(const Lettering& lettering, QPointF start, QPointF along, QPointF up);

    [[nodiscard]] Tables& tables() { return m_tables; }
    [[nodiscard]] Content& content() { return m_content; }
    [[nodiscard]] const Style& style() const { return m_style; }
    void setStyle(const Style& style);
    [[nodiscard]] quint32 styleNumber() const { return m_number; }
    [[nodiscard]] const Affine& plane() const { return m_plane; }

private:
    void addPolyline(const std::vector<Corner>& corners, bool closed);
    void addDashes(const std::vector<Corner>& corners, const std::vector<std::vector<QPointF>>& runs);

    Tables& m_tables;
    Content& m_content;
    Style m_style;
    quint32 m_number;
    Affine m_plane;
};

/// How far an arc goes from one angle to another, where a whole turn is so much. Rounded by other programs,
/// the ends of a whole turn may lie a little more than that apart.
[[nodiscard]] double turnBetween(double from, double to, double whole);
/// The points of an arc between two corners, without the first one.
void addBulge(std::vector<QPointF>& points, QPointF from, QPointF to, double bulge);
/// The points of part of an ellipse, both ends included.
void addArc(std::vector<QPointF>& points, QPointF centre, QPointF first, QPointF second, double from,
            double turn);
/// Goes on with an edge of an outline, from whichever of its ends is nearer.
void addEdge(std::vector<QPointF>& outline, std::vector<QPointF> edge);

}  // namespace drawing::dxf
