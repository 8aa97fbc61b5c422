#pragma once

#include "platform/drawing/dxf/pen.h"

/// The signs of machine drawings: diameter, depth, flatness. Files write them as letters of faces that only
/// drawing programs have, so they are drawn with lines.
namespace drawing::dxf {

/// How wide the sign is that a letter stands for, in heights of a capital; 0 for the letters that stand for
/// themselves.
[[nodiscard]] double signWidth(QChar letter);
/// The directions are as long as a capital is wide and high.
void drawSign(QChar letter, Pen& pen, QPointF middle, QPointF along, QPointF up);

/// A text in a face of signs.
void drawSigns(const Lettering& text, Pen& pen, QPointF start, QPointF along, QPointF up);

}  // namespace drawing::dxf
