#pragma once

#include "platform/drawing/dxf/lettering.h"

namespace drawing::dxf {

/// Reads in which columns a text of several lines is set, and how wide it is then. Since 2018 files tell it
/// in an object behind the text; before, in data of the program's own, with a text of its own for each
/// further column.
void readColumns(const Records& record, Tables& tables, Paragraphs& text);

}  // namespace drawing::dxf
