#pragma once

#include <QStringList>

#include "docfiles/application_papers.h"
#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Applications as the registers know them: a form that carries a submission id and, once the back office has
/// registered it, a reference; the documents filed under it; and an overview that holds them all.

inline const QStringList applicationFileTypes = {".XLS", ".PDF", ".TIF", ".JPG"};

[[nodiscard]] bool isApplicationOverview(const DocRecord& document);
/// Whether it was added to an application later, as a letter.
[[nodiscard]] bool isAddition(const DocRecord& document);
/// Whether it is an application form. When it isn't, the user has been told why.
[[nodiscard]] bool fnCheckAppDoc(const DocRecord& document);

/// The form of the application to which a document belongs, as a letter or as its overview. What has a folder
/// of its own, or belongs to none, stands for itself.
[[nodiscard]] DocRecord formOf(const DocRecord& document);

/// The application files of the main and scan registers that the user may know of: those of a submission if
/// its id is given, else those of the reference. Reports its own failure.
[[nodiscard]] QList<DocRecord> fnFindDocBySubID(const QString& subId, const QString& reference);

/// The back-office reference of a folder that holds the document, or of a folder further up; empty without
/// one. An archived application goes on listing what was filed in it alone, such as a letter that is still on
/// the web site, but also what was taken out of it since.
[[nodiscard]] QString subGetRelatedBoID(const DocKey& document, bool alsoInArchive = false);

/// The applicant's e-mail address; empty when there is none.
[[nodiscard]] QString fnGetAppContactEmail(const DocKey& document);

/// A number for a document that is added to the application: after SUB7-3-1/A comes SUB7-4-1/ and the suffix.
/// The offset skips numbers that were given out but aren't registered yet. Empty, and the user has been told,
/// when none can be made.
[[nodiscard]] QString subGetNewAttNo(const DocKey& application, const QString& suffix, int offset = 0);

/// The record with which a file is registered as additional information; number and title are the caller's.
[[nodiscard]] DocRecord additionTo(const DocRecord& application, const QString& file);
