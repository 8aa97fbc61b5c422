#pragma once

#include <QString>

/// Programs of this system are started with values in groups, such as
/// "[SELECT_BC_ID=12/345][USERNAME=SMITH]".

/// The value of a group; empty when there is none. A group without its closing bracket is reported.
[[nodiscard]] QString GetRunValue(const QString& line, const QString& key);
