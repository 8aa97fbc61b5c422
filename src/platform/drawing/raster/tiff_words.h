#pragma once

#include <QString>

namespace drawing {

class TiffFile;

/// What a picture is that can't be shown, for people who may ask for another one.
[[nodiscard]] QString inWords(const TiffFile& file);
[[nodiscard]] QString compressionInWords(int compression);

}  // namespace drawing
