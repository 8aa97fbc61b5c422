#pragma once

#include <QByteArray>

/// docs/guide, with its pictures, as the PDF file that Help opens.
[[nodiscard]] QByteArray userGuide();
