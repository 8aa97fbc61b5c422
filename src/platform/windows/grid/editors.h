#pragma once

#include <QString>
#include <functional>
#include <optional>

class QKeyEvent;
class QRect;
class QWidget;

/// The editors that open in a cell.
namespace grideditors {

using End = std::function<void(QWidget*)>;

/// A line of text, or a list as Grid::setComboList describes it. `take` and `leave` end the edit.
[[nodiscard]] QWidget* textEditor(QWidget* parent, const QString& list, const End& take, const End& leave);
/// A calendar that opens below the cell.
[[nodiscard]] QWidget* dateEditor(QWidget* parent, const End& take);

void setText(QWidget* editor, const QString& text);
/// Passes on the key that started the edit.
void type(QWidget* editor, QKeyEvent& key);
/// Nothing when the user chose nothing: the cell then keeps its text.
[[nodiscard]] std::optional<QString> text(const QWidget* editor);
/// Over the cell, or below it for a calendar; an editor may be wider than a narrow cell.
void place(QWidget* editor, const QRect& cell, const QWidget* viewport);

}  // namespace grideditors
