#pragma once

#include <QStringList>

#include "program/life/chance.h"

/// Offices that send drawings, and how each of them names its files.
namespace received {

struct Convention {
    /// {n} is the drawing's number, {k} a small one, {l} its level, {f} its floor, {w} its side, {p} its
    /// sheet, {c} how many there are, {t} its title, {r} the revision, {s} what that may be used for, {x} the
    /// transmittal, {d} and {D} the day.
    QString pattern;
    QString legends;          ///< of the revisions, in their order; "." for none
    QString registered = {};  ///< the number in a side file that some of the files have
    bool isHinted = false;    ///< that one is a revision is only said in the list of a delivery

    [[nodiscard]] QString legend(int revision) const;
    [[nodiscard]] int revisions() const;
    /// Whether anybody can tell the older of two revisions: each office has its own order of P02 and C01.
    [[nodiscard]] bool tellsOlder() const;
    /// Whether the files of two revisions, or of a draft and what becomes of it, can be told apart in any
    /// order.
    [[nodiscard]] bool tellsStates() const;
    /// What somebody else there may write for the same drawings.
    [[nodiscard]] QStringList otherPatterns() const;
};
[[nodiscard]] const QList<Convention>& conventions();

/// A drawing as its sender knows it.
struct Drawing {
    int number = 0;
    QString level, sheet, title;
};
[[nodiscard]] QList<Drawing> drawingsOf(const Convention& convention, life::Chance& chance);

/// A pattern with what a revision of the drawing has in its places. Revisions count from 0.
[[nodiscard]] QString filled(QString pattern, const Convention& convention, const Drawing& drawing,
                             int revision);

}  // namespace received
