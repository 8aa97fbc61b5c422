#pragma once

#include <QByteArray>

/// docs/guide, with its pictures, as the PDF file that Help opens.
[[nodiscard]] QByteArray userGuide();
/// Whether a file is that of this version or an earlier one, and not a site's own.
[[nodiscard]] bool isUserGuide(const QByteArray& file);
