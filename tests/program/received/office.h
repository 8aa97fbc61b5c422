#pragma once

#include <memory>

#include "program/received/senders.h"

/// What an office gets from outside over some months, and what becomes of it.
namespace received {

/// A revision of a drawing that arrives.
struct Sent {
    enum class Name { Senders, Ours, Downloaded, Letter };
    int drawing = 0, revision = 0;
    Name name = Name::Senders;  ///< some call a drawing as we have sent it to them; browsers add " (1)"; a
                                ///< letter about the drawing is named after it
    bool hasModel = false;      ///< a .dwg beside the .pdf
};

struct Parcel {
    enum class Way { Inbound, Dropped, Collected };
    QList<Sent> sent;
    Way way = Way::Inbound;
    quint64 seed = 0;               ///< of the person's decisions
    bool isOfOtherProject = false;  ///< whose drawings have the same numbers
    QString pattern;                ///< by which its files are named
};

struct Story {
    quint64 seed = 0;
    Convention convention;
    QList<Parcel> parcels;

    [[nodiscard]] static Story of(quint64 seed, const Convention& convention);
};

struct Outcome {
    QString fault;  ///< empty when all is as it should be
    QStringList told;
};
[[nodiscard]] Outcome play(const Story& story);

/// As little of it as shows a fault that begins alike.
[[nodiscard]] Story shortened(const Story& story, const QString& fault);

}  // namespace received
