#pragma once

#include <optional>

#include <QString>

/// A revision of one of our drawings.
struct KnownDrawing {
    QString number, sheet, legend;
};

/// Our drawing whose files are named by this number, without its revision, and sheet: numbers may have signs
/// that no file name can. What we send out as "J-100_01_B" is J/100/B here. Of its revisions it is one in
/// force or planned, if there is any.
[[nodiscard]] std::optional<KnownDrawing> drawingOfFiles(const QString& drawing, const QString& sheet);
