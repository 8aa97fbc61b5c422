#pragma once

#include "register/doc_record.h"

/// In-use marks, register locks and owners. Each of these asks and tells what it must.

/// Frees every document of the main register.
void clearFileLocks();
void clearRegisterLocks();
void clearLock(const DocRecord& document);

void makePublic(const DocRecord& document);
void setOwner(const DocRecord& document);
