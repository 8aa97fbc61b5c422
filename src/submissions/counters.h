#pragma once

#include <QString>
#include <optional>

/// The running ids of the submission database. The kinds are SUB, TRACK, ATTACH, RECEIPT, TRACKOUT, ERROR,
/// TASK, CHASE, WEBREC and RESULT, in any letter case. Failures aren't shown.

/// The next id of a kind, such as SUB42; nobody else gets the same. Empty when none could be issued.
[[nodiscard]] QString GetRecID(const QString& kind);

struct TesserCounter {
    QString prefix;
    qint64 last = 0;  ///< the number issued last
};
[[nodiscard]] std::optional<TesserCounter> GetTesserPrefix(const QString& kind);
