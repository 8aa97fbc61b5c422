#include "platform/windows/pictures.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QPalette>

#include "platform/windows/theme.h"

namespace {

/// How far the picture's strongest pixel stands out from the back, 0 to 255.
int contrast(const QIcon& icon, const QColor& back) {
    const QImage image = icon.pixmap(16).toImage();
    int most = 0;
    for (int y = 0; y < image.height(); ++y)
        for (int x = 0; x < image.width(); ++x) {
            const QColor dot = image.pixelColor(x, y);
            const double far =
                std::max({std::abs(dot.red() - back.red()), std::abs(dot.green() - back.green()),
                          std::abs(dot.blue() - back.blue())});
            most = std::max(most, int(far * dot.alphaF()));
        }
    return most;
}

}  // namespace

TEST(Pictures, EveryOneCanBeSeenInLightAndDark) {
    for (const auto shade : {Theme::Shade::Light, Theme::Shade::Dark}) {
        Theme::apply(shade);
        for (const QString& key : pictures::keys())
            EXPECT_GT(contrast(pictures::icon(key), QApplication::palette().color(QPalette::Window)), 90)
                << qPrintable(key) << (Theme::isDark() ? " dark" : " light");
    }
    EXPECT_TRUE(pictures::icon("NO SUCH PICTURE").isNull());
}

TEST(PictureList, FindsByKeyAndByNumberAndKeepsTheFirstOfAKey) {
    PictureList list({"LOCK", "ADDUSER", "ADDGROUP"});
    EXPECT_FALSE(list.add("lock", pictures::icon("BIN")));
    EXPECT_TRUE(list.add("DWG", pictures::icon("DRAW")));
    EXPECT_EQ(list.count(), 4);
    EXPECT_EQ(list.number("dwg"), 4);
    EXPECT_EQ(list.key(2), "ADDUSER");
    EXPECT_TRUE(list.icon("missing").isNull());
    EXPECT_TRUE(list.icon(5).isNull());
}
