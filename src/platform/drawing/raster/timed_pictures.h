#pragma once

#include <QImage>
#include <ctime>

namespace drawing {

/// Reads small pictures that anybody may have put on the share, in the windows' thread. Some kilobytes can
/// take their library hours, or gigabytes: all that one of these reads must be done within a second.
class TimedPictures {
public:
    /// A PNG, JPEG or BMP file. Null when it is damaged, wider or higher than `widest`, or the time is over.
    [[nodiscard]] QImage read(const QByteArray& file, int widest);

private:
    std::clock_t m_taken = 0;
};

}  // namespace drawing
