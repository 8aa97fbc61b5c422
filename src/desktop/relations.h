#pragma once

#include <QHash>

#include "foundation/doc_key.h"

/// A table that leads from documents, or parts, to others: what every outline below a row is made from. A
/// part stands in a DocKey with its number alone.
struct Relation {
    QString table, alias;
    QStringList from;  ///< number and perhaps sheet of what is asked about
    QStringList to;    ///< number, perhaps sheet, perhaps register of what it leads to
    Qt::SortOrder order = Qt::AscendingOrder;
};

/// What a relation says about many documents, read in a few statements. Rows without a number, and those that
/// lead outside the registers, are left out.
class Links {
public:
    Links(const Relation& relation, const QList<DocKey>& asked) { add(relation, asked); }
    /// What another table says, too. A link that stands in both counts once.
    void add(const Relation& relation, const QList<DocKey>& asked);

    /// In the relation's order of numbers.
    [[nodiscard]] QList<DocKey> of(const DocKey& document) const { return m_found.value(keyOf(document)); }
    [[nodiscard]] QList<DocKey> all() const;

    /// The same for all spellings of one sheet. A link that names no sheet means the first.
    [[nodiscard]] static QString keyOf(const DocKey& document);

private:
    QHash<QString, QList<DocKey>> m_found;
};
