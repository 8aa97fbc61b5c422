#include "config/site_settings.h"
#include "newdataset/sample/share.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

/// So that a newcomer can send without a server. A workstation's own profiles stay as they are.
void writeProfile(const DataSet& set) {
    const QString file = set.localPath + "\\MAILPROFILES.INI";
    if (files::exists(file)) return;
    files::writeLines(file, {"[Profiles]", "Default=Sample", "", "[Sample]",
                             "Folder=" + set.localPath + "\\Sent Mail", "From=drawings@hollin.example"});
}

void nameTheOffice(const DataSet& set) {
    files::writeLines(siteSettingsFile(set.centralPath),
                      {"[Site]", "Company=Hollin & Marsh", "SupportMailAddress=support@hollin.example"});
}

void givePreferences(Databases& databases) {
    const QString update =
        "UPDATE " + databases.table("CRVDB", "NAMESTBL") + " SET [Preferences] = ? WHERE [Name] = ?";
    databases.connection("CRVDB").execute(update, {"(COMPRESSION=VMPACKAGE)", "DUNNOCK"});
    databases.connection("CRVDB").execute(update, {"(PDF=ORIGINAL)(DXF=ORIGINAL)", "PENROW"});
}

const SampleShare share("mail", [](const Sample& sample) {
    writeProfile(sample.set);
    nameTheOffice(sample.set);
    givePreferences(sample.databases);
});

}  // namespace
