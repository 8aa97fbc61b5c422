#pragma once

#include <QDateTime>
#include <QMultiHash>

#include "foundation/doc_key.h"
#include "foundation/text.h"

class BorrowedTable;

/// Takes the name of a session for this data set. False when it has been taken before.
[[nodiscard]] bool beginSession(const QString& name);

/// Stands in place of a session for the copies that stayed on a portable data set when it came back.
[[nodiscard]] QString returnedCopies(const QString& session);

/// What a session took along: size and hash of each file, as the host had it. By them it is told which side
/// has changed a file since. Its time doesn't say: it travels with the file.
class WentOut {
public:
    explicit WentOut(QString session);

    /// The minute that the session is named after; invalid for another kind of name.
    [[nodiscard]] QDateTime begun() const;
    /// False for a session from before this was kept.
    [[nodiscard]] bool isKept() const { return !m_contents.isEmpty(); }
    [[nodiscard]] bool has(const DocKey& document) const;
    /// Whether a file on the portable data set is just what the session had of it.
    [[nodiscard]] bool isAsSent(const DocKey& document, const QString& file) const;
    /// Tells many that aren't, and reads none.
    [[nodiscard]] bool hasOtherSize(const DocKey& document, const QString& file) const;

    struct Changes {
        bool away = false, here = false;
    };
    /// Of a file on the portable data set, and of the host's in its place. For a document that this session
    /// knows nothing of, their times decide.
    [[nodiscard]] Changes changes(const DocKey& document, const QString& away, const QString& here) const;

    /// Call it before the files are copied: what is saved in between then counts as a change. What the
    /// session had of the document stays, since a transfer that was cut short may have copied either.
    void add(const DocKey& document, const QStringList& files);
    /// Once the document goes on in another session.
    void forget(const DocKey& document);
    /// Once all of them are back.
    void forget();

private:
    void remember(const DocKey& document, const QString& extension, const QString& content);
    [[nodiscard]] bool hasChanged(const DocKey& document, const QString& file) const;

    QString m_session;
    QMultiHash<QString, QString> m_contents;  ///< by document, and by document and extension
};
