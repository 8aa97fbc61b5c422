#pragma once

#include "program/life/step.h"

namespace life {

/// What the checks know of a step that has been played.
struct Played {
    const State &before, &after;
    const Step& step;
    Outcome outcome;
    /// The revisions that were in force at some time, by register number and sheet.
    const QSet<QString>& everInForce;
    /// What somebody has replaced or dropped on purpose, in this step or an earlier one.
    const QSet<QByteArray>& givenUp;
};

/// A rule that holds after every step of every history.
struct Check {
    const char* name;
    /// What is wrong, in a sentence for each fault.
    QStringList (*run)(const Played&);
};
[[nodiscard]] const QList<Check>& allChecks();
[[nodiscard]] QList<Check> checksOnRevisions();
[[nodiscard]] QList<Check> checksOnFiles();

/// "BR-1001-A Sht. 01 (ISSUED, "A", MAIN)"
[[nodiscard]] QString described(const DocRecord& document);
/// Whether a document is as it was. There are several ways to say that nobody uses it.
[[nodiscard]] bool isSame(DocRecord one, const DocRecord* other, bool marksCount = true);

/// Adds what is in force to the revisions that were so at some time.
void noteInForce(QSet<QString>& everInForce, const State& state);

}  // namespace life
