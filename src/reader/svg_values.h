#pragma once

#include <QRectF>
#include <QXmlStreamAttributes>
#include <optional>

/// The values of attributes in SVG files.
namespace svg {

[[nodiscard]] QString valueOf(const QXmlStreamAttributes& attributes, const char* name);
/// What an element refers to, however the file calls that attribute.
[[nodiscard]] QString linkOf(const QXmlStreamAttributes& attributes);
/// In pixels, or in parts of what 100 % are.
[[nodiscard]] double length(const QString& text, double whole = 1, double fontSize = 16,
                            double otherwise = 0);
/// What moves and turns an element, as attributes have it, from the form that styles have. Nothing if it
/// isn't understood.
[[nodiscard]] std::optional<QString> transform(const QString& style, const QSizeF& viewport, double fontSize);
/// The values of a list.
[[nodiscard]] QStringList listed(const QString& text);
/// A path's data, with a length for the dots in it, such as "M9 9L9 9". The library leaves them out: 1.5 in
/// letters that are drawn with strokes would be 15.
[[nodiscard]] QString withDots(QString path);
[[nodiscard]] QRectF viewBox(const QXmlStreamAttributes& attributes);
/// The transformation by which the view box of an element fills a place.
[[nodiscard]] QString fitting(const QXmlStreamAttributes& attributes, const QSizeF& room);

}  // namespace svg
