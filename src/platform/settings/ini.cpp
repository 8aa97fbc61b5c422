#include "platform/settings/ini.h"

#include <QRegularExpression>

#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/lock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"

settings::Ini::Place settings::Ini::find(const QString& section, const QString& name) const {
    Place place;
    bool inside = section.isEmpty();
    for (qsizetype i = 0; i < m_lines.size(); ++i) {
        const QString line = m_lines[i].trimmed();
        if (line.startsWith('[') && line.endsWith(']')) {
            if (place.end >= 0) break;  // the first section of a name counts
            inside = values::same(line.mid(1, line.size() - 2).trimmed(), section);
            if (inside) place.end = i + 1;
            continue;
        }
        if (!inside || line.isEmpty()) continue;
        place.end = i + 1;
        if (line.startsWith(';') || line.startsWith('#')) continue;
        if (values::same(QStringView(line).left(line.indexOf('=')).trimmed(), name) && line.contains('=')) {
            place.line = i;
            break;
        }
    }
    return place;
}

std::optional<QString> settings::Ini::text(const QString& section, const QString& name) const {
    const Place place = find(section, name);
    if (place.line < 0) return std::nullopt;
    const QString& line = m_lines[place.line];
    return line.mid(line.indexOf('=') + 1).trimmed();
}

std::optional<QString> settings::Ini::value(const QString& section, const QString& name) const {
    auto value = text(section, name);
    if (value && value->size() >= 2 && value->front() == value->back() &&
        (value->front() == '"' || value->front() == '\''))
        value = value->mid(1, value->size() - 2);
    return value;
}

void settings::Ini::set(const QString& section, const QString& name, const QString& value) {
    if ((section + name + value).contains(QRegularExpression("[\r\n]")) || name.contains('='))
        throw Failure("Not fit for an INI file: " + name, failures::invalidArgument);
    // Blanks and quotes at the ends would not come back without quotes of their own.
    const bool plain = value == value.trimmed() && !value.startsWith('"') && !value.startsWith('\'');
    const QString entry = name + '=' + (plain ? value : '"' + value + '"');
    const Place place = find(section, name);
    if (place.line >= 0) {
        m_lines[place.line] = entry;
    } else if (place.end >= 0) {
        m_lines.insert(place.end, entry);
    } else {
        m_lines += {"[" + section + "]", entry};
    }
}

QString settings::iniValue(const QString& path, const QString& section, const QString& name) {
    if (!files::exists(path)) return {};
    return Ini(files::readLines(path)).value(section, name).value_or(QString());
}

void settings::setIniValue(const QString& path, const QString& section, const QString& name,
                           const QString& value) {
    const files::Lock lock(path);
    Ini ini(files::exists(path) ? files::readLines(path) : QStringList());
    ini.set(section, name, value);
    files::writeLines(path, ini.lines());
}
