#include "config/site_settings.h"

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/settings/ini.h"
#include "platform/settings/installation.h"

QString glb_strReportFont;

QString siteSettingsFile(const QString& centralPath) {
    return centralPath.trimmed() + "\\SITE.INI";
}

QString siteSetting(const QString& name) {
    QString value = settings::installed(name).trimmed();
    // A central folder that can't be read is reported by whatever needs its documents.
    if (value.isEmpty())
        quietly([&] { value = settings::iniValue(siteSettingsFile(glb_strCentralPath), "Site", name); });
    // Any program can write there, and each report has the company's name and this font: of megabytes, none
    // would ever be finished.
    constexpr qsizetype longest = 255;
    return value.left(longest).trimmed();
}
