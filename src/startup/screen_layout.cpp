#include <QGuiApplication>
#include <QScreen>
#include <optional>

#include "foundation/report.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "startup/state.h"
#include "startup/workstation.h"

namespace {

QString layoutFile() {
    return glb_strLocalPath.trimmed() + "\\SCREEN.DAT";
}

bool sensible(const ScreenLayout& layout) {
    return layout.Left >= -60 && layout.Top >= -60 && layout.Width >= 500 && layout.Width <= 50000 &&
           layout.Height >= 500 && layout.Height <= 40000;
}

ScreenLayout layoutOf(const QStringList& lines) {
    const auto number = [&lines](int line) { return values::number(lines.value(line)); };
    ScreenLayout layout;
    layout.Left = values::toInt32(number(0));
    layout.Width = values::toInt32(number(1));
    layout.Top = values::toInt32(number(2));
    layout.Height = values::toInt32(number(3));
    layout.CentreX = values::toInt32(layout.Left + layout.Width / 2.0);
    layout.CentreY = values::toInt32(layout.Top + layout.Height / 2.0);
    double* const panes[] = {&layout.Pane1, &layout.Pane2, &layout.Pane3, &layout.Pane4, &layout.Pane5};
    for (int pane = 0; pane < 5; ++pane)
        // The first pane may take most of its panel, the others leave more to their neighbours.
        if (const double share = number(4 + pane); share >= 0.1 && share <= (pane == 0 ? 0.9 : 0.8))
            *panes[pane] = share;
    return layout;
}

/// Nothing when the file isn't there or holds no such numbers.
std::optional<ScreenLayout> readFile() {
    try {
        return layoutOf(files::readLines(layoutFile()));
    } catch (const Failure&) {
        return std::nullopt;
    }
}

}  // namespace

void ReadScreenLayout() {
    const ScreenLayout usual;
    const std::optional<ScreenLayout> stored = readFile();
    ScreenLayout layout = stored.value_or(usual);
    if (!stored || !sensible(layout)) {
        layout.Left = usual.Left, layout.Top = usual.Top;
        layout.Width = usual.Width, layout.Height = usual.Height;
        const QScreen* screen = QGuiApplication::primaryScreen();
        const QSize size = screen ? screen->size() : QSize();
        layout.CentreX = size.width() * 15 / 2;
        layout.CentreY = size.height() * 15 / 2;
    }
    glb_ScreenLayout = layout;
}

void SaveScreenLayout() {
    const ScreenLayout& layout = glb_ScreenLayout;
    QStringList lines;
    for (const double value :
         {double(layout.Left), double(layout.Width), double(layout.Top), double(layout.Height), layout.Pane1,
          layout.Pane2, layout.Pane3, layout.Pane4, layout.Pane5})
        lines += QString::number(value, 'g', 15);
    quietly([&] { files::writeLines(layoutFile(), lines); });
}
