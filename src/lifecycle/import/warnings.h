#pragma once

#include "lifecycle/import/check.h"

/// What a person should know before he decides about a file that clashes with what is registered.

/// A list of files begins with this notice, unless something worse has been said already. Whoever chooses the
/// first solution without reading must not give up ours for another document.
void tellFirst(ImportStatus& status, const QString& notice, const QString& safest);
void warn(ImportStatus& status, const QString& notice, const QString& safest, const QString& details);
/// Unless there is such a notice.
void offerFirst(ImportStatus& status, const QString& solution);

/// The sender may have issued what is still a draft here.
void tellWhatReplacingLeaves(ImportStatus& status, const DocRecord& named, const DocRecord& incoming);

/// Who gets a drawing sends it back with remarks, under the name that it went out by, or says "comments"
/// behind that. Nobody should put those in force. Empty for any other file.
[[nodiscard]] QString whyWithRemarks(const QString& file, const DocRecord& ours);
void tellThatItWasSent(ImportStatus& status, const DocRecord& ours, const QString& file);

/// Names such as "IMG-20260512-WA0001" give many files one number, so do long ones that begin alike, and each
/// supplier has a "Datasheet". Whoever takes a file for another's revision can see by this whether it is one.
void tellWhatItCameAs(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);
void tellWhatDiffers(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);

/// A mail is named like the drawing that it brings, but isn't that drawing's next revision.
void tellThatItIsWrapped(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);

inline const QString mayNotBeInForce = QStringLiteral("May not be in force");
/// Designers send a draft under the name of the drawing in force, and say so behind it. Empty for any other.
[[nodiscard]] QString whyNotInForce(const DocRecord& incoming);
void tellThatItMayBeADraft(ImportStatus& status, const DocRecord& incoming);

/// A colleague may have released the drawing for change himself, so that its next revision isn't a draft from
/// outside, or have gone on with one from there.
void tellWhoIsAtWork(ImportStatus& status, const DocRecord& ours, const DocRecord& incoming);

/// Architects number the drawings of each project from A-101 on. A project that is unknown here is only the
/// sender's name for ours.
void tellOtherProject(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);

/// A file that a colleague has stored since isn't the one that the person wants to replace: it makes another
/// conflict, for which nothing has been chosen yet. Nor may he want his .DWG to become a client's .PDF.
void tellWhatIsReplaced(ImportStatus& status, const DocRecord& target, const DocRecord& incoming);

/// Senders send a file again, or each drawing as two files of one name, which are kept together. Nobody
/// should make another revision or sheet of what the document has. A draft may come again to be issued.
void tellThatDraftIsThere(ImportStatus& status, const DocRecord& draft, const DocRecord& incoming);
void tellWhatHasCome(ImportStatus& status, const DocRecord& existing, const QString& file);

/// Nor should a drawing become another revision by the .PDF of it that comes later.
void tellWhatGoesBeside(ImportStatus& status, const DocRecord& existing, const DocRecord& incoming);
