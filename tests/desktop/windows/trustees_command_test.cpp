#include "desktop/windows/trustees_command.h"

#include <gtest/gtest.h>

#include <QTimer>

#include "desktop/windows/folfound.h"
#include "platform/windows/tab_strip.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/user_profile.h"
#include "startup/workstation.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"

using namespace std::chrono_literals;

TEST(TrusteesCommand, IsForThoseWhoSuperviseTheDocument) {
    const TestDataSet data;
    ScriptedPerson person;
    ReadScreenLayout();
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {true, true, true});
    CurrentDocument document;
    ASSERT_TRUE(document.select({"BR-100-B", "01", "MAIN"}));

    desk::Commands commands(document);
    const DeskContext desk{commands, document, {}, {}, {}, {}};
    addTrusteesCommand(desk);
    const auto opened = [&](const QString& user) {
        glb_strUserName = user;
        LoadUserProfile(user);
        int tab = -1;
        QTimer look;  // goes with this call, also when no window came up
        look.callOnTimeout([&] {
            Form* form = Form::find("frmTrustee");
            if (!form) return;
            tab = form->findChild<TabStrip*>("tabTrustee")->current();
            form->unload();
        });
        look.start(20ms);
        const desk::Situation now{
            .rights = Rights::ofUser(), .selected = true, .document = {.ISSUE = "ISSUED"}};
        commands.run("mnuedittrsut", [&] { return now; });
        return tab;
    };
    EXPECT_EQ(opened("ENGINEER"), -1);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Insufficient rights to alter trustees");
    EXPECT_EQ(person.messages[0].title, "Security Insufficient");
    EXPECT_EQ(opened("MANAGER"), 0);

    // Without trustees of its own the document has its project's.
    ASSERT_TRUE(document.select({"BR-300-A", "01", "MAIN"}));
    glb_ServerSettings.ProjectSecurity = true;
    SetProjectTrustee("ENGINEER", "P", "BRIDGE", {true, true, true});
    EXPECT_EQ(opened("ENGINEER"), -1);
    EXPECT_EQ(opened("MANAGER"), 0);
    SetProjectTrustee("ENGINEER", "P", "BRIDGE", TrusteeRights::all());
    EXPECT_EQ(opened("ENGINEER"), 0);
    document.clear();
    EXPECT_EQ(opened("ENGINEER"), 1) << "projects, when no document is selected";
    EXPECT_EQ(person.messages.size(), 2);
    glb_CurrentDoc = {};
}
