#pragma once

#include "register/doc_record.h"

/// A document of the main register may have an owner, who alone may change it.

/// In capitals; empty when there is none.
[[nodiscard]] QString GetDocOwner(const QString& number, const QString& sheet);
/// Without a name the document belongs to nobody.
void SetDocOwner(const QString& number, const QString& sheet, const QString& owner);

/// Whether the person logged on may edit it. When it is somebody else's, this tells so.
[[nodiscard]] bool CheckDocOwner(const DocRecord& document);
