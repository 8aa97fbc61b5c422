#include "desktop/leaving.h"

#include <gtest/gtest.h>

#include "docfiles/state.h"
#include "startup/state.h"
#include "support/printing.h"
#include "support/scripted_person.h"

TEST(Leaving, TheQuestionNamesWhatTheStartingProgramWaitsFor) {
    const struct {
        const char *start, *title, *text;
    } cases[] = {
        {"", "Vellumark", "Are you sure you wish to leave Vellumark"},
        {"/NEW", "Confirm Exit", "The application you were in required a new document to be created, Exit ?"},
        {"/OPEN", "Confirm Exit",
         "The application you were in required you to select a document to open, Exit ?"},
        {"/MERGE", "Confirm Exit",
         "The application you were in required a document to be referenced/Merged, Exit ?"},
        {"/CLIPOPEN", "Confirm Exit",
         "The application you were in required you to return a document, exit ?"},
    };
    ScriptedPerson person;
    for (const auto& one : cases) {
        glb_strSwitch = one.start;
        person.answers = {ask::Answer::Yes, ask::Answer::No};
        EXPECT_TRUE(confirmExit());
        EXPECT_FALSE(confirmExit());
        EXPECT_EQ(person.messages.constLast().text, one.text);
        EXPECT_EQ(person.messages.constLast().title, one.title);
        EXPECT_EQ(person.messages.constLast().icon, ask::Icon::Question);
    }
    glb_strSwitch.clear();
}

TEST(Leaving, OpenDocumentsAreCheckedInFirst) {
    ScriptedPerson person;
    EXPECT_TRUE(allCheckedIn());
    glb_intEditSessions = 1;
    EXPECT_FALSE(allCheckedIn());
    glb_intEditSessions = 0;
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "You need to check in any open documents first");
    EXPECT_EQ(person.messages[0].icon, ask::Icon::Critical);
}
