#pragma once

#include <QRgb>
#include <QString>
#include <QStringList>

#include "foundation/state.h"
#include "foundation/user.h"

/// What the whole run knows about this workstation, its data set and the person at it.

// This workstation.
extern QString glb_strRemDrive;  ///< the removable drive's letter
extern QString glb_strEdition;
extern QString glb_strTreeRootDrive;

// The start itself.
extern QString glb_strSwitch;     ///< the command line's switch, empty for an ordinary start
extern bool glb_blnCmdLineStart;  ///< started to show the documents of a reference
extern bool glb_blnSQLLog;        ///< searches log their statements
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
