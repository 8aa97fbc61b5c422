#pragma once

#include <QImage>

/// Makes everything that is drawn on white paper black, however pale or coloured it is, and the paper the
/// background. On a dark background the ink is white.
void makeMonochrome(QImage& picture, const QColor& background);
