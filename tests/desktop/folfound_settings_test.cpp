#include "desktop/folfound_settings.h"

#include <gtest/gtest.h>

#include "foundation/form_settings.h"
#include "foundation/state.h"
#include "support/printing.h"
#include "support/test_drives.h"

TEST(FolfoundSettings, ComeBackAsTheyWere) {
    const TestDrives drives;
    glb_strLocalPath = "C:\\LOCAL";
    glb_FolfoundSettings = {.documentColumn = 900, .searchArchive = true};
    subLoadFormSettings();
    EXPECT_EQ(glb_FolfoundSettings,
              FolfoundSettings());  // a first run hides no column and searches the main register

    const FolfoundSettings left{.documentColumn = 2250,
                                .showRootFolder = false,
                                .searchMain = false,
                                .searchArchive = true,
                                .searchScanned = true,
                                .tray = 2,
                                .maximised = false};
    glb_FolfoundSettings = left;
    subSaveFormSettings();
    glb_FolfoundSettings = {};
    subLoadFormSettings();
    EXPECT_EQ(glb_FolfoundSettings, left);

    // Other versions of the program read the same file, and lack some of it.
    QList<FormSetting> stored = {{"TITLEWIDTH0"}, {"SHOWROOTFOLDER"}, {"MAINSELECT"}, {"SCANSELECT"}};
    fnLoadXMLFormsettings("Folfound", stored);
    EXPECT_EQ(stored[0].SettingValue, "2250");
    EXPECT_EQ(stored[1].SettingValue, "0");
    EXPECT_EQ(stored[2].SettingValue, "0");
    EXPECT_EQ(stored[3].SettingValue, "1");
    fnSaveXMLFormsettings("Folfound", stored);
    subLoadFormSettings();
    EXPECT_FALSE(glb_FolfoundSettings.maximised);
}
