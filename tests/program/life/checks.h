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
/// Fewer hold while others meddle with the share, and fewer still of what these do themselves.
[[nodiscard]] const QList<Check>& checksAmong(Among others, bool isTheirDeed);
[[nodiscard]] QList<Check> checksOnRevisions();
[[nodiscard]] QList<Check> checksOnLinks();
[[nodiscard]] QList<Check> checksOnFiles();
[[nodiscard]] QList<Check> checksOnContents();
[[nodiscard]] QList<Check> checksOnSecrets();
[[nodiscard]] QList<Check> checksOnCareless();
[[nodiscard]] QList<Check> checksOnSpies();

/// "BR-1001-A Sht. 01 (ISSUED, "A", MAIN)"
[[nodiscard]] QString described(const DocRecord& document);
/// Whether a document is as it was. There are several ways to say that nobody uses it.
[[nodiscard]] bool isSame(DocRecord one, const DocRecord* other, bool marksCount = true);

/// The same document after the step: perhaps archived, or under the number that an approval has given it.
/// Then somebody else's may have the old one.
[[nodiscard]] const DocRecord* successorOf(const DocRecord& document, const State& after);

/// Adds what is in force to the revisions that were so at some time.
void noteInForce(QSet<QString>& everInForce, const State& state);

}  // namespace life
