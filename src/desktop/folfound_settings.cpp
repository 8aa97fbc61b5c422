#include "desktop/folfound_settings.h"

#include "foundation/form_settings.h"
#include "platform/values/values.h"

FolfoundSettings glb_FolfoundSettings;

namespace {

const QString window = QStringLiteral("Folfound");

enum Place { Width, RootFolder, Main, Archive, Scanned, Tray, Maximised };

QList<FormSetting> names() {
    return {{"TITLEWIDTH0", {}, "INTEGER"},
            {"SHOWROOTFOLDER", {}, "INTEGER"},
            {"MAINSELECT"},
            {"ARCHSELECT"},
            {"SCANSELECT"},
            {"TRAY", {}, "INTEGER"},
            {"MAXIMISED", {}, "INTEGER"}};
}

QString pressed(bool on) {
    return on ? "1" : "0";
}
QString ticked(bool on) {
    return on ? "-1" : "0";
}

}  // namespace

void subLoadFormSettings() {
    QList<FormSetting> stored = names();
    fnLoadXMLFormsettings(window, stored);
    const auto text = [&](Place place) { return stored.at(place).SettingValue; };
    const auto number = [&](Place place) { return values::toInt32(values::number(text(place))); };

    FolfoundSettings settings;
    settings.documentColumn = number(Width);
    if (!text(RootFolder).isEmpty()) settings.showRootFolder = number(RootFolder) != 0;
    settings.searchMain = text(Main) != "0";
    settings.searchArchive = text(Archive) == "1";
    settings.searchScanned = text(Scanned) == "1";
    settings.tray = number(Tray);
    // Files of older versions don't say it; their window had a place.
    if (!text(Main).isEmpty()) settings.maximised = number(Maximised) != 0;
    glb_FolfoundSettings = settings;
}

void subSaveFormSettings() {
    const FolfoundSettings& settings = glb_FolfoundSettings;
    QList<FormSetting> stored = names();
    stored[Width].SettingValue = QString::number(settings.documentColumn);
    stored[RootFolder].SettingValue = ticked(settings.showRootFolder);
    stored[Main].SettingValue = pressed(settings.searchMain);
    stored[Archive].SettingValue = pressed(settings.searchArchive);
    stored[Scanned].SettingValue = pressed(settings.searchScanned);
    stored[Tray].SettingValue = QString::number(settings.tray);
    stored[Maximised].SettingValue = ticked(settings.maximised);
    fnSaveXMLFormsettings(window, stored);
}
