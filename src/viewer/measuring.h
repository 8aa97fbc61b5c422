#pragma once

#include <QPolygonF>
#include <QStringList>
#include <cmath>

#include "platform/drawing/document.h"
#include "viewer/file_settings.h"

/// The units that people can measure in.
[[nodiscard]] QStringList measureUnits();

/// Turns lengths on a page into true ones: by the size that the file says it has, until the page is
/// calibrated.
class Ruler {
public:
    static constexpr int mostDecimals = 8;

    /// The number of the page counts from 0.
    Ruler(const drawing::Page& page, int number, const clsRxViewSettings::Values& settings);

    /// False for a page that says no size and isn't calibrated: it is measured in its own units.
    [[nodiscard]] bool knowsSize() const { return m_millimetres > 0; }
    /// Whether other pages of the file are calibrated, and not this one.
    [[nodiscard]] bool isLeftOut() const {
        return !isCalibrated() && m_settings.MeasureType == clsRxViewSettings::calibrated;
    }
    [[nodiscard]] QString unit() const;
    /// How many millimetres that is; 1 where the size isn't known.
    [[nodiscard]] double unitLength() const;
    [[nodiscard]] double length(const QPolygonF& points) const;
    /// Of the outline, closed.
    [[nodiscard]] double area(const QPolygonF& points) const;
    /// With its unit, raised to a power, in the person's way of writing numbers.
    [[nodiscard]] QString text(double value, int power = 1) const;
    /// What the figures rest on.
    [[nodiscard]] QString basis() const;

    /// The settings with which a line has a true length, given in chosenUnit(). Without one, this page is no
    /// longer calibrated.
    [[nodiscard]] clsRxViewSettings::Values calibrated(const QPolygonF& line,
                                                       std::optional<double> trueLength) const;
    [[nodiscard]] QString chosenUnit() const;

private:
    [[nodiscard]] bool isCalibrated() const { return m_calibration > 0 && std::isfinite(m_calibration); }
    [[nodiscard]] double perPageUnit() const { return knowsSize() ? m_millimetres / unitLength() : 1; }

    drawing::Page m_page;
    clsRxViewSettings::Values m_settings;
    QString m_entry;       ///< begins this page's part of CalibratedPages
    double m_calibration;  ///< of this page; 0 for none
    double m_millimetres;  ///< true ones, for each unit of the page; 0 where that isn't known
};

/// A length that somebody has typed, with a point or the person's decimal sign; nothing unless it is above 0.
[[nodiscard]] std::optional<double> typedLength(const QString& text);
/// A number as the person writes it, without marks between the thousands.
[[nodiscard]] QString numberText(double value);
[[nodiscard]] QString volumeText(double area, double height);
/// "210,297": millimetres across and down, 0 where the file says no size.
[[nodiscard]] QString physicalSize(const drawing::Page& page);
