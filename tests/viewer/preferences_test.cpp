#include "viewer/preferences.h"

#include <gtest/gtest.h>

#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/settings/registry.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

namespace {

const QString key = QStringLiteral("HKEY_CURRENT_USER\\Software\\Rasterex\\RxViewX\\Preferences");

class ViewerPreferencesTest : public testing::Test {
protected:
    ViewerPreferencesTest() { glb_strCentralPath = "C:\\Central"; }
    ~ViewerPreferencesTest() override { glb_strCentralPath.clear(); }

    TestDrives drives;
    ScriptedPerson person;
};

}  // namespace

TEST_F(ViewerPreferencesTest, KeepWhatPeopleSetMeanwhile) {
    settings::setValue(key, "MonoDisplay", 1);
    settings::setValue(key, "SnapColor", 255);
    settings::setValue(key, "SnapTolerance", "5");
    clsRxPreferences preferences;
    preferences.ReadFromRegistry();
    EXPECT_EQ(preferences.SnapTypeTolerance, 5);
    EXPECT_EQ(preferences.SnapColour, 255);

    settings::setValue(key, "MonoDisplay", 0);
    preferences.SnapTypeTolerance = 4;
    preferences.SnapColour = 128;
    preferences.SaveToRegistry();
    EXPECT_EQ(settings::value(key, "MonoDisplay"), 0) << "changed in the view since";
    EXPECT_EQ(settings::value(key, "SnapTolerance"), 4);
    EXPECT_EQ(settings::value(key, "nSnapColor"), 128);
    EXPECT_EQ(settings::value("HKEY_CURRENT_USER\\Software\\Rasterex\\RxViewX\\Print", "Portion"), 2);
}

TEST_F(ViewerPreferencesTest, LeaveOutWhatIsNoNumber) {
    files::createFolder("C:\\Central");
    settings::setValue(key, "SnapTolerance", "abc");
    settings::setValue(key, "FillPolygons", 40000);
    settings::setValue(key, "SnappOn", "1");
    clsRxPreferences preferences;
    preferences.SnapTypeTolerance = 7;
    preferences.ReadFromRegistry();
    EXPECT_EQ(preferences.SnapTypeTolerance, 7);
    EXPECT_EQ(preferences.FillPolygons, 0);
    EXPECT_EQ(preferences.SnappOn, 1);
    EXPECT_EQ(files::read("C:\\Central\\ErrorLog.txt").count("Error reading Registry"), 2);
    EXPECT_TRUE(person.messages.isEmpty());
}
