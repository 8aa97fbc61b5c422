#pragma once

#include <QStringList>
#include <optional>

class QWidget;

/// Lets the user pick one row of a list; headings and rows as a grid takes them. Gives the first column's
/// text, or nothing when no row was picked.
[[nodiscard]] std::optional<QString> SelectFromList(QWidget* owner, const QString& headings,
                                                    const QStringList& rows, const QString& help = {},
                                                    const QString& title = {});
