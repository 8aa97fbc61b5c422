#pragma once

#include <QRgb>
#include <QString>
#include <QStringList>

#include "foundation/state.h"

/// What the whole run knows about this workstation, its data set and the person at it.

// This workstation.
extern QString glb_strRemDrive;  ///< the removable drive's letter
extern QString glb_strEdition;
extern QString glb_strTreeRootDrive;

// The start itself.
extern QString glb_strSwitch;       ///< the command line's switch, empty for an ordinary start
extern QString glb_strCommandLine;  ///< as it was given
extern bool glb_blnCmdLineStart;    ///< started to show the documents of a reference
extern bool glb_blnSQLLog;          ///< searches log their statements
extern QString glb_strImageRefine;

extern QString glb_strDataSetName;

// Features that a file's presence switches.
extern bool glb_blnPlinth;         ///< the equipment register is switched on
extern bool glb_blnPlinthDbFound;  ///< and its database is there
extern bool glb_blnShowBanner;     ///< edit sessions show their status banner
extern bool glb_blnSolidEdge;      ///< the CAD integration is switched on
extern bool glb_blnTesser;         ///< electronic submissions

/// The desktop window's place and panes as they were left. Lengths are twips, panes are shares of their
/// panel.
struct ScreenLayout {
    int Left = 0, Width = 15000, Top = 0, Height = 11500;
    int CentreX = 0, CentreY = 0;  ///< the point on which other windows are centred
    double Pane1 = 0.3, Pane2 = 0.35, Pane3 = 0.6, Pane4 = 0.4, Pane5 = 0.6;
};
extern ScreenLayout glb_ScreenLayout;

/// The text of rows that can't be worked on now.
inline constexpr QRgb glb_lngGrey = 0xFFB4B4B4;

// Who is logged on. LoadUserProfile fills the rest of this page.
extern QString glb_strUserName;
extern QString glb_strWinLogin;
extern QString glb_strFullName;
extern QString glb_strUserType;
extern QStringList glb_UserGroups;  ///< names of the groups the user belongs to

extern QString glb_strEmailAddress;
extern QString glb_strMailType;
extern QString glb_strEmailProfile;
extern QString glb_strInterface;  ///< the layout of the user's desk grid
extern QString glb_strDeskKind;   ///< DRAWING or MAINT
extern QString glb_strPreferences;
extern QString glb_strRedlineExt;  ///< of the user's markup files, without dot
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
