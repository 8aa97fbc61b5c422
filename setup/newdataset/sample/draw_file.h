#pragma once

#include "newdataset/drawing/sheet.h"

/// What a document's file shows and how large it is on paper.
struct Drawing {
    TitleBlock title;
    QString look;  ///< which of the drawings it is: "plan", "letter" ...
    QString size = QStringLiteral("A1");
    quint32 seed = 1;
    int pages = 1;  ///< of a scan: sheets that went through the scanner together
};

/// The file's content in the format that goes with the extension: .PDF, .SVG, .DXF, .PNG, .JPG, .TXT or .TIF,
/// the last as old sheets that were scanned.
[[nodiscard]] QByteArray drawFile(const Drawing& drawing, const QString& extension);
/// An empty sheet to begin a drawing on.
[[nodiscard]] QByteArray drawBorder(const QString& size);
