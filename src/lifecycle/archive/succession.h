#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What a revision takes over from the one before it, whatever way it comes here: by a release, from a file
/// or a delivery, or back from a laptop. Call these inside the transaction that stores its row; a failure is
/// thrown.

/// Its history says from which legend it came to its own, today and by whoever is logged on.
void addRevisionStep(const DocRecord& before, const DocRecord& after, const QString& reason,
                     const QString& changeNotes = {});

/// A revision is made. It is as protected as the one before, lies in the same tree groups, refers to the same
/// documents, has the same parts list, and continues its history. The reason stands in the history; without
/// one, somebody else adds that step.
void beginRevision(const DocRecord& before, const DocRecord& made, const QString& reason,
                   const QString& changeNotes = {});

/// The same where only the archive has the one before: the new one continues its history, which is also the
/// revision table on the drawing, and refers to the same documents.
void goOnFromArchived(const DocRecord& before, const DocRecord& made);

enum class Recipients { HandedOn, LeftBehind };
/// It comes in force, and the one before goes to the archive, where that keeps all its rows. The new one
/// takes its place in the folders and tree groups of the main register, holds what it held, and waits to be
/// sent to its recipients. One that was never under way needs both functions.
void comeInForce(const DocRecord& before, const DocRecord& next,
                 Recipients recipients = Recipients::HandedOn);
/// The same where only the archive has the one before, if there is any: somebody has archived it, or deleted
/// the next one.
void succeedArchived(const DocRecord& next, Recipients recipients = Recipients::HandedOn);

/// It is issued or approved under its own number. Whoever was sent it before waits for it as it is now.
void recipientsWaitAgain(const DocRecord& document);
