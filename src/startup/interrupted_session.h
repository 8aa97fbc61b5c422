#pragma once

#include "startup/services.h"

/// What becomes of an edit session that an earlier run of the program left open. Without the subsystems that
/// can end one, it stays as it is.

/// Asks whether to take it up.
void OfferSessionRecovery(const Subsystems& subsystems);
/// Makes its document the current one, and has it checked in.
void TakeUpSessionDocument(const Subsystems& subsystems);

/// Whether the person wants to take up the session that a user had on a document.
[[nodiscard]] bool askToRecover(const QString& user, const DocRecord& document);
