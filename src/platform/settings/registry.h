#pragma once

#include <QStringList>
#include <QVariant>

/// Settings of this user that several programs share: texts and numbers under the path of a key, such as
/// "HKEY_CURRENT_USER\Software\Maker\Program". A change is seen by all at once. Names are found without
/// regard to letter case; an empty name is the key's own value.
namespace settings {

/// A text or a number; an invalid value when there is none.
[[nodiscard]] QVariant value(const QString& key, const QString& name);
/// Makes the key when it is missing.
void setValue(const QString& key, const QString& name, const QString& text);
void setValue(const QString& key, const QString& name, qint32 number);
void removeValue(const QString& key, const QString& name);

[[nodiscard]] bool hasKey(const QString& key);
void createKey(const QString& key);
/// Removes a key with all that is below it.
void removeKey(const QString& key);
[[nodiscard]] QStringList names(const QString& key);
[[nodiscard]] QStringList keysBelow(const QString& key);

}  // namespace settings
