#include "viewer/measuring.h"

#include <QLineF>
#include <QLocale>

#include "platform/values/values.h"

namespace {

constexpr double millimetresPerInch = 25.4;

struct Unit {
    QStringView name;
    double millimetres;
};
constexpr Unit units[] = {{u"mm", 1}, {u"cm", 10}, {u"m", 1000}, {u"km", 1e6}, {u"in", 25.4}, {u"ft", 304.8}};

const Unit& unitNamed(const QString& name) {
    for (const Unit& unit : units)
        if (values::same(unit.name, name)) return unit;
    return units[0];
}

double lengthOf(const QPolygonF& points) {
    double sum = 0;
    for (qsizetype n = 1; n < points.size(); ++n) sum += QLineF(points[n - 1], points[n]).length();
    return sum;
}

/// For each unit of a page; 0 where the file doesn't say.
double statedMillimetres(const drawing::Page& page) {
    return page.perInch > 0 ? millimetresPerInch / page.perInch : 0;
}

/// What a calibration multiplies.
double uncalibrated(const drawing::Page& page) {
    return page.perInch > 0 ? statedMillimetres(page) : 1;
}

QStringList calibratedPages(const clsRxViewSettings::Values& settings) {
    if (settings.MeasureType != clsRxViewSettings::calibrated) return {};
    return settings.CalibratedPages.split(' ', Qt::SkipEmptyParts);
}

/// Of the page whose part of CalibratedPages begins so; 0 if it isn't calibrated.
double calibrationOf(const QString& entry, const clsRxViewSettings::Values& settings) {
    if (settings.MeasureType != clsRxViewSettings::calibrated) return 0;
    if (settings.CalibratedPages.isEmpty()) return settings.Calibration;
    for (const QString& page : calibratedPages(settings))
        if (page.startsWith(entry)) return page.mid(entry.size()).toDouble();
    return 0;
}

QLocale withoutGroups() {
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator | QLocale::RejectGroupSeparator);
    return locale;
}

}  // namespace

QStringList measureUnits() {
    QStringList names;
    for (const Unit& unit : units) names.append(unit.name.toString());
    return names;
}

Ruler::Ruler(const drawing::Page& page, int number, const clsRxViewSettings::Values& settings)
    : m_page(page),
      m_settings(settings),
      m_entry(QString::number(number + 1) + '='),
      m_calibration(calibrationOf(m_entry, settings)),
      m_millimetres(isCalibrated() ? uncalibrated(page) * m_calibration : statedMillimetres(page)) {}

QString Ruler::chosenUnit() const {
    return unitNamed(m_settings.MeasureUnit).name.toString();
}

QString Ruler::unit() const {
    return knowsSize() ? chosenUnit() : m_page.pixels.isEmpty() ? "units" : "px";
}

double Ruler::unitLength() const {
    return knowsSize() ? unitNamed(m_settings.MeasureUnit).millimetres : 1;
}

double Ruler::length(const QPolygonF& points) const {
    return lengthOf(points) * perPageUnit();
}

double Ruler::area(const QPolygonF& points) const {
    double twice = 0;
    for (qsizetype n = 2; n < points.size(); ++n) {
        const QPointF one = points[n - 1] - points[0], other = points[n] - points[0];
        twice += one.x() * other.y() - one.y() * other.x();
    }
    return std::abs(twice) / 2 * perPageUnit() * perPageUnit();
}

QString Ruler::text(double value, int power) const {
    const int decimals = std::clamp(m_settings.MeasurePrecision, 0, mostDecimals);
    return withoutGroups().toString(value, 'f', decimals) + ' ' + unit() +
           (power == 2 ? QStringLiteral("\u00B2") : QString());
}

QString Ruler::basis() const {
    if (m_settings.MeasureType == clsRxViewSettings::outdated) return "File changed: calibrate again";
    if (isLeftOut()) return "This page is not calibrated";
    if (!isCalibrated()) return knowsSize() ? "Not calibrated" : "Size unknown: calibrate";
    if (m_page.perInch <= 0) return "Calibrated";
    const double scale = m_calibration;
    const QString figure = withoutGroups().toString(std::max(scale, 1 / scale), 'g', 5);
    return "Calibrated, " + (scale >= 1 ? "1:" + figure : figure + ":1");
}

clsRxViewSettings::Values Ruler::calibrated(const QPolygonF& line, std::optional<double> trueLength) const {
    clsRxViewSettings::Values settings = m_settings;
    QStringList pages = calibratedPages(settings);
    pages.removeIf([this](const QString& page) { return page.startsWith(m_entry); });
    if (trueLength) {
        settings.Calibration = *trueLength * unitNamed(settings.MeasureUnit).millimetres /
                               (lengthOf(line) * uncalibrated(m_page));
        pages += m_entry + QString::number(settings.Calibration, 'g', 15);
    }
    settings.CalibratedPages = pages.join(' ');
    settings.MeasureType = pages.isEmpty() ? clsRxViewSettings::byFile : clsRxViewSettings::calibrated;
    return settings;
}

std::optional<double> typedLength(const QString& text) {
    bool read = false;
    double length = withoutGroups().toDouble(text.trimmed(), &read);
    if (!read) length = text.toDouble(&read);
    return read && length > 0 && std::isfinite(length) ? std::optional(length) : std::nullopt;
}

QString numberText(double value) {
    return withoutGroups().toString(value, 'g', 15);
}

QString volumeText(double area, double height) {
    return QStringList{"Volume Calculation",
                       "",
                       "Area       :" + numberText(area),
                       "Height     :" + numberText(height),
                       "           --------------",
                       "Volume     :" + numberText(area * height)}
        .join("\r\n");
}

QString physicalSize(const drawing::Page& page) {
    const QSizeF size = page.size * statedMillimetres(page);
    return QString::number(values::roundHalfEven(size.width()), 'f', 0) + ',' +
           QString::number(values::roundHalfEven(size.height()), 'f', 0);
}
