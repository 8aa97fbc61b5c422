#include "submissions/general_settings.h"

#include <QDir>

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/schema_upkeep.h"
#include "platform/files/files.h"

QString glb_strSubsRootDir, glb_strTesserTempDir, glb_strTesserSubTable, glb_strSubmissionFile,
    glb_strAttachFileName, glb_strSubDefaultProject, glb_strForwardReceiptsTo, glb_strReportErrorsTo,
    glb_strReceiptText, glb_strSubFrom, glb_strSubFromEmail, glb_strConfirmWebsiteName,
    glb_strConfirmWebsiteEmail, glb_strTrackText, glb_strApproveText, glb_strRejectText, glb_strPromptText,
    glb_strOverdueText, glb_strPaymentText, glb_strPromptTime, glb_strSAPREFField, glb_strBadEmailsTo,
    glb_strNotify;
bool glb_blnSubFileHasDesc, glb_blnAttachFileHasDesc, glb_blnAutoTempDelete, glb_blnSendReceipts,
    glb_blnRegisterInVellumark, glb_blnFileNamesTruncated, glb_blnSendResults, glb_blnSendWebsiteReceipts,
    glb_blnSendWebSiteResults, glb_blnPromptEnabled;

namespace {

using database::Type;

const QString settingsTable = QStringLiteral("GENERALSETTINGS");

const std::pair<QStringView, QString*> texts[] = {{u"SUBSROOTDIR", &glb_strSubsRootDir},
                                                  {u"TEMPDIR", &glb_strTesserTempDir},
                                                  {u"TESSERSUBTABLE", &glb_strTesserSubTable},
                                                  {u"SUBMISSIONFILE", &glb_strSubmissionFile},
                                                  {u"ATTACHFILENAME", &glb_strAttachFileName},
                                                  {u"DEFAULTPROJECT", &glb_strSubDefaultProject},
                                                  {u"ForwardReceiptsTo", &glb_strForwardReceiptsTo},
                                                  {u"ReportErrorsTo", &glb_strReportErrorsTo},
                                                  {u"ReceiptText", &glb_strReceiptText},
                                                  {u"SubFrom", &glb_strSubFrom},
                                                  {u"SubFromEmail", &glb_strSubFromEmail},
                                                  {u"VmSubIDField", &glb_strSubIDField},
                                                  {u"ConfirmWebsiteName", &glb_strConfirmWebsiteName},
                                                  {u"ConfirmWebsiteEmail", &glb_strConfirmWebsiteEmail},
                                                  {u"TrackText", &glb_strTrackText},
                                                  {u"ApproveText", &glb_strApproveText},
                                                  {u"RejectText", &glb_strRejectText},
                                                  {u"PromptText", &glb_strPromptText},
                                                  {u"OverdueText", &glb_strOverdueText},
                                                  {u"PaymentText", &glb_strPaymentText},
                                                  {u"PromptTime", &glb_strPromptTime},
                                                  {u"VmBcIDField", &glb_strBcIDField},
                                                  {u"SAPREFField", &glb_strSAPREFField},
                                                  {u"BADEMAILSTO", &glb_strBadEmailsTo},
                                                  {u"NOTIFY", &glb_strNotify}};

const std::pair<QStringView, bool*> flags[] = {{u"SUBFILEHASDESC", &glb_blnSubFileHasDesc},
                                               {u"ATTACHFILEHASDESC", &glb_blnAttachFileHasDesc},
                                               {u"AutoTempDelete", &glb_blnAutoTempDelete},
                                               {u"SendReceipts", &glb_blnSendReceipts},
                                               {u"RegisterInVellumark", &glb_blnRegisterInVellumark},
                                               {u"FileNamesTruncated", &glb_blnFileNamesTruncated},
                                               {u"SendResults", &glb_blnSendResults},
                                               {u"SendWebsiteReceipts", &glb_blnSendWebsiteReceipts},
                                               {u"SendWebSiteResults", &glb_blnSendWebSiteResults},
                                               {u"PromptEnabled", &glb_blnPromptEnabled}};

void addLaterColumns() {
    addMissingFields("TESSER", settingsTable,
                     {{"NOTIFY", Type::Text, 60},
                      {"VmBcIdField", Type::Text, 30},
                      {"BadEmailsTo", Type::Text, 60},
                      {"SAPREFFIELD", Type::Text, 30},
                      {"PAYMENTTEXT", Type::Memo}});
}

void readSettings() {
    const BorrowedTable settings(settingsTable, "TESSER");
    auto row = settings->read("SELECT * FROM " + settings.quoted());
    if (!row.next()) return;
    for (const auto& [column, text] : texts)
        if (row.has(column)) *text = row.text(column);
    for (const auto& [column, flag] : flags) *flag = row.has(column) && row.boolean(column);
}

}  // namespace

void LoadGeneralSettings() {
    for (const auto& setting : texts) setting.second->clear();
    for (const auto& setting : flags) *setting.second = false;
    DoesTableExist("TESSER", settingsTable, true);
    addLaterColumns();
    // Nothing here would know an application by its reference, nor take it off the web site.
    attempt(
        "The settings of submissions can't be read. Start Vellumark again before you deal with "
        "applications:\r\n",
        readSettings, ask::Icon::Exclamation);
    if (glb_strTesserTempDir.isEmpty())
        glb_strTesserTempDir = fnAddBackslash(files::system(QDir::tempPath()));
}
