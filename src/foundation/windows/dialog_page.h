#pragma once

#include <QList>

class Banner;
class QPushButton;
class QWidget;

/// The page of a small window: a banner, what the window is about, and its buttons at the bottom right.
[[nodiscard]] QWidget* dialogPage(Banner* banner, QWidget* content, const QList<QPushButton*>& buttons);
