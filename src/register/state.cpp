#include "register/state.h"

DocRecord glb_CurrentDoc;
DocRecord glb_SessionDoc;
qint16 glb_IntCurrentDesktop = 0;
