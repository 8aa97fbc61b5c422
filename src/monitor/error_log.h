#pragma once

#include <functional>

#include "platform/values/failure.h"

/// A failure as the monitor tells and logs it.
struct ErrorTexts {
    QString date, time, value, description, procedure;

    /// With the present date and time.
    [[nodiscard]] static ErrorTexts of(const Failure& failure, const QString& procedure);
};
using ErrorEvent = std::function<void(const ErrorTexts&)>;

/// Runs a member of a class that reports its failures by an event and then gives a plain result.
template <typename Result, typename Work>
Result reporting(const ErrorEvent& event, const QString& procedure, Result plain, Work work) {
    try {
        return work();
    } catch (const Failure& failure) {
        if (event) event(ErrorTexts::of(failure, procedure));
        return plain;
    }
}

/// Error.log beside the program. Nothing here shows or throws anything.
class CErrorLog {
public:
    bool WriteError(const ErrorTexts& error) const;
    bool Delete() const;
    [[nodiscard]] QString LogFilePath() const;
};

void LogRoutineError(const QString& procedure, const Failure& failure);

/// Where an item begins that stands in the middle of its container; with clipping, never before it.
[[nodiscard]] qint32 CentreCoordinate(qint32 container, qint32 item, bool clip);
