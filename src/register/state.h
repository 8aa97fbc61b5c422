#pragma once

#include "register/doc_record.h"

extern DocRecord glb_CurrentDoc;  ///< the document selected on the desktop
extern DocRecord glb_SessionDoc;  ///< the one whose edit session the check-in closes
