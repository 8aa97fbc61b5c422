#pragma once

#include "register/doc_record.h"

/// Puts a document into a tray, once. Without a table it is the tray on the screen, whose list shows it at
/// once; while parts or equipment items are shown, the first tray takes it.
void AddRecToDesktop(const DocRecord& document, const QString& table = {});
/// The same by number, from the register named or else from the archive. Gives the register that has the
/// document; empty, and the person has been told, when neither has.
QString AddDocToDesktop(const QString& number, const QString& sheet, const QString& source);
