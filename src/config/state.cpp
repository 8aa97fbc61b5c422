#include "config/state.h"

QList<FieldDef> glb_FieldDefs;
ServerSettingsRecord glb_ServerSettings;
UserDeskSettings glb_UserDeskSettings;
QStringList glb_RegisterNames;
QString glb_strPrintFile;
QString glb_strCompany;
QString glb_strSubIDField, glb_strBcIDField;
