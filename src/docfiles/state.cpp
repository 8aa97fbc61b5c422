#include "docfiles/state.h"

DocRecord glb_RecoverDoc;
qint16 glb_intEditSessions = 0;
QSet<std::pair<QString, QString>> glb_TrustedApplications;
