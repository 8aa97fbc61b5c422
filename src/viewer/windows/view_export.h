#pragma once

#include <QString>

class DocumentView;

/// Copying and saving what a view shows, with its markups and a caption in rich text. Each tells its own
/// failures, and gives a few words on what it has done: none when it has done nothing.

/// SVG or PDF. What the reader has only as dots (a scan, a PDF document, a comparison) goes into it as a
/// picture.
[[nodiscard]] QString SaveToVectorFile(DocumentView& view, const QString& caption);
/// PNG or TIFF.
[[nodiscard]] QString SaveToImageFile(DocumentView& view, const QString& caption);
[[nodiscard]] QString copyMetafile(DocumentView& view, const QString& caption);
[[nodiscard]] QString copyBitMap(DocumentView& view, const QString& caption);
