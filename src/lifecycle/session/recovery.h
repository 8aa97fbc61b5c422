#pragma once

#include "docfiles/session/edit_session.h"

/// What is left in the working set when a session was cut off. Work that is set aside goes to the folder
/// Orphans. When somebody else does it, the owner gets a message that says where his work lies.

/// At the start of the program: the session that was never ended, whose document becomes glb_RecoverDoc.
/// Without one, a check-out that was cut off is undone and working files that belong to no session are
/// rescued; after a rescue the program ends.
[[nodiscard]] std::optional<EditSession> ReadRecoverInfo();

/// Warns, asks for a name, moves the working set into the folder Orphans and ends the session that it
/// belonged to. False when there was nothing to move, or it failed. The start of the program asks for a
/// restart.
bool BackupOrphanFiles(bool askForRestart = true);

/// The same without questions, for work that can't be checked in for the reason given.
[[nodiscard]] bool rescueSession(const EditSession& session, const QString& reason);

/// Moves the work on a document that has gone into the local folder BACKDIR, and tells the person. With
/// keepWorkingSet only a copy goes there, without a word, so that the session can be taken up again.
[[nodiscard]] bool SaveToBackDir(const DocKey& document, bool keepWorkingSet = false);

/// Moves single working files into the folder Orphans under a document's name and tells the person, with the
/// reason, where they lie. False when they have stayed.
bool keepInOrphans(const QString& name, const QStringList& paths, const QString& reason);

/// An editor that still shows an earlier document saves it into the working set of the present one. Such a
/// file goes to the folder Orphans under its own document's number. False when one has stayed.
bool setLateSavesAside(const EditSession& session);

/// Deletes the working set and frees what the session holds: for files that nobody has worked on.
void discardSession(const EditSession& session);

/// Before a check-out: takes up or rescues whatever lies in the working set. False when it isn't empty
/// afterwards; the person knows why.
[[nodiscard]] bool vacateWorkingSet();
