#include "lifecycle/access/administration.h"

#include "config/state.h"
#include "docfiles/external_programs.h"
#include "foundation/connections.h"
#include "foundation/file_helpers.h"
#include "foundation/please_wait.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/programs/program.h"
#include "platform/settings/installation.h"
#include "platform/values/values.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/databases.h"
#include "startup/state.h"

using ask::Icon;

namespace {

/// Brackets in a value would end its group and begin another.
QString group(const QString& key, const QString& value) {
    return '[' + key + '=' + value.trimmed().replace('[', '(').replace(']', ')') + ']';
}

struct Sibling {
    QString title, folder, file, groups{};

    [[nodiscard]] QString path() const { return folder.trimmed() + '\\' + file; }

    /// Tells when it isn't.
    [[nodiscard]] bool isInstalled() const {
        const bool found = fnFileExists(path());
        if (!found)
            ask::message(title + " (" + file + ") is not installed on this workstation", Icon::Exclamation);
        return found;
    }

    void run(const QString& waitMessage = {}) const {
        if (!waitMessage.isEmpty()) Displaymes(waitMessage, "WAIT");
        glb_strWaitTitle = title;
        RunProgramAndWait({path(), groups.isEmpty() ? QStringList() : QStringList{'/' + groups}});
        Displaymes({});
    }
};

void configureWith(const Sibling& program) {
    if (!glb_blnSecSuper)
        ask::message("You do not have the security clearance", Icon::Exclamation);
    else if (program.isInstalled())
        program.run("Running Configure");
}

void openAddress(const QString& setting, const QString& what) {
    const QString address = settings::installed(setting).trimmed();
    if (address.isEmpty())
        ask::message(
            "The web address of " + what + " has not been set up (installation setting " + setting + ")",
            Icon::Information);
    else if (!programs::showAddress(address))
        ask::message("Unable to open " + address, Icon::Exclamation);
}

}  // namespace

void runGeneralSetup() {
    configureWith({"Vellumark General Setup", glb_strProgPath, "VMCONFIG.EXE",
                   group("USERNAME", glb_strUserName) + group("APPNAME", glb_strEdition)});
}

void runPartsMaintenance() {
    configureWith({"Vellumark Parts Maintenance", glb_strProgPath, "VMPARTMAINT.EXE",
                   group("USERNAME", glb_strUserName)});
}

void runDatabaseUtilities() {
    const Sibling program{"Vellumark DB Utilities", glb_strProgPath, "TARNKIT.EXE"};
    if (!program.isInstalled()) return;
    CloseAllConnections();
    program.run();
    if (values::same(glb_strDbKind.trimmed(), u"ACCESS"))
        ask::message("ACCESS Not Supported only via ADO", Icon::Critical);
    else
        OpenDatabases();
}

void runReports() {
    const Sibling program{"Vellumark Reports", glb_strLocalPath, "VMREPORT.EXE",
                          group("DESK", QString::number(glb_IntCurrentDesktop)) +
                              group("USERNAME", glb_strUserName) + group("COMPANY", glb_strCompany)};
    if (glb_IntCurrentDesktop >= partsDesk)
        ask::message("Select a valid desktop first", Icon::Information);
    else if (!glb_blnSecGenRep)
        ask::message("You do not have the security rights to access reporting", Icon::Information);
    else if (program.isInstalled())
        program.run();
}

void openUserGuide(void (*view)(const QString& path)) {
    const QString guide = glb_strCentralPath.trimmed() + "\\help\\Vmuserguide.pdf";
    if (!fnFileExists(guide))
        ask::message("Help file \r\n" + guide + "\r\nMissing....", Icon::Exclamation);
    else if (!ShellOpen(guide))
        view(guide);
}

void openSupportForum() {
    openAddress("SupportForum", "the support forum");
}

void openConsultationService() {
    openAddress("ParleyAddress", "the consultation service");
}
