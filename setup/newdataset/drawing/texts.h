#pragma once

#include "newdataset/drawing/sheet.h"

/// Documents that were typed as plain text. The same title and dice always give the same one.
namespace texts {

[[nodiscard]] QString siteDiary(const TitleBlock& title, Dice& dice);
[[nodiscard]] QString transmittalNote(const TitleBlock& title, Dice& dice);

}  // namespace texts
