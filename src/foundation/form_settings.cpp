#include "foundation/form_settings.h"

#include "foundation/file_helpers.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/xml_fields.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/xml/xml.h"

namespace {

QString settingsFile(const QString& window) {
    return glb_strLocalPath.trimmed() + "\\IniFiles\\" + window + ".XML";
}

}  // namespace

void fnSaveXMLFormsettings(const QString& window, const QList<FormSetting>& settings) {
    QDomDocument document;
    QDomElement root = document.createElement("Vellumark_Form_Settings");
    document.appendChild(root);
    const QDomNode list = root.appendChild(document.createElement("New_Form_Settings_Document"));
    AddXmlFieldElement(document, list, "FORM_NAME", window, "STRING");
    AddXmlFieldElement(document, list, "DOC_VER", QStringLiteral(VELLUMARK_VERSION), "STRING");
    for (const FormSetting& setting : settings)
        AddXmlFieldElement(document, list, setting.SettingName, setting.SettingValue, setting.SettingType);

    if (!CreateFolderPath(settingsFile(window))) return;
    quietly([&] { xml::save(document, settingsFile(window)); });
}

void fnLoadXMLFormsettings(const QString& window, QList<FormSetting>& settings) {
    const QString heading = "fnLoadXMLFormsettings:";
    QDomDocument document;
    if (!quietly([&] { document = xml::load(settingsFile(window)); })) return;  // never saved, or damaged
    for (FormSetting& setting : settings)
        attempt(heading, [&] {
            setting.SettingValue = values::text(ReadXmlFieldElement(document, setting.SettingName));
        });
}
