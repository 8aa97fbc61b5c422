#pragma once

#include <optional>

#include "program/received/senders.h"

/// What an office gets from outside over some months, and what becomes of it.
namespace received {

/// What the other project's drawings, and the letters about each project's, are counted from.
inline constexpr int otherProject = 10, letters = 20;

/// A state of a drawing that arrives.
struct Sent {
    enum class Name { Senders, Ours, Downloaded, Letter };
    enum class State { ForComment, Wrong, Issued };
    int drawing = 0, revision = 0;
    Name name = Name::Senders;    ///< some call a drawing as we have sent it to them; browsers add " (1)"; a
                                  ///< letter about the drawing is named after it
    QStringList types{".pdf"};    ///< or a .dwg, or both
    State state = State::Issued;  ///< a wrong one is issued, too, until somebody notices it

    /// Each of its files says this, and its type.
    [[nodiscard]] QByteArray text() const;
    /// As much of it as a file says.
    [[nodiscard]] static Sent in(const QString& file);
    /// That of a document which shows it.
    [[nodiscard]] QString status() const { return state == State::ForComment ? "REGISTERED" : "ISSUED"; }
    [[nodiscard]] bool isLaterThan(const Sent& other) const;
};

struct Parcel {
    enum class Way { Inbound, Dropped, Collected };
    QList<Sent> sent;
    Way way = Way::Inbound;
    quint64 seed = 0;               ///< of the person's decisions
    bool isOfOtherProject = false;  ///< whose drawings have the same numbers
    QString pattern;                ///< by which its files are named
    bool isLeftHalfDone = false;    ///< the rest is imported once the next one has come
};

/// What somebody does with a drawing that has come.
struct Errand {
    enum class Kind { Enter, File, Send, Archive, Delete };
    Kind kind = Kind::Enter;
    int drawing = 0;
};

struct Day {
    Parcel parcel;
    QList<Errand> errands;  ///< afterwards
};

struct Story {
    quint64 seed = 0;
    Convention convention;
    bool unpacksOver = false;  ///< each delivery into the folder of the one before
    bool isSorted = false;     ///< a folder for the .dwg files, and one for the .pdf
    QList<Day> days;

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
