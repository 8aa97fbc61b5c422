#pragma once

#include <QString>
#include <QStringList>

/// Who is logged on, and what this person may do. The log-on fills it; it holds for the whole run.

extern QString glb_strUserName;
extern QString glb_strWinLogin;
extern QString glb_strFullName;
extern QString glb_strUserType;
extern QStringList glb_UserGroups;  ///< names of the groups the user belongs to

extern QString glb_strEmailAddress;
extern QString glb_strMailType;
extern QString glb_strEmailProfile;
extern QString glb_strEmailPassword;  ///< of the mail profile: never shown, logged or kept
extern QString glb_strInterface;      ///< the layout of the user's desk grid
extern QString glb_strDeskKind;       ///< DRAWING or MAINT
extern QString glb_strPreferences;
extern QString glb_strRedlineExt;                 ///< of the user's markup files, without dot
inline constexpr char usualRedlineExt[] = "XCM";  ///< shared by people who were given none
extern int glb_lngRedlineColour;
extern int glb_lngRedlineWidth;
extern qint16 glb_intRedlineLayer;
extern bool glb_blnEnableReferences;

// The user's rights: his own or those of any of his groups.
extern bool glb_blnSecViewDoc, glb_blnSecEditDoc, glb_blnSecCreateDoc;
extern bool glb_blnSecViewPart, glb_blnSecEditPart, glb_blnSecCreatePart;
extern bool glb_blnSecRelease, glb_blnSecCheck, glb_blnSecDel, glb_blnSecIssue;
extern bool glb_blnSecViewPartL, glb_blnSecEditPartL, glb_blnSecAssy, glb_blnSecGenRep, glb_blnSecEditRep;
extern bool glb_blnSecSuper, glb_blnSecEditDB, glb_blnSecViewHist, glb_blnSecViewDist, glb_blnSecApprove;
extern bool glb_blnSecTiming;
extern bool glb_blnSecUser1, glb_blnSecUser2, glb_blnSecUser3, glb_blnSecUser4, glb_blnSecUser5;
extern bool glb_blnSecUser6, glb_blnSecUser7;
extern bool glb_blnSecCreateMarkup, glb_blnSecViewMarkup;
extern bool glb_blnSecIssuedDocOnly;  ///< a restriction: issued documents only
