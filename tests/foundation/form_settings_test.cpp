#include "foundation/form_settings.h"

#include <gtest/gtest.h>

#include "foundation/state.h"
#include "platform/files/files.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

class FormSettings : public testing::Test {
protected:
    FormSettings() { glb_strLocalPath = "C:\\LOCAL "; }
    ~FormSettings() override { glb_strLocalPath.clear(); }

    static QStringList loaded(const QStringList& names) {
        QList<FormSetting> settings;
        for (const QString& name : names) settings += {name, "preset"};
        fnLoadXMLFormsettings("Folfound", settings);
        QStringList values;
        for (const FormSetting& setting : settings) values += setting.SettingValue;
        return values;
    }

    TestDrives drives;
    ScriptedPerson person;
};

TEST_F(FormSettings, ComeBackAsTheyWereSaved) {
    EXPECT_EQ(loaded({"A"}), QStringList("preset"));
    const QString text = "Müller & Söhne <\"A\" 'B'> &lt;";
    fnSaveXMLFormsettings("Folfound", {{"NAME", "  " + text + " "},
                                       {"WIDTH", "1200", "INTEGER"},
                                       {"SCALE", "0.25", "double"},
                                       {"SEEN", "09/03/2024", "DATE"},
                                       {"OPEN", "True", "BOOLEAN"},
                                       {"NOTHING", ""},
                                       {"WIDTH", "7", "INTEGER"}});
    EXPECT_EQ(loaded({"NAME", "WIDTH", "SCALE", "SEEN", "OPEN", "NOTHING", "MISSING", "name"}),
              QStringList({text, "1200", "0.25", "09/03/2024", "True", "", "", ""}));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(FormSettings, AreReadAsOtherProgramsWriteThem) {
    files::createFolder("C:\\LOCAL\\IniFiles");
    files::write("C:\\LOCAL\\IniFiles\\FOLFOUND.xml",
                 "<Vellumark_Form_Settings><New_Form_Settings_Document>"
                 "<FORM_NAME Field_TYPE=\"STRING\">Folfound</FORM_NAME>"
                 "<A Field_TYPE=\"STRING\">R&amp;amp;D</A><B Field_TYPE=\"DATE\">1.5.24 or so</B>"
                 "<C Other=\"STRING\">x</C><D Field_TYPE=\"LONG\">12 twips</D>"
                 "</New_Form_Settings_Document></Vellumark_Form_Settings>");
    EXPECT_EQ(loaded({"A", "B", "C", "D"}), QStringList({"R&D", "preset", "", "12"}));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(person.messages[0].text.startsWith("fnLoadXMLFormsettings:"));

    files::write("C:\\LOCAL\\IniFiles\\Folfound.XML", "<broken");
    EXPECT_EQ(loaded({"A"}), QStringList("preset"));
}
