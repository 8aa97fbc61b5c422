#pragma once

#include "docfiles/session/edit_session.h"

/// The ends of an edit session. Each reports its own failure; the session is then still there, with its files
/// and its mark, and can be taken up again.

struct CheckIn {
    QString status;                       ///< empty keeps the document's
    QString notes = QStringLiteral("-");  ///< "-" keeps the document's
    /// As they were stored when the person began, if others may have written notes since.
    std::optional<QString> notesAtFirst = {};
    QString developmentNote;
    bool withPartsList = false;  ///< a list that the application left takes the place of the sheet's
};

enum class CheckedIn {
    Done,
    Declined,  ///< the person said No to a question, and nothing has changed
    Failed
};
/// Stores the working set in the document's place and frees the document. Work that can't go there, because
/// somebody else has the document, or has changed or issued it meanwhile, is rescued instead. A session that
/// only viewed is discarded.
[[nodiscard]] CheckedIn CheckInDoc(EditSession session, const CheckIn& wanted);
/// Discards the working set and frees the document; the notes are stored all the same.
[[nodiscard]] bool abandonSession(const EditSession& session, const CheckIn& wanted);
/// Sends a document that was only just registered to the recycle folder.
[[nodiscard]] bool recycleSession(const EditSession& session);

/// Whether the person logged on may end a session, which may be somebody else's; tells so when not.
[[nodiscard]] bool checkMayEnd(const EditSession& session, const DocRecord& document);
[[nodiscard]] bool mayRecycle(const DocRecord& document);
/// The levels at which a document can be checked in.
[[nodiscard]] QStringList subLoadIssueLevels(const DocRecord& document);
