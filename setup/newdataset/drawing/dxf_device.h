#pragma once

#include <QPaintDevice>
#include <QPainter>
#include <memory>

/// What is painted on it becomes a drawing file of lines, circles and texts, as a drawing program would have
/// it: in real measure, on layers, tints left out.
class DxfDevice : public QPaintDevice {
public:
    /// Measures are those of the sheet, in millimetres; the drawing is larger by the scale.
    DxfDevice(const QSizeF& sheet, double scale);
    ~DxfDevice() override;

    [[nodiscard]] QPaintEngine* paintEngine() const override;
    /// The file, once nobody paints any more.
    [[nodiscard]] QByteArray file() const;

protected:
    [[nodiscard]] int metric(PaintDeviceMetric metric) const override;

private:
    friend class DxfGroup;
    class Engine;
    const std::unique_ptr<Engine> m_engine;
    QSizeF m_sheet;
};

/// What is painted while it lives belongs together. Other devices don't care.
class DxfGroup {
public:
    /// A block on a layer of its own.
    DxfGroup(QPainter& painter, const QString& name);
    /// A dimension between two points; the third one lies on its line.
    DxfGroup(QPainter& painter, QPointF from, QPointF to, QPointF line, const QString& figure);
    ~DxfGroup();
    DxfGroup(const DxfGroup&) = delete;
    DxfGroup& operator=(const DxfGroup&) = delete;

private:
    DxfDevice::Engine* const m_engine;
};
