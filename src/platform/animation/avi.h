#pragma once

#include <QImage>
#include <QList>

/// The small animations that sites have in files: AVI with plain, run-length or JPEG pictures and without
/// sound that matters.
struct Animation {
    QList<QImage> frames;
    int interval = 100;  ///< milliseconds from one to the next
};
/// No frames when the file is no such animation.
[[nodiscard]] Animation readAnimation(const QByteArray& avi);
