#pragma once

#include <qpdf/QPDFObjectHandle.hh>

/// The library that draws pages knows how strokes of a pen look, but no other lines that somebody has drawn
/// on a page with a program that leaves their look to the reader: they become such strokes, with their
/// arrowheads. False for what has no lines.
[[nodiscard]] bool becomesStrokes(QPDFObjectHandle remark);
