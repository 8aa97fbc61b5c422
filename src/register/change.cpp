#include "register/change.h"

#include "foundation/db_access.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "platform/wait/no_events.h"
#include "register/document_state.h"
#include "register/read.h"

using database::Column;
using database::Connection;
using database::Type;

namespace {

/// Blanks around a text and fractions of a second aren't stored, so they are no difference.
bool sameValue(const QVariant& one, const QVariant& other) {
    if (one.typeId() == QMetaType::QString) return fnSafeTrim(one.toString()) == fnSafeTrim(other.toString());
    if (one.typeId() != QMetaType::QDateTime) return one == other;
    const auto seconds = [](const QDateTime& date) {
        return (date.isValid() ? date : values::unsetDate()).toSecsSinceEpoch();
    };
    return seconds(one.toDateTime()) == seconds(other.toDateTime());
}

QVariant storedValue(const Column& column, const QVariant& value) {
    if (column.type == Type::Date && !value.toDateTime().isValid()) return values::unsetDate();
    return column.type == Type::Text ? storedText(column, values::text(value)) : value;
}

/// Some tools store texts in the letters of their country, which a database file can't tell. No statement
/// finds such a text by what is read of it.
bool isLegible(const QVariant& value) {
    return !value.toString().contains(QChar::ReplacementCharacter);
}

/// A row as the database has it, and as the program reads it.
struct Row {
    QList<Column> columns;
    QVariantList values;
    DocRecord document;
};

QString name(const DocKey& key) {
    return key.DWGNO + " Sht. " + key.SHEETNO;
}

std::optional<Row> readRow(const BorrowedTable& documents, const DocKey& key) {
    auto rows =
        documents->read("SELECT * FROM " + documents.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                        {key.DWGNO, key.SHEETNO});
    if (!rows.next()) return std::nullopt;
    Row row{rows.description(), {}, documentOf(rows, key.DBSOURCE)};
    for (int column = 0; column < rows.columns(); ++column)
        row.values.append(rows.null(column) ? QVariant() : rows.value(column));
    if (rows.next()) throw Failure("A duplicate record for Document " + name(key) + " was found");
    return row;
}

ChangeResult gone(const DocKey& document) {
    return {
        ChangeResult::Gone,
        "Document " + name(document) + " has been archived, renumbered or deleted by somebody else meanwhile",
        {}};
}

void requireRegister(const QString& source) {
    if (!namesRegister(source)) throw Failure("'" + source + "' is not the name of a register");
}

class Change {
public:
    Change(const BorrowedTable& documents, const DocRecord& read, const DocRecord& wanted,
           const QStringList& reliedOn)
        : m_documents(documents), m_read(read), m_wanted(wanted), m_key(GetDocKey(read)) {
        for (const DocField& field : docFields())
            if (field.name != u"DBSOURCE" && !sameValue(field.value(read), field.value(wanted)))
                m_changed.append(&field);
        m_guarded = m_changed;
        for (const QString& name : reliedOn) {
            const DocField* field = docField(name);
            if (!field) throw Failure("A document has no field " + name);
            m_guarded.append(field);
        }
    }

    /// Looks first at the row as it was read just now, if that is handed over.
    ChangeResult run(std::optional<Row> known = {}) {
        if (m_changed.isEmpty() && waits::inTransaction()) lockRow();
        // The statement compares with the stored values, since several of them (Null, a blank) read alike.
        // It misses only when somebody wrote between the look and the write; the next look says what.
        for (int tries = 0; tries < 5; ++tries) {
            const std::optional<Row> row = known ? std::exchange(known, {}) : readRow(m_documents, m_key);
            if (!row) return gone(m_key);
            // What somebody has marked as in use keeps its number.
            const QString another = isInUse(m_read) ? QString() : objectionToAnother(m_read, row->document);
            if (!another.isEmpty()) return {ChangeResult::Gone, another, {}};
            if (!stillAsRead(row->document)) return changedMeanwhile(row->document);
            requireFreeKey();
            if (write(*row)) return {ChangeResult::Done, {}, written(*row)};
        }
        return changedMeanwhile(m_read);
    }

private:
    [[nodiscard]] ChangeResult changedMeanwhile(const DocRecord& now) const {
        return {ChangeResult::ChangedMeanwhile,
                "Document " + name(m_key) + " has been changed by somebody else meanwhile", now};
    }

    /// A server keeps others from a row only once the transaction has written it.
    void lockRow() const {
        m_documents->execute(
            "UPDATE " + m_documents.quoted() + " SET [USE] = [USE] WHERE [DWGNO] = ? AND [SHEETNO] = ?",
            {m_key.DWGNO, m_key.SHEETNO});
    }

