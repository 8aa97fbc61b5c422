#pragma once

#include "foundation/doc_key.h"

class QWidget;

/// Lists the documents attached to a message, to be viewed or put on the desk. Its owner stays usable; the
/// list of another message takes this one's place.
void ShowAttachments(QWidget* owner, const QList<DocKey>& documents);
