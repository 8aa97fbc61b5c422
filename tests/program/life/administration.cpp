// What whoever runs the office changes while people work.

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "program/life/deeds.h"
#include "program/life/trouble.h"
#include "register/trustees.h"
#include "startup/access_rights.h"

namespace life {

namespace {

bool runsTheOffice() {
    return glb_strUserName == builtInManager;
}

Outcome changeSetting(Step& step) {
    if (!runsTheOffice()) return Outcome::NotOffered;
    static const QMap<QString, bool ServerSettingsRecord::*> settings = {
        {"RealNames", &ServerSettingsRecord::RealNames},
        {"DocumentSecurity", &ServerSettingsRecord::DocumentSecurity},
        {"ProjectSecurity", &ServerSettingsRecord::ProjectSecurity},
        {"ApprovalRequiresChange", &ServerSettingsRecord::ApprovalRequiresChange},
        {"MapDwgToPartno", &ServerSettingsRecord::MapDwgToPartno}};
    const QString name = step.chance.among(settings.keys());
    bool& setting = glb_ServerSettings.*settings[name];
    setting = !setting;
    step.say((setting ? "switches " : "switches off ") + name);
    return Outcome::Done;
}

/// People get another place, and with it more or less to say.
Outcome changeRights(Step& step) {
    if (!runsTheOffice()) return Outcome::NotOffered;
    const trouble::Calm calm;
    QStringList others = Office::people();
    others.removeAll(builtInManager);
    const QString person = step.chance.among(others);
    const QString right = step.chance.among(QStringList{
        "SecEditDoc", "SecCreateDoc", "SecRelease", "SecIssue", "SecDel", "SecViewDist", "SecIssuedDocOnly"});
    const bool gets = step.chance.oneIn(2);
    step.say((gets ? "gives " : "takes ") + right + (gets ? " to " : " from ") + person);
    const BorrowedTable people("NAMESTBL", "MAIN");
    people->execute("UPDATE " + people.quoted() + " SET [" + right + "] = ? WHERE [NAME] = ?",
                    {gets ? -1 : 0, person});
    return Outcome::Done;
}

/// New drawings of a project go to another folder, and the others stay where they are.
Outcome changeProjectFolder(Step& step) {
    if (!runsTheOffice()) return Outcome::NotOffered;
    const trouble::Calm calm;
    const QString project = step.chance.among(QStringList{"BRIDGE", "SCHOOL"});
    const QString folder = QString("Projects\\New %1").arg(1 + step.chance.below(2));
    step.say("lets " + project + " go on in the folder " + folder);
    const BorrowedTable projects("PROJECTBL", "MAIN");
    projects->execute("UPDATE " + projects.quoted() + " SET [PATH] = ? WHERE [PROJECT] = ?",
                      {glb_strCentralPath + '\\' + folder, project});
    return Outcome::Done;
}

Outcome changeProjectTrustees(Step& step) {
    const QString project = step.chance.among(QStringList{"BRIDGE", "SCHOOL"});
    if (!mayChangeProjectTrustees(project, glb_strUserName)) return Outcome::NotOffered;
    const QString person = step.chance.among(Office::people());
    if (step.chance.oneIn(2)) {
        step.say("takes " + person + " off the trustees of " + project);
        RemoveProjectTrustees(person, project);
        return Outcome::Done;
    }
    const bool edits = step.chance.oneIn(2);
    step.say("makes " + person + " a trustee of " + project + " who may " + (edits ? "edit" : "look"));
    SetProjectTrustee(person, "P", project, {true, true, edits, edits, edits});
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOfAdministration() {
    return {{"change a setting", 2, changeSetting},
            {"change rights", 2, changeRights},
            {"change a project's folder", 2, changeProjectFolder},
            {"change a project's trustees", 2, changeProjectTrustees}};
}

}  // namespace life
