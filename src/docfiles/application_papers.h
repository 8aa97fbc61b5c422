#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Which papers belong to an application: those that came with its submission, and those in its folder.

/// Of what came with a submission. Empty, too, when the settings name no field for it.
[[nodiscard]] QString submissionIdOf(const DocRecord& document);
/// The reference that its application has in the back office, under which it is published.
[[nodiscard]] QString backOfficeIdOf(const DocRecord& document);
/// A document of an application says itself whose it is: by that its applicant is found, and it is published.
/// Who files it with another application is told.
void tellOfOtherApplication(const DocKey& folder, const QList<DocKey>& documents);
/// The next revision of an application's form has its reference, too: the back office may have registered the
/// application while the form was being changed. From other papers somebody may have taken a wrong one.
void keepReference(DocRecord& form, const DocRecord& before);
/// Whether it came with another submission than an application in whose folder it lies, perhaps as an
/// example.
[[nodiscard]] bool isOfOtherSubmission(const DocRecord& document, const DocRecord& application);
/// Whether both have one reference. Amended plans come as a submission of their own.
[[nodiscard]] bool areOfOneCase(const DocRecord& one, const DocRecord& other);
/// Whether it lies in an application's folder beside its own one's: whoever publishes that application, or
/// takes it off the web site, doesn't mean the other applicant's page.
[[nodiscard]] bool isExampleIn(const DocRecord& application, const DocRecord& document);
/// What the reviewers of an online consultation have written, as a file and as the document that it becomes.
[[nodiscard]] bool isConsultationComments(const QString& fileName);
[[nodiscard]] bool isConsultationComments(const DocRecord& document);
/// Whether a file brings earlier comments than ours: somebody may choose an earlier consultation's folder
/// again.
[[nodiscard]] bool areEarlierComments(const QString& file, const DocRecord& ours);
/// The folders in which a document lies as one of an application's papers. The next revision lies in none
/// until it is issued. An archived application's folder is in the archive, but an archived paper stays in
/// that of the main register.
[[nodiscard]] QList<DocKey> foldersAround(const DocRecord& document);
/// One of the office's own letters may lie in the folders of several applications, and be on the web site
/// with each of them: their references, without this one.
[[nodiscard]] QStringList otherReferences(const DocRecord& document, const QString& reference);
/// A request to take it off names one of them: what is to be told of the others, if any.
[[nodiscard]] QString noteOnOtherReferences(const DocRecord& document, const QString& reference);
/// A further sheet of one of an application's papers lies where that lies. Others of that applicant and his
/// application's folder would be looked for there, and withdrawn without it.
void fileWithOtherSheet(const DocKey& other, const DocKey& sheet);
