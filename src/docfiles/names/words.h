#pragma once

#include <QList>
#include <QString>

#include <initializer_list>

/// The words of a received file's name, and what each means by itself. Where it stands decides the rest.

enum class Meaning {
    Day,       ///< 20260328, 2026-03-28, 2026-03, 28.03.26
    Section,   ///< A-A
    Revised,   ///< RevB, Rev02, IndB, Ind0
    Revision,  ///< Rev: the next word is one
    Version,   ///< Version: so are the next figures
    Index,     ///< Index: so are the next letter or figures
    Stage,     ///< P03, C01, v2
    Purpose,   ///< S2: what a revision may be used for; A1: the paper
    Part,      ///< GF, L2, NE, LH: the floor or side of a house, the hand of a door; B in Block B; a language
    Letter,    ///< B
    Figures,   ///< 02, 1.01
    Code,      ///< A101, A1.01, 1001, and the figures of E-02 or ARC 01
    Sheet,     ///< Sheet: the next word belongs to the number
    Title,     ///< Plan; Layout1, as CAD programs call a plot whose sheet nobody has named
    Layout,    ///< Layout2: a further sheet
    Other
};

struct Word {
    QString signs;  ///< between the word before and this one
    QString text;
    QString closing;  ///< the end of its bracket
    Meaning meaning = Meaning::Other;

    [[nodiscard]] bool is(std::initializer_list<Meaning> any) const;
    /// What stands behind it tells of what, or which revision.
    [[nodiscard]] bool isPlan() const;
    /// "FINAL" and "ISSUED" say nothing of what is drawn.
    [[nodiscard]] bool tellsState() const;
    /// "Contract 2_DE" and "Contract 2_FR" are two documents.
    [[nodiscard]] bool isLanguage() const;
    [[nodiscard]] bool isInBrackets() const { return signs.contains('(') || signs.contains('['); }
    /// As in "A-101_B", and not "A-101 B" or "A-101_(B)".
    [[nodiscard]] bool isJoined() const {
        return !isInBrackets() && (signs.contains('-') || signs.contains('_'));
    }
};

/// "Sheet 1 of 2" is the same one when there are three.
[[nodiscard]] QString withoutCountOfSheets(const QString& name);

/// Of a name in capitals.
[[nodiscard]] QList<Word> wordsOf(const QString& name);
[[nodiscard]] QString joined(const QList<Word>& words);

/// With how many words a drawing's number ends: "A-101", "1234-A-101" or "26-014 A 101", whatever follows.
/// None when they tell only the job, as "1234" and "26-014" do, or begin with a title, as "Pump P-101" does.
[[nodiscard]] qsizetype sizeOfNumber(const QList<Word>& words);
