#pragma once

#include "platform/database/error.h"

namespace database {

/// How the description of every failure begins whose reason is that a server or a share doesn't answer.
inline const QString outOfReach = QStringLiteral("The database can't be reached. ");

[[nodiscard]] inline Error unreachable(const QString& reason, QList<Report> reports = {}) {
    return {errors::pathNotValid, outOfReach + reason, std::move(reports)};
}
[[nodiscard]] inline bool isUnreachable(const Failure& failure) {
    return failure.description().contains(outOfReach);
}
/// The description without that beginning, for a message that is shown whatever was told before.
[[nodiscard]] inline QString reasonOf(const Failure& failure) {
    return QString(failure.description()).remove(outOfReach);
}

/// A shared database has answered.
void reached();
/// How often that was. Whoever has told that none answers knows by it whether that may still be so.
[[nodiscard]] int timesReached();

}  // namespace database
