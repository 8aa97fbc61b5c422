#include "platform/windows/theme.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QScopeGuard>
#include <QStyle>

TEST(Theme, TheFontHasTheSizeThatIsSetOnTheSystem) {
    const auto back = qScopeGuard([font = QApplication::font(), palette = QApplication::palette(),
                                   style = QApplication::style()->name()] {
        QApplication::setStyle(style);
        QApplication::setPalette(palette);
        QApplication::setFont(font);
    });
    const std::pair<QFont, double> cases[] = {
        {QFont("Sans Serif", 9), 10}, {QFont("Sans Serif", 14), 14}, {QFont("Noto Sans", 9), 9}};
    for (const auto& [given, size] : cases) {
        QApplication::setFont(given);
        for (int time = 0; time < 2; ++time) {
            Theme::apply(Theme::Shade::Light);
            EXPECT_EQ(QApplication::font().pointSizeF(), size);
        }
    }
}
