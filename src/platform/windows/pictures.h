#pragma once

#include <QHash>
#include <QIcon>
#include <QStringList>

/// The pictures that the windows name by key ("OPEN", "SMALLPERSON"): from the icon theme, or drawn by us
/// where no theme has one. Keys are compared without regard to letter case.
namespace pictures {

/// An empty icon when there is no picture of that key.
[[nodiscard]] QIcon icon(const QString& key);
[[nodiscard]] QStringList keys();

}  // namespace pictures

/// An ordered list of pictures that rows, nodes and cells show by key or by number.
class PictureList {
public:
    PictureList() = default;
    /// Filled with the pictures of these keys.
    explicit PictureList(const QStringList& keys);

    /// False when the key is there already; the list then stays as it was.
    bool add(const QString& key, const QIcon& icon);

    [[nodiscard]] int count() const { return int(m_icons.size()); }
    /// Numbers start at 1; 0 is the number of a key that is not in the list.
    [[nodiscard]] int number(const QString& key) const { return m_numbers.value(key.toUpper()); }
    [[nodiscard]] QString key(int number) const { return m_keys.value(number - 1); }
    [[nodiscard]] QIcon icon(int number) const { return m_icons.value(number - 1); }
    [[nodiscard]] QIcon icon(const QString& key) const { return icon(number(key)); }

private:
    QStringList m_keys;
    QList<QIcon> m_icons;
    QHash<QString, int> m_numbers;
};
