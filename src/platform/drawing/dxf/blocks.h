#pragma once

#include <functional>
#include <string_view>

namespace drawing::dxf {

/// What entities need to know about the blocks of their file.
struct Blocks {
    std::function<int(std::string_view)> number;  ///< by its name
    std::function<bool(int)> drawn;               ///< whether it has anything so far
};

}  // namespace drawing::dxf
