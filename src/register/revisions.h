#pragma once

#include <QStringList>

#include <compare>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// How a document's revisions go on: what its approval says, else the rule of its drawing register.

struct NextRevision {
    QString legend;  ///< empty when there is no way to tell
    qint16 number = 0;
};
/// A document that names no register is guessed at, and the person is told.
[[nodiscard]] NextRevision GetNextRevision(const DocRecord& document);

/// How many letters at the end of a number are its revision legend: none when it doesn't end in it.
[[nodiscard]] qsizetype legendAtEnd(const QString& number, const QString& legend);
/// The number that a document gets with another legend: that takes the place of the one at the end, or else
/// follows after a slash.
[[nodiscard]] QString numberAt(const QString& number, const QString& before, const QString& legend);

/// The legend with which drawings of a register begin.
[[nodiscard]] QString GetRegisterFirstRev(const QString& drawingRegister);
/// The legend after another one in a drawing register. Registers count, go through the letters, or have a
/// list of their own.
[[nodiscard]] QString GetRegisterNextRev(const QString& drawingRegister, const QString& legend);
/// From the register's own list; empty when it has none, or the legend doesn't stand there or stands last.
[[nodiscard]] QString ReadRevSequence(const QString& drawingRegister, const QString& legend);

/// Tells which of two revisions of a drawing is the later one. It goes by the list of their drawing register,
/// if both stand there, else by number (9 before 10, P9 before P10) or letters (Z before AA).
class RevisionOrder {
public:
    explicit RevisionOrder(const QString& drawingRegister);

    /// For a legend that comes from outside. A letter and a number are unordered, and so are P2 and C1:
    /// nobody can tell.
    [[nodiscard]] std::partial_ordering legends(const QString& one, const QString& other) const;
    /// For two rows of ours, which also say how many revisions there were before.
    [[nodiscard]] std::partial_ordering revisions(const DocRecord& one, const DocRecord& other) const;
    /// Whether the second is certainly the later one: by the list, or because both count in the same way.
    [[nodiscard]] bool goesOnFrom(const QString& first, const QString& second) const;

private:
    QStringList m_listed;  // in capitals
};

/// Of several rows that are revisions of one sheet.
[[nodiscard]] const DocRecord& latestOf(const QList<DocRecord>& revisions);

/// The revision that a document under change is to replace, if the main register has it.
[[nodiscard]] std::optional<DocRecord> previousVersionOf(const DocRecord& document);
/// The other revisions of its sheet, as far as their numbers tell that they belong together. Of their rows
/// they have what tells revisions apart.
[[nodiscard]] QList<DocRecord> otherRevisionsOf(const DocRecord& document);
/// Those that are in force, or were so until somebody archived them.
[[nodiscard]] QList<DocRecord> othersEverInForce(const DocRecord& document);
/// The one that is in force.
[[nodiscard]] std::optional<DocRecord> otherInForce(const DocRecord& document);
/// The latest one of those that the archive has, if none of them is in force any more: somebody has archived
/// it, or deleted the next one. Some offices issue nothing that they receive: the latest of all, then.
[[nodiscard]] std::optional<DocRecord> lastInForce(const DocRecord& document);
/// For many documents that the main register doesn't have any more: the revision that has replaced each. Some
/// offices issue nothing that they receive.
[[nodiscard]] QList<std::optional<DocKey>> replacementsOf(const QList<DocKey>& gone);
/// What has become of a document that its register had and doesn't have any more, to be read after its name:
/// mostly a colleague has issued its next revision.
[[nodiscard]] QString whatBecameOf(const DocKey& gone);
/// A document that was selected some time ago, as its register has it now. One that isn't there any more is a
/// Failure that says what became of it: what is done to it would never reach its next revision. So is another
/// document that has got its number.
DocRecord requireStillThere(const DocRecord& selected);
/// The one that gives way when a document comes in force. A draft that it was made from gives way only if
/// nothing is in force.
[[nodiscard]] std::optional<DocRecord> replacedByIssue(const DocRecord& document);
/// The revision that was made from a document and is to replace it.
[[nodiscard]] std::optional<DocRecord> nextVersionOf(const DocRecord& document);
/// The status of a document that comes in force: ISSUED, or ISSUED_ when its next revision is under way
/// already.
[[nodiscard]] QString statusInForce(const DocRecord& document);
