#pragma once

#include "register/doc_record.h"

extern DocRecord glb_CurrentDoc;  ///< the document selected on the desktop
extern DocRecord glb_SessionDoc;  ///< the one whose edit session the check-in closes

/// The desk on the screen: 0 to 3 trays of documents, 4 parts, 5 equipment items.
extern qint16 glb_IntCurrentDesktop;
