#pragma once

#include "newdataset/drawing/draughtsman.h"

/// What gives a view its scale and some life. The foot stands on the ground; lengths are those on the sheet.
namespace figures {

void tree(Draughtsman& draw, QPointF foot, double high, const QColor& leaves);
void person(Draughtsman& draw, QPointF foot, double metre, const QColor& colour);

}  // namespace figures
