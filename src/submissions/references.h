#pragma once

#include <QList>

#include "register/doc_record.h"

/// What belongs to an application may have taken over the reference that this had then. That may have been
/// corrected since, or be another case's: the back office can register an application again, and a letter may
/// have been filed with the wrong one first. Asks once whether the papers get that of their application
/// before they are published, and leaves those out that don't. Failures are thrown.
void bringReferencesUpToDate(QList<DocRecord>& papers);
