#include "viewer/measuring.h"

#include <gtest/gtest.h>

#include "support/printing.h"

TEST(Measuring, GoesByTheFileUntilItIsCalibrated) {
    const QPolygonF line{{{0, 0}, {180, 240}}},
        corner{{{0, 0}, {300, 0}, {300, 300}, {150, 300}, {150, 150}, {0, 150}}};
    const struct {
        drawing::Page page;
        const char *unit, *length, *area;
    } cases[] = {
        {{{2480, 3508}, 300, {2480, 3508}}, "", "25.40 mm", "483.87 mm²"},
        {{{900, 900}, 0.0254}, "km", "0.30 km", "0.07 km²"},
        {{{900, 900}, 1}, "FT", "25.00 ft", "468.75 ft²"},
        {{{900, 900}, 0, {900, 900}}, "m", "300.00 px", "67500.00 px²"},
    };
    QLocale::setDefault(QLocale::c());
    for (const auto& one : cases) {
        const Ruler stated(one.page, 0, {.MeasureUnit = one.unit, .MeasurePrecision = 2});
        EXPECT_EQ(stated.text(stated.length(line)), one.length);
        EXPECT_EQ(stated.text(stated.area(corner), 2), one.area);
        const Ruler calibrated(one.page, 0, stated.calibrated(line, 6));
        EXPECT_NEAR(calibrated.length(line), 6, 1e-9);
        EXPECT_NEAR(calibrated.area(corner), 27, 1e-9);
    }
    EXPECT_EQ(physicalSize(cases[0].page), "210,297");
    EXPECT_EQ(physicalSize(cases[3].page), "0,0");
}

/// The sheets of a set have scales of their own.
TEST(Measuring, ACalibrationHoldsForItsPage) {
    const drawing::Page page{{900, 900}, 25.4};
    const QPolygonF line{{{0, 0}, {100, 0}}};
    clsRxViewSettings::Values settings{.MeasurePrecision = 0};
    const auto lengths = [&] {
        QStringList all;
        for (int number : {0, 1, 10}) {
            const Ruler ruler(page, number, settings);
            all += ruler.text(ruler.length(line)) + ' ' + ruler.basis();
        }
        return all.join("; ");
    };
    const auto calibrate = [&](int number, std::optional<double> length) {
        settings = Ruler(page, number, settings).calibrated(line, length);
    };
    calibrate(0, 10000);
    EXPECT_EQ(
        lengths(),
        "10000 mm Calibrated, 1:100; 100 mm This page is not calibrated; 100 mm This page is not calibrated");
    calibrate(10, 2000);
    calibrate(1, 7000);
    calibrate(1, 5000);
    EXPECT_EQ(lengths(), "10000 mm Calibrated, 1:100; 5000 mm Calibrated, 1:50; 2000 mm Calibrated, 1:20");
    calibrate(0, {});
    EXPECT_EQ(lengths(),
              "100 mm This page is not calibrated; 5000 mm Calibrated, 1:50; 2000 mm Calibrated, 1:20");

    settings.MeasureType = clsRxViewSettings::outdated;
    calibrate(0, 10000);
    EXPECT_EQ(
        lengths(),
        "10000 mm Calibrated, 1:100; 100 mm This page is not calibrated; 100 mm This page is not calibrated");
    calibrate(0, {});
    EXPECT_EQ(settings.MeasureType, clsRxViewSettings::byFile);

    settings = {.MeasurePrecision = 0, .MeasureType = clsRxViewSettings::calibrated, .Calibration = 100};
    EXPECT_EQ(lengths(), "10000 mm Calibrated, 1:100; 10000 mm Calibrated, 1:100; 10000 mm Calibrated, 1:100")
        << "an earlier version didn't keep the page";
}

TEST(Measuring, TakesOnlyLengthsThatAreNumbers) {
    QLocale::setDefault(QLocale::German);
    EXPECT_EQ(typedLength("2,5"), 2.5);
    EXPECT_EQ(typedLength(" 2.500"), 2.5);
    QLocale::setDefault(QLocale::c());
    for (const char* text : {"0", "-3", "2,500", "12 m", "inf", "nan"})
        EXPECT_FALSE(typedLength(text)) << text;
}
