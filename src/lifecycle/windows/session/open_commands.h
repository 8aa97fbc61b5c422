#pragma once

#include "register/doc_record.h"

class Folfound;

/// Adds Edit/Open and View to the desktop.
void addOpenCommands(Folfound& desktop);

/// Shows a document's own file in another program and waits for its end.
void subExtQuickView(DocRecord document);
