#include "foundation/state.h"

QString glb_strLocalPath;
QString glb_strCentralPath;
QString glb_strDataPath;
QString glb_strTempPath;
QString glb_strProgPath;
QString glb_strDbKind;
QString glb_strProvider;
QString glb_strWildcard;
QString glb_strWildChar;
QString glb_strDateDelim;
QString glb_strDateFormat;
