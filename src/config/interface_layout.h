#pragma once

#include <QStringList>
#include <optional>

/// A row of INTERFACE: which fields a desk shows in its columns, and under which headings.
struct InterfaceLayout {
    QString Style;
    /// Col0 to Col9 and Collabel0 to Collabel9. Desks of documents begin with the second one.
    QStringList keys, headings;
};
/// For people who have been given none, or one that is no longer there.
inline constexpr char usualInterface[] = "DRAW";
[[nodiscard]] std::optional<InterfaceLayout> readInterfaceLayout(const QString& name);

struct LayoutColumn {
    QString key, heading;
    bool operator==(const LayoutColumn&) const = default;
};
/// The columns that a desk of documents shows after its five own ones: those before the first heading "NONE".
/// A layout without that word, or none at all, ends in an empty column.
[[nodiscard]] QList<LayoutColumn> documentColumns(const std::optional<InterfaceLayout>& layout);
