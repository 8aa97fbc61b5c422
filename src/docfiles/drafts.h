#pragma once

#include "register/doc_record.h"

/// Asks if drafts would go to somebody beside their revisions in force: a release puts both on the desktop,
/// and they are soon ticked together. Whoever sends, copies or prints for others asks this.
[[nodiscard]] bool maySendDrafts(const QList<DocRecord>& documents);
