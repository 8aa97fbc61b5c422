#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Puts a document into a tray, once. Without a table it is the tray on the screen, whose list shows it at
/// once; while parts or equipment items are shown, the first tray takes it. False, and the person has been
/// told, when the tray can't be written.
[[nodiscard]] bool AddRecToDesktop(const DocRecord& document, const QString& table = {});
/// The same by number, from the register named or else from the archive. Gives the register that has the
/// document; empty, and the person has been told, when neither has or it can't be added.
[[nodiscard]] QString AddDocToDesktop(const QString& number, const QString& sheet, const QString& source);
/// The same for a revision that has just been made of a document there. The tray of recent documents only
/// fills itself when people turn to it, so the first one gets it, too.
bool addRevisionToDesk(const DocRecord& revision);
/// Once a revision has replaced another: where that one lies in the tray on the screen, it takes its place.
/// Otherwise the person would lose a drawing of the set that he has gathered there.
void replaceOnDesk(const DocKey& earlier, const DocRecord& revision);
