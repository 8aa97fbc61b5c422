#pragma once

#include <QHash>
#include <QSet>
#include <optional>

#include "foundation/text.h"
#include "register/doc_record.h"

/// The documents of one mail run and the files made of them. Each is read, made and, if that fails, reported
/// once, however many recipients get it. Every file has a folder of its own below TEMP\SEND, so that none
/// replaces or is packed into another; they stay there until the next run.
class Attachments {
public:
    /// With the whole set, a document is packed together with its markups and side files. The keys are those
    /// that document() will be asked for.
    Attachments(bool wholeSet, const QStringList& keys);

    /// Nothing for a document that is missing, or that the person may not send.
    [[nodiscard]] std::optional<DocRecord> document(const QString& keys);
    /// The path of the converted, packed or copied file; empty when it couldn't be made.
    [[nodiscard]] QString file(const DocRecord& document, const QString& format, const QString& compression);

    /// Copies a document's files and gives them a side file, for a package of several documents. Gives their
    /// path without an extension; empty when that failed.
    [[nodiscard]] QString packageMember(const DocRecord& document);
    /// Packs such members into a package of that name, and gives its path. Failures go to the caller.
    [[nodiscard]] QString package(const QString& name, const QStringList& members);
    /// Of a file that colleagues may replace before it has gone. Failures go to the caller.
    [[nodiscard]] QString copyOf(const QString& path);

private:
    [[nodiscard]] QString make(const DocRecord& document, const QString& format, const QString& compression);
    [[nodiscard]] QString through(const QString& utility, const QString& source, const QString& name,
                                  bool wholeSet);
    /// The document's files and a side file; its markups only with the whole set.
    [[nodiscard]] QString copyForPackage(const DocRecord& document, const QString& name);
    /// Whether a drawing's .PDF goes with what people have written into it: that is asked once.
    [[nodiscard]] bool mayGo(const DocRecord& document, const QString& plot);
    /// Somebody's offer may be named like a drawing, and lie beside that, or an export of it from before it
    /// was changed. Who sends the drawing may not think of these: he is asked once.
    void leaveOutOthersBeside(const QString& copy);
    /// What a recipient's import reads; the notes only with the whole set.
    void writeSideFile(DocRecord document, const QString& base) const;
    [[nodiscard]] QString newPlace(const QString& fileName);

    bool m_wholeSet;
    std::optional<bool> m_withRemarks, m_withPapers, m_withEarlier;
    QString m_folder;
    int m_places = 0;
    QHash<QString, std::optional<DocRecord>> m_found;  ///< as they are in their registers
    QHash<QString, std::optional<DocRecord>> m_documents;
    QHash<QStringList, QString> m_files;
    QSet<QString> m_memberNames;            ///< in capitals
    QHash<QString, QStringList> m_members;  ///< the files that each member of a package has
};
