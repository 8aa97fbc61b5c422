#pragma once

#include <QDateTime>

/// Where summer time begins at midnight, that day has no 00:00: it begins later. Dates without a time are
/// stored and shown as 00:00 all the same, so that they mean one thing everywhere.
namespace values {

/// The time that is written so; one that the day hasn't is its begin.
[[nodiscard]] inline QDateTime at(QDate day, QTime time) {
    const QDateTime when(day, time);
    return when.isValid() || !day.isValid() || !time.isValid() ? when : day.startOfDay();
}

/// As it is written: 00:00 for the begin of any day.
[[nodiscard]] inline QTime writtenTime(const QDateTime& when) {
    constexpr int latestBegin = 3;  // in the morning; the others needn't be asked
    const QTime time = when.time();
    const bool mayBegin = time.hour() <= latestBegin && time != QTime(0, 0);
    return mayBegin && when == when.date().startOfDay() ? QTime(0, 0) : time;
}

}  // namespace values
