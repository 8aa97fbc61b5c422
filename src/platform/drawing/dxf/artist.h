#pragma once

#include <QPainter>

#include "platform/drawing/dxf/canvas.h"
#include "platform/drawing/dxf/sheet.h"

namespace drawing::dxf {

/// Draws sheets into a picture. What is smaller than a dot becomes one, whatever it consists of.
class Artist {
public:
    Artist(const Shared& shared, const Styles& looks, const Look& look, QPaintDevice& picture,
           const Stop& stop);

    struct Window {
        Affine place;  ///< from the sheet to the picture
        QRect clip;
        double millimetre = 1;  ///< of line weights, in the picture's dots
        double dashes = 0;      ///< a unit of dashes in dots, if it isn't the sheet's own
        const std::vector<int>* hiddenLayers = nullptr;
        std::vector<QPointF> outline = {};  ///< in the picture, if less than the whole clip is to be seen
    };
    /// Thrown where lines are to be kept, and take more room than anybody can use.
    struct TooManyLines {};
    void draw(const Sheet& sheet, const Window& window);

private:
    void drawShapes(const Sheet& sheet);
    struct Ink {
        QRgb colour = 0;
        QColor filling;  ///< areas stay as pale as they are: words are read on them
        double width = 1;
        const std::vector<float>* dashes = nullptr;  ///< none for an unbroken line
        const std::vector<Sign>* signs = nullptr;    ///< between the dashes
        double dashScale = 1;                        ///< from their measure to dots
        bool dashesByPiece = false;
        bool hidden = false;
    };

    [[nodiscard]] Ink ink(quint32 look) const;
    [[nodiscard]] QPointF at(QPointF point) const { return m_window.place(point); }
    [[nodiscard]] QRgb faded(QRgb colour, double part) const;

    void drawShape(const Shape& shape, const QPointF* points, const Ink& ink);
    void drawLines(const Shape& shape, const QPointF* points, const Ink& ink);
    void drawArc(const QPointF* points, const Ink& ink);
    void fill(const QPointF* points, std::size_t count, const QColor& colour, Qt::FillRule rule);
    void cutToSeen();
    void fillPoints(const QColor& colour, Qt::FillRule rule);
    void drawOutlines(const QString& text, const QFont& font, const QTransform& place, const Ink& ink);
    void drawText(const Lettering& lettering, QPointF start, QPointF along, QPointF up, const Ink& ink);
    void drawPattern(const Shape& shape, const QPointF* points, const Ink& ink);
    void drawWideDashes(const Shape& shape, const QPointF* points, const Ink& ink);
    void drawWideRun(std::span<const QPointF> corners, const QPen& pen, const Ink& ink);
    void joinDashes(std::span<const QPointF> corners, double width, const Ink& ink);

    /// How a pattern lies on a whole line, in dots: in its middle, so that both ends have a dash.
    struct Fit {
        double all = 0;
        double ends = 0;   ///< without gaps
        double shift = 0;  ///< of the pattern against its own start
    };
    [[nodiscard]] static Fit fitted(const Ink& ink, double all);
    [[nodiscard]] static double dashAtEnd(const Ink& ink, double all);
    /// A piece of a line that begins so many dots behind the start of the whole.
    void drawPiece(QPointF from, QPointF to, const Ink& ink, double passed, const Fit& fit);
    /// A piece of a line; its pattern begins so many dots before it.
    void stroke(QPointF from, QPointF to, const Ink& ink, double passed);
    /// What stands behind a dash, in a line of this direction.
    void drawSigns(std::size_t dash, QPointF end, QPointF along, const Ink& ink);
    void drawWhole(QPointF from, QPointF to, const Ink& ink);

    const Shared& m_shared;
    const Styles& m_looks;
    const Look& m_look;
    const Stop& m_stop;
    const QRgb m_ground, m_contrast;
    const QImage* m_image;        ///< that is drawn into, if it is one
    const QPicture* m_recording;  ///< or the lines that are kept
    Canvas m_canvas;
    QPainter m_painter;
    Window m_window;
    double m_scale = 1;
    std::vector<QPointF> m_points;  ///< kept, so that not every shape needs room of its own
};

}  // namespace drawing::dxf
