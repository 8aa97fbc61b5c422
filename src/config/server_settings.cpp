#include "config/settings.h"
#include "config/settings_row.h"
#include "config/site_settings.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/report/document.h"

#define SETTING(name) \
    { u## #name, &ServerSettingsRecord::name }

namespace {

const Setting<ServerSettingsRecord> columns[] = {
    SETTING(WORKFLOW),
    SETTING(PartsEnabled),
    SETTING(Owners),
    SETTING(RealNames),
    SETTING(MultiEdit),
    SETTING(ViewWhileEdit),
    SETTING(WindowsLogin),
    SETTING(ProjectSecurity),
    SETTING(DocumentSecurity),
    SETTING(Developmentrevisions),
    SETTING(MapDwgToPartno),
    SETTING(MapShortDwgToPartno),
    SETTING(NamedPlots),
    SETTING(ApprovalRequiresChange),
    SETTING(InternalDocFormat),
    SETTING(ChangeRequestWorkPath),
    SETTING(TransMittalDoc),
    SETTING(TransPrefix),
    SETTING(MailPrefix),
    SETTING(ChangeReqPrefix),
    SETTING(ChangeNotePrefix),
    SETTING(IssuePrefix),
    SETTING(ScanPrefix),
    SETTING(partslistsheet),
    SETTING(distlistsheet),
    SETTING(histlistsheet),
    SETTING(inspsheet),
    SETTING(revnotesheet),
};

QString reportExtension(const QString& format) {
    if (format == "HTML" || format == "HTM") return ".HTM";
    if (format == "RTF" || format == "PDF") return "." + format;
    return {};
}

ServerSettingsRecord readSettings() {
    ServerSettingsRecord settings;
    const BorrowedTable table("SERVERSETTINGS", "CRVDB");
    auto row = table->read("SELECT * FROM " + table.quoted());
    if (!row.next()) throw Failure("The data set has none");
    takeSettings<ServerSettingsRecord>(row, columns, settings);
    settings.ReportExt = reportExtension(settings.InternalDocFormat);
    return settings;
}

}  // namespace

void LoadServerSettings() {
    glb_ServerSettings = {};
    try {
        glb_ServerSettings = readSettings();
    } catch (const Failure& failure) {
        ask::message("Error Loading Server Settings " + failure.description());
        // Without them nobody would know what is forbidden here.
        throw EndProgram();
    }
    const QString extension = glb_ServerSettings.ReportExt;
    glb_strPrintFile =
        extension.isEmpty() ? QString() : glb_strLocalPath.trimmed() + "\\TEMP\\TEMPPRINT" + extension;
    glb_strCompany = siteSetting("Company");
    glb_strReportFont = siteSetting("ReportFont");
    report::fontFrom([] { return glb_strReportFont; });
}

void LoadRegisterNames() {
    attempt("Error Loading Registers to Cache", [] {
        const BorrowedTable registers("REGISTERS", "CRVDB");
        auto row = registers->read("SELECT [REGISTER] FROM " + registers.quoted() + " ORDER BY [REGISTER]");
        QStringList names;
        while (row.next()) names.append(row.text(0).trimmed());
        glb_RegisterNames = names;
    });
}
