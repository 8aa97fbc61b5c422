#pragma once

#include "register/doc_record.h"

/// What a document's status and marks allow.

struct StatusRules {
    bool fieldsLocked = false;  ///< only a few properties may be edited
    bool changeLocked = false;  ///< only a supervisor may archive it
    bool statusFixed = false;   ///< the status can't be picked by hand
    bool underChange = false;   ///< a revision that replaces its predecessor when it is issued
    bool issued = false;        ///< its file isn't replaced
};
[[nodiscard]] StatusRules rulesOfStatus(const QString& status);

[[nodiscard]] bool isInUse(const DocRecord& document);
[[nodiscard]] bool isOffline(const DocRecord& document);
[[nodiscard]] bool isInWorkflow(const DocRecord& document);
[[nodiscard]] bool isInRegister(const DocRecord& document, QStringView source);

/// "A-100 Sht. 01"
[[nodiscard]] QString sheetName(const DocRecord& document);

// Why something can't be done, for the person; empty when it can.

[[nodiscard]] QString objectionToEditing(const DocRecord& document);
/// The same for work on its files, which also needs the document to be free.
[[nodiscard]] QString objectionToMoving(const DocRecord& document);
[[nodiscard]] QString objectionIfInUse(const DocRecord& document);

/// Tells an objection. True when there was one.
[[nodiscard]] bool refused(const QString& objection);
