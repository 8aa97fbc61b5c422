#pragma once

#include <QColor>
#include <QString>
#include <optional>

namespace svg {

/// The parts of a text between separators, apart from those within brackets or quotes.
[[nodiscard]] QStringList partsOf(const QString& text, QChar separator);
/// A colour in any form that style sheets have for it; nothing for what isn't understood.
[[nodiscard]] std::optional<QColor> colour(const QString& text);

}  // namespace svg
