#pragma once

#include <QList>
#include <QString>

/// What a window keeps between runs: one small XML file a window, in the workstation's folder IniFiles.

struct FormSetting {
    QString SettingName;  ///< in the form of an XML name, such as TITLEWIDTH0
    QString SettingValue;
    QString SettingType = QStringLiteral("STRING");
};

/// Replaces the window's file. Settings that can't be saved are simply not there next time.
void fnSaveXMLFormsettings(const QString& window, const QList<FormSetting>& settings);
/// Fills in the values of the named settings. One that the file lacks becomes empty; without a file they
/// stay.
void fnLoadXMLFormsettings(const QString& window, QList<FormSetting>& settings);
