#include "docfiles/state.h"

DocRecord glb_RecoverDoc;
qint16 glb_intEditSessions = 0;
QStringList glb_ViewedFiles;
QSet<std::pair<QString, QString>> glb_TrustedApplications;
