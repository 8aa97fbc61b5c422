#include "monitor/ini_file.h"

#include <cmath>

#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/settings/ini.h"
#include "platform/values/values.h"

QString CIniFile::GetIniFileStringValue(const QString& path, const QString& section,
                                        const QString& entry) const {
    return reporting(Error, "CIniFiles.GetIniFileStringValue", QString(),
                     [&] { return settings::iniValue(path, section, entry).left(254); });
}

qint32 CIniFile::GetIniFileIntegerValue(const QString& path, const QString& section,
                                        const QString& entry) const {
    return reporting(Error, "CIniFiles.GetIniFileIntegerValue", 0, [&] {
        const auto text =
            files::exists(path) ? settings::Ini(files::readLines(path)).value(section, entry) : std::nullopt;
        return text && !text->isEmpty() ? values::toInt32(std::trunc(values::number(*text))) : -1;
    });
}

bool CIniFile::SaveIniFileValue(const QString& path, const QString& section, const QString& entry,
                                const QString& value) const {
    return reporting(Error, "CIniFiles.SaveIniFileValue", false, [&] {
        settings::setIniValue(path, section, entry, value);
        return true;
    });
}
