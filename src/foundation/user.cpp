#include "foundation/user.h"

QString glb_strUserName;
QString glb_strWinLogin;
QString glb_strFullName;
QString glb_strUserType;
QStringList glb_UserGroups;
QString glb_strEmailAddress;
QString glb_strMailType;
QString glb_strEmailProfile;
QString glb_strEmailPassword;
QString glb_strInterface;
QString glb_strDeskKind;
QString glb_strPreferences;
QString glb_strRedlineExt;
int glb_lngRedlineColour = 0;
int glb_lngRedlineWidth = 0;
qint16 glb_intRedlineLayer = 0;
bool glb_blnEnableReferences = false;
bool glb_blnSecViewDoc = false, glb_blnSecEditDoc = false, glb_blnSecCreateDoc = false;
bool glb_blnSecViewPart = false, glb_blnSecEditPart = false, glb_blnSecCreatePart = false;
bool glb_blnSecRelease = false, glb_blnSecCheck = false, glb_blnSecDel = false, glb_blnSecIssue = false;
bool glb_blnSecViewPartL = false, glb_blnSecEditPartL = false, glb_blnSecAssy = false,
     glb_blnSecGenRep = false, glb_blnSecEditRep = false;
bool glb_blnSecSuper = false, glb_blnSecEditDB = false, glb_blnSecViewHist = false,
     glb_blnSecViewDist = false, glb_blnSecApprove = false;
bool glb_blnSecTiming = false;
bool glb_blnSecUser1 = false, glb_blnSecUser2 = false, glb_blnSecUser3 = false, glb_blnSecUser4 = false,
     glb_blnSecUser5 = false;
bool glb_blnSecUser6 = false, glb_blnSecUser7 = false;
bool glb_blnSecCreateMarkup = false, glb_blnSecViewMarkup = false;
bool glb_blnSecIssuedDocOnly = false;
