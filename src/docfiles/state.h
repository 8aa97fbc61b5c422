#pragma once

#include "register/doc_record.h"

/// The document of the edit session that was interrupted, or that another program started this one for; empty
/// when there is none.
extern DocRecord glb_RecoverDoc;
