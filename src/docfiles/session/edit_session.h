#pragma once

#include <QMap>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// Size and time of the files of one base name, by their extensions in capitals.
struct FileStamp {
    qint64 size = -1, modified = 0;
    bool operator==(const FileStamp&) const = default;
};
using FileStamps = QMap<QString, FileStamp>;
[[nodiscard]] FileStamps stampsOf(const QString& base);
[[nodiscard]] FileStamps stampsOfFiles(const QStringList& paths);
/// Some machines tell FOLIANT.pdf, which a program has made, from the FOLIANT.PDF that it was given. That one
/// goes if it is still as it was, though its sender's clock may have been ahead of ours.
void removeEarlierTwins(const QString& base, const FileStamps& before);

/// The work on one document in the workstation's working set. It is kept in two files there: DBREC.BIN, which
/// other programs read and write too, and SESSION.JSN with what only this program needs. Both stay until the
/// session is finished or its files are rescued.
struct EditSession {
    DocKey document;
    QString user;
    bool edits = false;  ///< else it only views
    QString partNo, title;
    QString fileDesc;  ///< where the document lay when an edit began
    QDateTime started, ended;

    bool marked = false;    ///< it has marked the document as in use, or is about to
    bool ready = false;     ///< the working set is complete and may have been worked on
    bool finished = false;  ///< its work is stored; what is left in the working set goes
    /// The files as they were checked out, at their place and in the working set. Unknown (empty) for a
    /// session that another program recorded.
    FileStamps stored, working;
    QString content;  ///< of the document's own file then, as files::quickMarkOf tells it

    [[nodiscard]] static EditSession of(const DocRecord& document, bool edits);

    [[nodiscard]] QString mode() const { return edits ? "EDIT" : "VIEW"; }
    /// What the document's USE holds while this session has it.
    [[nodiscard]] QString mark() const { return ("BY " + user).left(40).trimmed(); }
    [[nodiscard]] bool holds(const DocRecord& now) const;
    /// In days, until now while it has not ended.
    [[nodiscard]] double duration() const;
    /// "hh:mm:ss", with as many hours as it took.
    [[nodiscard]] QString durationText() const;
};

// Failures of these go to the caller.

void WriteSessionRecord(const EditSession& session);
/// The session that DBREC.BIN names; nothing when there is no such file.
[[nodiscard]] std::optional<EditSession> ReadSessionRecord();
/// SESSION.JSN alone. It is written before the document is marked, so that a check-out that was cut off can
/// be undone.
void writeSessionState(const EditSession& session);
[[nodiscard]] std::optional<EditSession> readSessionState();
void forgetSession();

/// Frees the document if the session holds it, and gives it as it is now.
std::optional<DocRecord> releaseMark(const EditSession& session);

/// Whether a new session record waits to be shown by the banner.
[[nodiscard]] bool newSessionSignalled();
void signalNewSession(bool waiting);
