#pragma once

#include "register/doc_record.h"

/// Adding files to an application. Both show the communications centre on its inbound page, where the files
/// wait for their import, and return when it is closed.

/// Asks for the files. The centre closes when that is cancelled.
void subBulkAddToApp(const DocRecord& application);
/// Asks for the folder in which a consultation's files have come back, starting at the one named after the
/// back-office reference, or else the submission id.
void subCopyFromParley(const DocRecord& application, const QString& subId, const QString& boId);
