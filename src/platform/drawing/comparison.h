#pragma once

#include <memory>
#include <vector>

#include "platform/drawing/document.h"

namespace drawing {

struct ComparedFile {
    QString file, extension;  ///< a path on this machine
    int turned = 0;           ///< clockwise in degrees, to lie as the first does
};

struct ComparedDocument {
    std::unique_ptr<Document> document;
    int turned = 0;
};

/// Documents laid over each other, page by page, in the units of the first: what all of them have is grey, or
/// has a colour of its own where theirs differ, and the rest has the colour of the document that it is in.
/// Drawings that have an origin near them meet there; others and sheets of paper meet at their upper left
/// corners, and a smaller copy of a sheet is enlarged.
[[nodiscard]] std::unique_ptr<Document> comparisonOf(std::vector<ComparedDocument> documents);

[[nodiscard]] QColor sharedColour();
[[nodiscard]] QColor recolouredColour();
/// From 0.
[[nodiscard]] QColor comparedColour(int document);

}  // namespace drawing
