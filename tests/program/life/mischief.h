#pragma once

#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "program/life/chance.h"
#include "register/doc_record.h"

namespace life {

/// What a stranger may write where this office expects something sensible, by mistake or on purpose.
class Mischief {
public:
    explicit Mischief(Chance& chance) : m_chance(chance) {}

    /// For any field, or for a file's name. What was there before may be part of it.
    [[nodiscard]] QString text(const QString& before);
    /// A name that the machine takes: anything without its own separator.
    [[nodiscard]] QString fileName(const QString& before);
    /// Spoils some of the fields that a sender fills in.
    void spoil(DocRecord& document);
    /// Leaves out, repeats, exchanges or cuts lines.
    void spoil(QStringList& lines);
    /// Changes, cuts or repeats some bytes.
    void spoil(QByteArray& content);
    /// Changes a column, but none of these, in the rows that a table has about a document. Says what it is
    /// then; nothing when there is no such row.
    QString spoil(const BorrowedTable& table, const DocKey& document, const QStringList& spared = {});
    /// Adds a row to a table as others there are, but for these fields: by preference like one about this
    /// document. False if the table doesn't take it.
    static bool addLike(const BorrowedTable& table, const DocKey& document,
                        const QMap<QString, QVariant>& changed);

private:
    Chance& m_chance;
};

}  // namespace life
