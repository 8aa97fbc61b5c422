#pragma once

#include <QImage>
#include <QPaintEngine>
#include <QPainter>
#include <QPainterPath>
#include <array>
#include <memory>
#include <optional>
#include <vector>

#include "reader/svg_commands.h"

/// Draws what the SVG library draws, and carries out the commands among it.
class SvgComposer : public QPaintDevice {
public:
    explicit SvgComposer(QPainter& target) : m_engine(target) {}
    [[nodiscard]] QPaintEngine* paintEngine() const override { return &m_engine; }

protected:
    [[nodiscard]] int metric(PaintDeviceMetric metric) const override;

private:
    struct Item {
        QPainterPath path;
        QImage image{};  ///< or this, as large as the path
        QPen pen{};
        QBrush brush{};
        QTransform place{};
        double opacity = 1;
        std::optional<svg::Command> limit{};  ///< or where a part that is clipped or masked begins or ends
    };
    /// A marker or the tile of a pattern.
    struct Part {
        std::vector<Item> items;
        QTransform from;  ///< where it was recorded
        QRectF payload;
        svg::Command kind{};
        QTransform place;  ///< of the payload
    };

    /// A picture of its own that is put on the page later.
    struct Layer {
        explicit Layer(const QSize& size);
        QImage picture;
        QPainter painter;
        bool byAlpha = false;
    };

    class Engine : public QPaintEngine {
    public:
        explicit Engine(QPainter& target) : QPaintEngine(AllFeatures), m_target(target) {}
        bool begin(QPaintDevice*) override { return true; }
        bool end() override { return true; }
        void updateState(const QPaintEngineState&) override {}
        [[nodiscard]] Type type() const override { return User; }

        void drawPath(const QPainterPath& path) override;
        void drawRects(const QRectF* rects, int count) override;
        void drawLines(const QLineF* lines, int count) override;
        void drawEllipse(const QRectF& bounds) override;
        void drawPolygon(const QPointF* points, int count, PolygonDrawMode mode) override;
        void drawPoints(const QPointF* points, int count) override;
        void drawPixmap(const QRectF& place, const QPixmap& picture, const QRectF& part) override;
        void drawImage(const QRectF& place, const QImage& picture, const QRectF& part,
                       Qt::ImageConversionFlags flags) override;
        void drawTextItem(const QPointF& place, const QTextItem& text) override;

        [[nodiscard]] QPainter& target() const { return m_target; }

    private:
        void run(svg::Command command, const QRectF& payload);
        void add(Item item);
        void draw(const QPainterPath& path, const QBrush& brush);
        [[nodiscard]] QPen pen() const;
        void take(QPainter& painter) const;
        void limit(svg::Command command, const QPainterPath& outline);
        void draw(const Part& part, const QTransform& place);
        void drawMarkers();
        void drawMasked();
        [[nodiscard]] QPainter& to() const { return m_layers.empty() ? m_target : m_layers.back()->painter; }
        [[nodiscard]] QBrush tiles(const QPainterPath& shape);

        QPainter& m_target;
        std::vector<std::unique_ptr<Layer>> m_layers;
        bool m_outlining = false;
        QPainterPath m_outline;
        Part* m_recording = nullptr;
        int m_ignored = 0;  ///< markers and patterns within one that is recorded
        std::array<Part, 4> m_parts;
        QPainterPath m_line;
        QPen m_linePen;
        QTransform m_linePlace;
    };

    mutable Engine m_engine;
};
