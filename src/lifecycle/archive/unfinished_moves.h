#pragma once

#include <functional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// The main register and the archive are two files, and can only be committed one after the other. Who is cut
/// off between them leaves a copy in the archive of a document that stays. On a server that can't happen.

/// Takes that copy out of the archive, inside a transaction. Another document of its number is a Failure.
/// Gives the base of its files when only the archive has them: the main register alone was restored.
QString discardUnfinishedMove(const DocRecord& document);

/// Runs the step that moves a document's rows, and takes back what it has left when it fails. Otherwise the
/// equipment items go on to the successor, if there is one. Until then a file of the workstation says so,
/// which stays when nothing can be taken back, either.
[[nodiscard]] bool movedOrTakenBack(const DocKey& document, const DocKey& successor,
                                    const std::function<bool()>& move);

/// Takes back, or brings to an end, what such files tell of: when the program starts, and before the next
/// document moves.
void takeBackUnfinishedMoves();
