#pragma once

#include <QString>
#include <QStringList>
#include <optional>

namespace settings {

/// The lines of an INI file: sections in square brackets and name=value below them, both found without regard
/// to letter case. Changes leave all other lines as they are.
class Ini {
public:
    Ini() = default;
    explicit Ini(const QStringList& lines) : m_lines(lines) {}

    [[nodiscard]] const QStringList& lines() const { return m_lines; }
    /// What stands behind the name; nothing when there is no such entry.
    [[nodiscard]] std::optional<QString> text(const QString& section, const QString& name) const;
    /// The same without a pair of quotes around it.
    [[nodiscard]] std::optional<QString> value(const QString& section, const QString& name) const;
    void set(const QString& section, const QString& name, const QString& value);

private:
    struct Place {
        qsizetype line = -1;  ///< of the entry; -1: there is none
        qsizetype end = -1;   ///< behind the section's last entry; -1: there is no section
    };
    [[nodiscard]] Place find(const QString& section, const QString& name) const;

    QStringList m_lines;
};

/// One value of an INI file as it is now; empty when there is none.
[[nodiscard]] QString iniValue(const QString& path, const QString& section, const QString& name);
/// Changes one value, so that none of several programs that do this at once loses its change.
void setIniValue(const QString& path, const QString& section, const QString& name, const QString& value);

}  // namespace settings
