#pragma once

#include <QList>
#include <QString>
#include <array>

/// One column of a named layout of parts lists: a row of PLDEF.
struct PartsListColumn {
    QString Field;  ///< what the column shows; CALC for the value of its equation
    int Width = 0;  ///< in per cent of the list; 0 hides the column
    QString Type;   ///< MONEY for amounts
    QString Justify;
    QString Label;
    bool Total = false;
    QString Equation;
};

/// The columns 1 to 10 of a layout; no others are shown.
using PartsListLayout = std::array<PartsListColumn, 10>;

/// An unknown name gives columns that are all hidden.
[[nodiscard]] PartsListLayout LoadPartsListLayout(const QString& name);

struct NamedPartsListLayout {
    QString name;
    PartsListLayout layout;
};
/// All of them, by their names.
[[nodiscard]] QList<NamedPartsListLayout> LoadPartsListLayouts();

/// The mark ("<", "^", ">" or none) that aligns each column. One without a code of its own follows the one
/// before it.
[[nodiscard]] QStringList alignmentMarks(const PartsListLayout& layout);
