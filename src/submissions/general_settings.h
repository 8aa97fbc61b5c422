#pragma once

#include <QString>

/// The site's submission settings: the one row of GENERALSETTINGS, read once at start-up.

// The submission server's own settings.
extern QString glb_strSubsRootDir, glb_strTesserTempDir, glb_strTesserSubTable, glb_strSubmissionFile,
    glb_strAttachFileName, glb_strSubDefaultProject, glb_strForwardReceiptsTo, glb_strReportErrorsTo,
    glb_strReceiptText, glb_strSubFrom, glb_strSubFromEmail, glb_strConfirmWebsiteName,
    glb_strConfirmWebsiteEmail, glb_strTrackText, glb_strApproveText, glb_strRejectText, glb_strPromptText,
    glb_strOverdueText, glb_strPaymentText, glb_strPromptTime, glb_strSAPREFField, glb_strBadEmailsTo,
    glb_strNotify;
extern bool glb_blnSubFileHasDesc, glb_blnAttachFileHasDesc, glb_blnAutoTempDelete, glb_blnSendReceipts,
    glb_blnRegisterInVellumark, glb_blnFileNamesTruncated, glb_blnSendResults, glb_blnSendWebsiteReceipts,
    glb_blnSendWebSiteResults, glb_blnPromptEnabled;

/// Adds the columns that older tables lack. Whatever can't be read is empty or false; nothing is shown.
void LoadGeneralSettings();
