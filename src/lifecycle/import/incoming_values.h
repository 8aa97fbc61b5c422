#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// What a document of ours takes over from one that arrives for it.

/// What people have noted on it, but not when it was imported there.
[[nodiscard]] QString sendersNotes(const DocRecord& received);
/// The sender's notes, and the day.
[[nodiscard]] QString importNotes(const DocRecord& incoming);
/// What people have noted on our document stays, but not what an earlier import has.
[[nodiscard]] QString notesWithOurs(const DocRecord& incoming, const DocRecord& ours);

/// Where types of documents have workflows, one that only its sender has is none. Somebody chooses the type,
/// as for a file that comes without any.
void leaveTypeToBeChosen(DocRecord& received);

/// The members that somebody has typed for the file. Number, status and file follow from the solution.
void takeTyped(DocRecord& record, const DocRecord& incoming, const QStringList& typed);
void takeFile(DocRecord& record, const DocRecord& incoming);
/// What comes in force at once, or goes straight to the archive, was issued by its sender.
void takeIssuer(DocRecord& record, const DocRecord& incoming);
void takeStatus(DocRecord& record, const DocRecord& incoming);
