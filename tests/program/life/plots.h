#pragma once

#include <QByteArray>

#include "register/doc_record.h"

namespace life {

/// What a drawing's .PDF holds: it says itself which state of the drawing it shows.
[[nodiscard]] QByteArray asPlotted(const QByteArray& drawing);
/// The same once somebody has written on it, or another one with remarks alone.
[[nodiscard]] QByteArray withRemarks(const QByteArray& plot);
[[nodiscard]] bool hasRemarks(const QByteArray& plot);

/// What a plot shows, or what else a file holds.
[[nodiscard]] QByteArray drawingIn(const QByteArray& content);

/// A drawing as somebody gets it, with the .PDF beside it, if there is one.
struct Plotted {
    QByteArray drawing, plot;
    QString type{};  ///< of the drawing's file
    [[nodiscard]] bool isMisleading() const;
};
[[nodiscard]] Plotted plottedAt(const DocRecord& document);

}  // namespace life
