#pragma once

#include <QImage>
#include <QList>

/// A TIFF file as large scanners write it: sheets of one bit a pixel (set where there is ink), each
/// compressed as a fax in one piece.
[[nodiscard]] QByteArray scanFile(const QList<QImage>& sheets);
