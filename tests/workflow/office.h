#pragma once

#include "config/state.h"
#include "foundation/db_access.h"
#include "register/read.h"
#include "startup/user_groups.h"
#include "startup/user_profile.h"
#include "support/data_set.h"
#include "workflow/store.h"

/// The test data set with a workflow for the project BRIDGE. An issue note is signed by its author, then by
/// one of the CHECKERS (ENGINEER), then by MANAGER; a change request by its author and one of the CHECKERS.
namespace office {

inline void execute(const QString& statement, const database::Values& values = {}) {
    BorrowedTable("WORKFLOWDOCS")->execute(statement, values);
}

inline void addStates(const QList<database::Values>& states) {
    for (const database::Values& state : states)
        execute(
            "INSERT INTO [WORKFLOWPATHS] ([NAME],[StatePos],[StateName],[StateSignGroup],[AutoUpstate]) "
            "VALUES (?,?,?,?,?)",
            state + database::Values{true});
}

/// Issue notes alone.
inline void setUpIssueNotes() {
    execute("INSERT INTO [WORKFLOWS] ([NAME],[Prepath],[Postpath]) VALUES ('Approval','Issue','Change')");
    addStates({{"Issue", 1, "Drawn", ""},
               {"Issue", 2, "Checking", "CHECKERS"},
               {"Issue", 3, "Approval", "MANAGER"}});
    execute("UPDATE [PROJECTBL] SET [WORKFLOW] = 'Approval' WHERE [PROJECT] = 'BRIDGE'");
}

inline void setUpWorkflow() {
    setUpIssueNotes();
    addStates({{"Change", 1, "Request", ""}, {"Change", 2, "Agreement", "CHECKERS"}});
    ServerSettingsRecord& site = glb_ServerSettings;
    site.WORKFLOW = true;
    site.ChangeRequestWorkPath = "Change";
    site.IssuePrefix = "IN";
    site.ChangeReqPrefix = "CR";
    site.ChangeNotePrefix = "CN";
}

inline void logOn(const QString& user) {
    glb_strUserName = user;
    LoadCacheGroupMember(user);
    LoadUserProfile(user);
}

inline DocRecord document(const QString& number) {
    return findDocument(number, "01", "MAIN").value();
}

inline WorkflowNote note(const QString& id) {
    return readNote(id).value();
}

}  // namespace office
