#pragma once

#include <QList>
#include <QString>

#include <initializer_list>

/// The words of a received file's name, and what each means by itself. Where it stands decides the rest.

/// What a revision is called, in patterns of capitals.
inline const QString revisionCalls = QStringLiteral(
                         "R[EÉ]V(?:ISI(?:ON|ÓN|ONE|E)|[Iİ]ZYON|IZE)?|REW(?:IZJA)?|WIJZ(?:IGING)?"),
                     versionCalls = QStringLiteral("VER(?:SION|SIE|S[Iİ]YON)?|WERSJA"),
                     indexCalls = QStringLiteral("IND(?:EX|ICE)?|ISS(?:UE)?(?![A-Z])");

/// 28.03.2026, 28-03-26 or 28 March 2026, in a pattern. "1.03.26" is a chapter, "ARC-01-02-26" a
/// drawing, and so is "DRG 01-02-26 Rev A".
[[nodiscard]] const QString& dayMonthYear();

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

/// What a file's name says of a drawing that isn't to be built from, as it stands there: "Draft", "not for
/// construction". Else empty.
[[nodiscard]] QString draftMarkIn(const QString& fileName);

/// Words such as REVISED, which people put before or behind a file's name; for patterns.
[[nodiscard]] const QString& wordsOfState();

/// "Sheet 1 of 2" is the same one when there are three.
[[nodiscard]] QString withoutCountOfSheets(const QString& name);

/// With "2026-12-15" for "2026_12_15", "2026 12 15" and, behind a revision, "2026-12-15T0930".
/// "HQ-2026_12_15" is revision 15.
[[nodiscard]] QString withUsualDays(QString name);

/// Of a name in capitals.
[[nodiscard]] QList<Word> wordsOf(const QString& name);
[[nodiscard]] QString joined(const QList<Word>& words);

/// With how many words a drawing's number ends: "A-101", "1234-A-101" or "26-014 A 101", whatever follows.
/// None when they tell only the job, as "1234" and "26-014" do, or begin with a title, as "Pump P-101" does.
[[nodiscard]] qsizetype sizeOfNumber(const QList<Word>& words);
