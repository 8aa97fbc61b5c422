#pragma once

#include <QList>
#include <optional>

#include "register/doc_record.h"

/// Under which reference of the back office a document is published. Failures are thrown.

/// Its own, else that of the application with which this is done, else that of a related document; empty
/// without any. What is to be taken off the web site may belong to an archived application.
[[nodiscard]] QString referenceOf(const DocRecord& document, bool unpublish, const QString& application = {});
/// The same for a request. Without an application the person is asked where it isn't clear, and may mean
/// none.
[[nodiscard]] std::optional<QString> referenceFor(const DocRecord& document, bool unpublish,
                                                  const QString& application);

/// What belongs to an application may have taken over the reference that this had then. That may have been
/// corrected since, or be another case's: the back office can register an application again, and a letter may
/// have been filed with the wrong one first. Asks once whether the papers get that of their application
/// before they are published, and leaves those out that don't. True when it has asked.
bool bringReferencesUpToDate(QList<DocRecord>& papers);
