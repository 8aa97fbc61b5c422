#include "startup/command_rights.h"

#include <gtest/gtest.h>

#include "startup/state.h"

TEST(CommandRights, DeletingDependsOnTheDocumentsStatus) {
    glb_strUserName = "Smith";
    struct {
        const char *status, *drawnBy;
        bool del, super, bothRights;  // what is allowed with only one of the rights, and with both
    } const cases[] = {
        {"ISSUED", "SMITH", false, false, true},      {"registered", "Jones", true, false, true},
        {"60%-COMPLETE", "SMITH", true, false, true}, {"60%-COMPLETE", "Jones", false, false, false},
        {"ARCHIVED", "SMITH", false, true, true},     {"", "SMITH", false, true, true},
        {"IN-WORKFLOW", "SMITH", false, false, false}};
    for (const auto& [status, drawnBy, del, super, both] : cases) {
        DocRecord document;
        document.ISSUE = status;
        document.DRAWNBY = drawnBy;
        const auto allowed = [&](bool secDel, bool secSuper) {
            glb_blnSecDel = secDel;
            glb_blnSecSuper = secSuper;
            return fnCheckDocRights(document, "delete");
        };
        EXPECT_EQ(allowed(true, false), del) << status << drawnBy;
        EXPECT_EQ(allowed(false, true), super) << status << drawnBy;
        EXPECT_EQ(allowed(true, true), both) << status << drawnBy;
        EXPECT_FALSE(allowed(false, false)) << status << drawnBy;
    }
    glb_blnSecDel = glb_blnSecSuper = false;
    glb_strUserName.clear();
}
