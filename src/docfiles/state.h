#pragma once

#include "register/doc_record.h"

/// The document of the edit session that was interrupted, or that another program started this one for; empty
/// when there is none.
extern DocRecord glb_RecoverDoc;

/// Documents that a person has open for editing, each in a program that this one waits for.
extern qint16 glb_intEditSessions;
