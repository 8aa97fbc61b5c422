#pragma once

#include "monitor/error_log.h"

/// Single entries of INI files. A failure raises Error and gives an empty text, 0 or False.
class CIniFile {
public:
    ErrorEvent Error;

    /// At most 254 characters; empty when there is no such entry.
    [[nodiscard]] QString GetIniFileStringValue(const QString& path, const QString& section,
                                                const QString& entry) const;
    /// -1 when there is no such entry.
    [[nodiscard]] qint32 GetIniFileIntegerValue(const QString& path, const QString& section,
                                                const QString& entry) const;
    [[nodiscard]] bool SaveIniFileValue(const QString& path, const QString& section, const QString& entry,
                                        const QString& value) const;
};