    [[nodiscard]] bool stillAsRead(const DocRecord& now) const {
        // There are several ways to say that nobody uses a document.
        const bool isFree = !isInUse(m_read) && !isInUse(now);
        return std::all_of(m_guarded.begin(), m_guarded.end(), [&](const DocField* field) {
            return (isFree && field->name == u"USE") || sameValue(field->value(m_read), field->value(now));
        });
    }

    void requireFreeKey() const {
        const DocKey key = GetDocKey(m_wanted);
        if (key.DWGNO.isEmpty())
            throw Failure("An update of the Database failed due to an invalid Document Number");
        if (values::same(key.DWGNO, m_key.DWGNO) && values::same(key.SHEETNO, m_key.SHEETNO)) return;
        if (readRow(m_documents, key))
            throw Failure("An existing record for Document " + name(key) + " was found");
    }

    [[nodiscard]] bool write(const Row& row) const {
        QStringList assignments, conditions{"[DWGNO] = ?", "[SHEETNO] = ?"};
        QVariantList assigned, compared{m_key.DWGNO, m_key.SHEETNO};
        for (qsizetype at = 0; at < row.columns.size(); ++at) {
            const Column& column = row.columns[at];
            const DocField* field = docField(column.name);
            if (!m_guarded.contains(field)) continue;
            const QString quoted = Connection::quoted(column.name);
            if (isLegible(row.values[at])) {
                conditions.append(quoted + (row.values[at].isValid() ? " = ?" : " IS NULL"));
                if (row.values[at].isValid()) compared.append(row.values[at]);
            }
            if (!m_changed.contains(field)) continue;
            assignments.append(quoted + " = ?");
            assigned.append(storedValue(column, field->value(m_wanted)));
        }
        return assignments.isEmpty() ||
               m_documents->execute("UPDATE " + m_documents.quoted() + " SET " + assignments.join(", ") +
                                        " WHERE " + conditions.join(" AND "),
                                    assigned + compared) > 0;
    }

    /// Outside a transaction it is stored, whatever becomes of this look.
    [[nodiscard]] std::optional<Row> lookAgain() const {
        try {
            return readRow(m_documents, GetDocKey(m_wanted));
        } catch (const Failure&) {
            if (waits::inTransaction()) throw;
            return {};
        }
    }

    /// The row as it was found, with what has just been written.
    [[nodiscard]] DocRecord written(const Row& row) const {
        // A database may round dates.
        if (std::any_of(m_changed.begin(), m_changed.end(), [](const DocField* field) {
                return std::holds_alternative<QDateTime DocRecord::*>(field->member);
            }))
            if (const std::optional<Row> stored = lookAgain()) return stored->document;
        DocRecord document = row.document;
        for (const Column& column : row.columns)
            if (const DocField* field = docField(column.name); m_changed.contains(field))
                field->set(document, storedValue(column, field->value(m_wanted)));
        completeRead(document, m_changed.contains(docField(u"APPROVED")));
        return document;
    }

    const BorrowedTable& m_documents;
    const DocRecord &m_read, &m_wanted;
    const DocKey m_key;
    QList<const DocField*> m_changed, m_guarded;
};

}  // namespace

ChangeResult changeDocument(const BorrowedTable& documents, const DocRecord& read, const DocRecord& wanted,
                            const QStringList& reliedOn) {
    try {
        return Change(documents, read, wanted, reliedOn).run();
    } catch (const Failure& failure) {
        return {ChangeResult::Failed, failure.description(), {}};
    }
}

ChangeResult changeDocument(const DocRecord& read, const DocRecord& wanted, const QStringList& reliedOn) {
    try {
        requireRegister(read.DBSOURCE);
        return changeDocument(BorrowedTable("NEWMAIN", registerKey(read.DBSOURCE)), read, wanted, reliedOn);
    } catch (const Failure& failure) {
        return {ChangeResult::Failed, failure.description(), {}};
    }
}

ChangeResult changeDocument(const DocKey& document,
                            const std::function<DocRecord(const DocRecord& now)>& decide,
                            const QStringList& reliedOn) {
    try {
        requireRegister(document.DBSOURCE);
        const BorrowedTable documents("NEWMAIN", registerKey(document.DBSOURCE));
        const std::optional<Row> row = readRow(documents, document);
        if (!row) return gone(document);
        const DocRecord wanted = decide(row->document);
        return Change(documents, row->document, wanted, reliedOn).run(row);
    } catch (const Failure& failure) {
        return {ChangeResult::Failed, failure.description(), {}};
    }
}
