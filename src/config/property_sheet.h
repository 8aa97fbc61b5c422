#pragma once

#include <QStringList>
#include <functional>

/// One value that a person sees under a label and may fill in: a field of a document, a part or an item.
struct Property {
    QString key;  ///< which field it is; compared without regard to letter case
    QString label, value;
    QString type;  ///< TEXT (or empty), SELECT or DATE
    /// The pick list, read when the value is about to be edited. Without one any text may be typed.
    std::function<QStringList()> choices;
    bool alsoTyped = false;  ///< a text that the pick list doesn't have is taken, too
    bool required = false, locked = false;
    int length = 0;     ///< the most characters that a text may have; 0 for any number
    bool tall = false;  ///< notes and paths get room for a second line

    [[nodiscard]] bool isDate() const;
    /// What a person reads who has typed a text that the value can't have; empty when it can.
    [[nodiscard]] QString objectionTo(const QString& text) const;
};

/// The rows of a property grid, from the top down.
using PropertySheet = QList<Property>;

/// Nothing when the sheet has no such row.
[[nodiscard]] Property* findProperty(PropertySheet& sheet, const QString& key);
[[nodiscard]] const Property* findProperty(const PropertySheet& sheet, const QString& key);

/// The labels of the required values that are still empty, but for locked ones, which nobody can fill in.
[[nodiscard]] QStringList missingProperties(const PropertySheet& sheet);
/// Says which these are, beside a button that waits for them. Empty when there are none.
[[nodiscard]] QString stillMissing(const QStringList& labels);
