#pragma once

#include <QDateTime>

#include "foundation/doc_key.h"

class BorrowedTable;

/// Who was sent a document, and where the register tree shows it. What gives no answer here has been done
/// when it returns: otherwise it is a Failure.

struct DistributionItem {
    QString Name, Date, Comment;  ///< the date as text, dd/mm/yyyy
    bool Returned = false;        ///< the copy came back
    bool Actioned = false;        ///< it was sent
    QString TransID;              ///< of the transmittal it went out under
    qint32 ID = -1;               ///< tells apart several rows of one person; -1 adds one
};
/// In the order of their names.
[[nodiscard]] QList<DistributionItem> LoadDistributionList(const DocKey& document);
/// The same from another data set's table.
[[nodiscard]] QList<DistributionItem> LoadDistributionList(const BorrowedTable& table,
                                                           const DocKey& document);
/// The same, also of a document that was moved to the archive alone: its list has stayed in the main
/// register.
[[nodiscard]] QList<DistributionItem> recipientsOf(const DocKey& document);
/// Adds a row, or writes the one of that person and ID. Reports its own failure and answers False.
[[nodiscard]] bool AddDistributionItem(const DocKey& document, const DistributionItem& item);
/// Adds the same row for several documents. One that says "sent" takes the place of those by which that
/// person has waited for them, under his name or as he is called besides: people type full names and
/// addresses. Whoever was sent a draft, or a revision, while a colleague issued it or the next one waits for
/// what is issued.
[[nodiscard]] bool AddDistributionItems(const QList<DocKey>& documents, const DistributionItem& item,
                                        const QStringList& calledBesides = {},
                                        const QList<DocKey>& drafts = {});

/// Adds the list that a document has brought from another data set, where it was made. Reports its own
/// failure and answers False.
[[nodiscard]] bool addFromElsewhere(const DocKey& document, const QList<DistributionItem>& list);

/// The name that stands for every recipient; nobody can be added under it.
inline const QString allRecipients = QStringLiteral("*DELETE*");
void DeleteDistributionItem(const DocKey& document, const QString& name);

/// Whether anybody waits for a document that is issued now: who is on the list of the revision before, if
/// there is one, and whoever was sent this one as a draft.
[[nodiscard]] bool HasRecipients(const QString& before, const DocKey& issued);

/// Puts those who are to have a document on the list of its next revision, which is in the main register, as
/// of today. All of them wait for that one, and so does whoever was sent it as a draft. Without a revision
/// before, give the document itself twice. Reports its own failure and answers False.
[[nodiscard]] bool DistDupe(const DocKey& document, const DocKey& successor);

/// Puts whoever is on the list of a revision that is being deleted on that of the one before, which goes on
/// in its place: otherwise nobody would know who has a copy of it, and needs the right one.
void handBackRecipients(const DocKey& deleted, const DocKey& before);

/// Puts a document sheet into a container of the register tree, once.
void AddTreeGroup(const QString& number, const QString& sheet, const QString& container);

struct TransHeader {
    QString Transid, Company;
    QString FAO;  ///< for the attention of
    QDateTime Date;
    QString By, Comments1, Comments2;
    bool Commited = false;
};
/// Adds or rewrites a transmittal's header. An empty date and an empty creator get now and the person logged
/// on, in the header too.
void SaveTransHeader(TransHeader& header);
