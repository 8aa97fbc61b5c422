#pragma once

#include <QStringList>

/// The names in the machine's folders, found whatever their letter case, and however their accents are
/// written. A folder that is large or far away takes long to read, so its names are remembered until it
/// changes. Of names that differ in case alone, the same one counts every time. What is about to move or
/// remove files has it forgotten first.
namespace folder_names {

/// The name as the folder has it; empty when it has none.
[[nodiscard]] QString find(const QString& folder, const QString& name);
/// The names that begin with a text, in no order.
[[nodiscard]] QStringList beginningWith(const QString& folder, const QString& start);
/// The same, but a folder that can't be read is a Failure: its files may only be out of reach.
[[nodiscard]] QStringList allBeginningWith(const QString& folder, const QString& start);

/// The next question reads the folder again, even if it seems not to have changed.
void forget(const QString& folder);

}  // namespace folder_names
