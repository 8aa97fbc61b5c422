#pragma once

#include "program/life/checks.h"

namespace life {

/// One step of a history. Who does what is drawn when it is played first, and stays the same from then on.
struct PlannedStep {
    quint64 seed = 0;
    QString person{}, deed{};
    int pause = 0;           ///< seconds
    QSet<QString> sheets{};  ///< that he is busy with, if he can do it to one of them
    bool atSecondComputer = false;
    bool isInterrupted = false;  ///< a colleague does something before this person has answered
};

struct History {
    quint64 seed = 0;  ///< of the office
    QList<PlannedStep> steps;
    Among among = Among::Ourselves;
    QDateTime begins = QDateTime::currentDateTime();
    std::optional<bool> onServer{};  ///< the office's tables, if the seed doesn't decide

    [[nodiscard]] static History of(quint64 seed, int steps);
};

struct Fault {
    QString check, deed;
    QString text;
    /// Whether two histories end with what seems to be the same one.
    [[nodiscard]] bool isLike(const Fault& other) const { return check == other.check && deed == other.deed; }
};

/// Plays a history until a check fails. Says in sentences what was done.
struct Playing {
    std::optional<Fault> fault;
    int played = 0;  ///< steps
    QString story;
    State end;
};
Playing play(History& history);

/// The first rule that a step has broken.
[[nodiscard]] std::optional<Fault> faultOf(const Played& played, const QString& deed,
                                           const QList<Check>& checks = allChecks());

/// Leaves out whatever steps a fault doesn't need.
[[nodiscard]] History shortened(const History& history, const Fault& fault);

}  // namespace life
