#pragma once

#include <QString>

/// Settings that are no secret and the same for a whole office, such as "Company".

/// SITE.INI in a data set's central folder; its section is [Site].
[[nodiscard]] QString siteSettingsFile(const QString& centralPath);
/// The user's own installed setting of that name if it is set, else that of the data set in use.
[[nodiscard]] QString siteSetting(const QString& name);

/// The setting "ReportFont": the font of every report and watermark. Empty for the built-in one.
extern QString glb_strReportFont;
