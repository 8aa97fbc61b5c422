#include "startup/state.h"

QString glb_strRemDrive;
QString glb_strEdition;
QString glb_strTreeRootDrive;
QString glb_strSwitch;
bool glb_blnCmdLineStart = false;
bool glb_blnSQLLog = false;
QString glb_strImageRefine;
QString glb_strDataSetName;
bool glb_blnPlinth = false;
bool glb_blnPlinthDbFound = false;
bool glb_blnShowBanner = false;
bool glb_blnSolidEdge = false;
bool glb_blnTesser = false;
ScreenLayout glb_ScreenLayout;
