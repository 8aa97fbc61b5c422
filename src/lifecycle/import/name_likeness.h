#pragma once

#include <QStringList>

/// How alike the names of received files are, whatever their revisions. Nothing here asks a register.

struct NameParts {
    QStringList parts;  ///< figures and words, whatever stands between them
    QString days;
};

/// A letter behind figures may be a revision: "SK01A", "103-A North elevation". So are v1.1 and P01.02,
/// with the purpose before it. "Plan +1" is another floor than "Plan -1".
[[nodiscard]] NameParts readName(QString text);
[[nodiscard]] NameParts withoutAccents(NameParts name);
[[nodiscard]] bool isFigures(const QString& part);

/// "CCAP V2", "SK01 Beam" and "2231 A-103 Plan" are "CCAP", "SK01" and "A-103 Plan" with something added, but
/// "Design and access statement" is no "Access statement". Gives how many parts stand before that, and one
/// more.
[[nodiscard]] qsizetype likeness(const NameParts& one, const NameParts& other);

/// "Plan 02", "Details P02", "101 B" and "Plan 2026-03-12" may follow "Plan 01", "Details P01", "101 A" and
/// "Plan 2026-03-05", or be others. SK02 is another one than SK01.
[[nodiscard]] bool mayFollow(const NameParts& one, const NameParts& other);

/// "TWR-SD-01" and "0412_Plan R02" may follow "SD-01" and "Plan R01": their sender has put a code before his
/// numbers, as a job has been split, for example.
[[nodiscard]] bool mayFollowBehindCode(const NameParts& one, const NameParts& other);

/// "A" and "101", by which the drawing is known in "A-101 Roof", "A101", "1234-A-101" and "Quay House A-101".
/// Nothing where a name has further figures: these tell others apart.
[[nodiscard]] QStringList numberIn(const QStringList& parts);

/// With what the number in a name begins, "A-101" of "A-101_Roof".
[[nodiscard]] QString codeIn(const QString& file);

[[nodiscard]] bool beginsWithCode(const QString& file, const QString& code);

/// What stands behind that whatever the revision, "ROOF" of "A-101_B_Roof" and "A-101 Roof Rev C 20260328".
[[nodiscard]] QString titleIn(const QString& file);

/// "2" of "A-101 Sheet 2 Rev B" and "A-101_B_2 of 3". Empty for a name that tells none.
[[nodiscard]] QString sheetIn(const QString& file);

/// "SHEET 2", "LAYOUT2", "DETAIL 3" and "GF" tell another drawing. "DOOR SCHEDULE LEVEL 2" is a title.
[[nodiscard]] bool isOneOfSeveral(const QString& title);

/// "03 ROOF" is another drawing than "01 PLAN", but may follow "02 ROOF".
[[nodiscard]] bool areOthers(const QString& title, const QString& other);

/// Left and right, north and south, sections A and B or trusses T1 and T2 are two drawings, though each sign
/// could be a revision. "Section_P02" and "A-101 Section_B" are revisions, and "Pile_P02" is another pile.
[[nodiscard]] bool areOtherParts(const QString& file, const QString& other);

/// Whether a name has a revision without doubt, as "A-101_B" and "Plan Rev 02". "02" of "ISO-1001-02" may as
/// well be the end of its number.
[[nodiscard]] bool tellsRevisionPlainly(const QString& file);

/// "Scan0001", "image001" and "Scan from site" say nothing of what is in them: the next one of that name is
/// another document.
[[nodiscard]] bool isNamedByMachine(const QString& file);

/// The words that tell of what a title is, if none of them is known: "WELD MAP" isn't "Steel frame". Some are
/// shortened, as "Elev." for "Elevations".
[[nodiscard]] QString wordsUnlike(const QString& title, const QString& known);
