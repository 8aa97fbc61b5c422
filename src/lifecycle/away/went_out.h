#pragma once

#include <QDateTime>
#include <QMultiHash>
#include <QVariantList>

#include "foundation/doc_key.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "register/doc_record.h"

/// Where a document's files are, without what a delivery has said about it.
[[nodiscard]] QStringList filesOf(const DocRecord& document, files::Look look = files::Look::Again);

/// Takes the name of a session for this data set. False when it has been taken before.
[[nodiscard]] bool beginSession(const QString& name);

/// Stands in place of a session for what went to a stick or a disc, document by document.
inline const QString mediumSession = QStringLiteral("OFFLINE");

/// What a session took along: size and hash of each file, as the host had it. By them it is told which side
/// has changed a file since. Its time doesn't say: it travels with the file.
class WentOut {
public:
    explicit WentOut(QString session);
    /// Knows of this document alone.
    WentOut(QString session, const DocKey& document);

    /// The minute that the session is named after; invalid for another kind of name.
    [[nodiscard]] QDateTime begun() const;
    /// False for a session from before this was kept.
    [[nodiscard]] bool isKept() const { return !m_contents.isEmpty(); }
    [[nodiscard]] bool has(const DocKey& document) const;
    /// Whether a file on the portable data set is just what the session had of it.
    [[nodiscard]] bool isAsSent(const DocKey& document, const QString& file) const;
    /// Whether the session has ever had it so.
    [[nodiscard]] bool hasHad(const DocKey& document, const QString& file) const;
    /// Tells many that aren't, and reads none.
    [[nodiscard]] bool hasOtherSize(const DocKey& document, const QString& file) const;

    struct Changes {
        bool away = false, here = false;
    };
    /// Of a file on the portable data set, and of the host's in its place. For a document that this session
    /// knows nothing of, their times decide.
    [[nodiscard]] Changes changes(const DocKey& document, const QString& away, const QString& here) const;

    using Contents = QList<std::pair<QString, QString>>;  ///< by extension
    /// Reads each file to its end.
    [[nodiscard]] static Contents contentsOf(const QStringList& files);
    /// Call it before the files are copied: what is saved in between then counts as a change. What the
    /// session had of the document stays, since a transfer that was cut short may have copied either.
    void add(const DocKey& document, const Contents& contents);
    void add(const DocKey& document, const QStringList& files) { add(document, contentsOf(files)); }
    /// When its own file was written that went out; invalid if that wasn't noted.
    [[nodiscard]] QDateTime writtenAt() const { return m_writtenAt; }
    void addWritten(const DocKey& document, const QDateTime& when);
    /// Once the document goes on in another session.
    void forget(const DocKey& document);
    /// Once all of them are back.
    void forget();

private:
    void read(const QString& where, const QVariantList& values);
    void remember(const DocKey& document, const QString& extension, const QString& content);
    [[nodiscard]] bool hasChanged(const DocKey& document, const QString& file) const;

    QString m_session;
    QDateTime m_writtenAt;
    QMultiHash<QString, QString> m_contents;  ///< by document, and by document and extension
};
