#pragma once

#include "viewer/measuring.h"
#include "viewer/windows/measure_layer.h"

class DrawingView;
class QComboBox;
class QLabel;
class QSpinBox;
class ToolBar;

/// Measuring in a drawing view: distances, areas, volumes and calibration, with the unit and the decimals of
/// the file that is shown.
class MeasureTools : public QWidget {
    Q_OBJECT

public:
    explicit MeasureTools(DrawingView& view);

    /// Those of the file that is shown now.
    void setSettings(const clsRxViewSettings::Values& settings);
    /// An area, and then a distance for its height.
    void measureVolume();

Q_SIGNALS:
    /// The person has calibrated, or chosen another unit or number of decimals.
    void changed(const clsRxViewSettings::Values& settings);
    /// What to do next, or a result.
    void told(const QString& text);

private:
    enum class Step { None, Distance, Area, Calibrate, VolumeArea, VolumeHeight };

    void begin(Step step);
    void MeasureResult(const QPolygonF& points);
    void calibrate(const Ruler& ruler, const QPolygonF& line);
    void showVolume(const Ruler& ruler, double height);
    void change(const clsRxViewSettings::Values& settings);
    void showState();
    [[nodiscard]] std::optional<Ruler> ruler() const;
    [[nodiscard]] QString figure(const QPolygonF& points) const;
    [[nodiscard]] bool takesOutline() const { return m_step == Step::Area || m_step == Step::VolumeArea; }

    DrawingView& m_view;
    MeasureLayer* m_layer;
    ToolBar* m_tools;
    QComboBox* m_unit;
    QSpinBox* m_decimals;
    QLabel* m_basis;
    clsRxViewSettings::Values m_settings;
    Step m_step = Step::None;
    /// Of a volume, in square millimetres where the size is known: its height may be taken from another file.
    double m_dblArea = 0;
    bool m_areaHasSize = false;
};
