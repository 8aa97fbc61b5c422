#pragma once

#include <QStringList>

/// Histories of a building authority: what applicants send, what its officers do with that, and what the
/// public gets to see.
namespace authority {

struct Turn {
    int deed = 0;  ///< its place among all
    quint64 seed = 0;
};

struct Story {
    quint64 seed = 0;
    QList<Turn> turns;

    [[nodiscard]] static Story of(quint64 seed);
};

struct Outcome {
    QString fault;  ///< empty when all is as it should be
    QStringList told;
};
[[nodiscard]] Outcome play(const Story& story);

/// As little of it as shows a fault that begins alike.
[[nodiscard]] Story shortened(const Story& story, const QString& fault);

}  // namespace authority
