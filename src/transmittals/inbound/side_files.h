#pragma once

#include <QHash>
#include <QSet>

/// Which files have a side file. Each folder is listed once: looking for a missing file, in any letter case,
/// would read the whole folder every time.
class SideFiles {
public:
    [[nodiscard]] bool existFor(const QString& path);

private:
    QHash<QString, QSet<QString>> m_names;
};
