#pragma once

#include "desktop/search/search.h"

/// Brings found documents onto the tray without asking, at most so many. False
/// when the person may see none of them, and has been told, or is about to leave: then nobody waits for it.
bool takeFirst(const QList<FoundDocument>& documents, qsizetype most, const Manner& manner);
