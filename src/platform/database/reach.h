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

/// What was sent to be stored has got no answer: it may be stored although it failed.
void leftInDoubt();
/// Whether that has happened since this object was made. Then nothing is taken away that a row may name.
class Doubt {
public:
    explicit operator bool() const;

private:
    const int m_before = times();
    [[nodiscard]] static int times();
};

}  // namespace database
