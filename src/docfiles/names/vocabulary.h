#pragma once

#include <QString>

/// The words of the trade in the names of received files, in the languages of those who send them. Whoever
/// gets files from another country adds its words to the table in vocabulary.cpp.
namespace vocabulary {

enum class About {
    Revision,    ///< Rev B
    Version,     ///< Version 2
    Index,       ///< Index b
    Issue,       ///< Issue 2
    State,       ///< FINAL: says nothing of what is drawn
    Draft,       ///< Not for construction: isn't to be built from
    Purpose,     ///< For construction, Layout1: says nothing of what is drawn, either
    Delivery,    ///< Transmittal 12: a folder's name says nothing of what is drawn, either
    Nameless,    ///< Scan0001: a machine has named it
    PutAway,     ///< the folder of what is no longer in force
    Remarks,     ///< Marked up: somebody has looked through it
    Checked,     ///< Approved: of what we have, somebody has sent a copy back
    Paper,       ///< Calculation: is about a drawing, whose number it may bear
    Drawing,     ///< Drawing No. A-101
    Plan,        ///< what stands behind it tells of what, or which revision
    Sheet,       ///< Sheet 2
    Count,       ///< Sheet 1 of 2
    CountApart,  ///< Feuille 1 sur 2; "01_DE_02" is a code
    Part,        ///< Option B is never a revision of Option A
    MaybePart,   ///< Section B may be one of Section A
    View,        ///< Elevation N
    Language,    ///< Contract_DE
    Copy         ///< Copy of A-101
};

/// Fits each of its words, in capitals, however accents are written; for patterns.
[[nodiscard]] const QString& anyOf(About about);
[[nodiscard]] bool isOne(const QString& word, About about);
/// The first of its words in a text, as it stands there. Else empty.
[[nodiscard]] QString wordIn(const QString& text, About about);

/// What a revision is called before its legend, whether revision, version or index; for patterns. "ISSUED"
/// isn't issue D.
[[nodiscard]] const QString& callsOfRevisions();
[[nodiscard]] const QString& callsOfIndex();
/// "REV B", "B" or "P01" as a word of its own; for patterns.
[[nodiscard]] const QString& anyRevision();

}  // namespace vocabulary
