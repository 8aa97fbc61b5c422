#pragma once

#include <functional>

#include "platform/ask/ask.h"
#include "platform/files/file_set.h"
#include "register/document_files.h"
#include "transmittals/remote/transfer.h"

class WentOut;

/// What the two directions of a transfer share.
namespace remote {

/// Ends the transfer of one document. The reason is told with the others when the run is over; without one
/// the user knows already.
struct NotTransferred {
    QString reason;
};
/// Throws NotTransferred for an objection that isn't empty.
void refuseIf(const QString& objection);

/// Goes through the ticked rows, and stops when the portable data set has gone or the person wants it.
class Run {
public:
    Run(Portable& portable, StatusLine& status) : m_portable(portable), m_status(status) {}

    /// False when the user may not transfer, or the main register doesn't open; the user has been told.
    [[nodiscard]] bool begin(const QString& starting);
    /// False when it stopped early.
    bool transfer(QList<TransferRow>& rows, const std::function<void(const DocKey&)>& one);
    void note(const QString& line) { m_notes.append(line); }
    /// Ten documents at most, and how many more there are; nothing when there are none.
    void note(const QString& heading, const QStringList& documents);
    /// Shows how it went, and the notes under their heading.
    void end(const QString& finished, const QString& heading);

private:
    Portable& m_portable;
    StatusLine& m_status;
    QStringList m_notes;
    QList<ask::Message> m_told;  ///< by the steps: a full disk would open a box for each document
    qsizetype m_left = 0;
};

/// Whether a document that is out went from the data set that the person is logged on to. A copy of the
/// office, made to try something out, has the same document and session, but its note names the original.
[[nodiscard]] bool isFromHere(const DocRecord& host);
/// The same for a session. A workstation may offer the data sets of several offices.
[[nodiscard]] bool isFromHere(const QList<TransferRow>& rows, const QString& session);

/// A document of the portable data set, with its file's name made safe.
[[nodiscard]] std::optional<DocRecord> readCopy(Portable& portable, const DocKey& key);
/// What is being edited there hasn't been checked in, and would be left behind.
[[nodiscard]] QString objectionToLeaving(const DocRecord& copy);
/// The session that a copy on the portable data set belongs to, or in which a document of the host went out
/// last. Empty when there is none.
[[nodiscard]] QString sessionOfCopy(const DocRecord& copy);
[[nodiscard]] QString sessionOfHost(const DocRecord& host);
/// Whether a document here is the one that a session took along, or from which a revision was made there.
/// Another may have its number since: after it was recycled, or an older backup restored that gives numbers
/// out again.
[[nodiscard]] bool isOriginalOf(const DocRecord& copy, const DocRecord& host, const DocKey& departed,
                                const WentOut& session);
/// The session in which a copy was brought back that has stayed there since.
[[nodiscard]] QString sessionOfReturned(const DocRecord& copy);
/// Whether a document of the portable data set has its files under this base name.
[[nodiscard]] bool isNamedOn(Portable& portable, const QString& base);
/// What its files are called in another folder.
[[nodiscard]] QString baseNameOf(const DocRecord& document);
/// The base name itself, or the first of BASE_2, BASE_3, ... that is free.
[[nodiscard]] QString firstFree(const QString& base, const std::function<bool(const QString&)>& isFree);
/// Puts one of two files that were both changed into the host's Recycle folder, and notes where it is.
void keepRival(const QString& file, const DocRecord& host, Run& run, const QString& which = "earlier file");
/// Copies a document's files as asked, or throws NotTransferred. One that names no file has nothing to copy.
void copyFiles(const DocRecord& from, const QString& target, const FilesToCopy& which);

}  // namespace remote
