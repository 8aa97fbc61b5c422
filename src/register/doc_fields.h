#pragma once

#include <QVariant>
#include <span>
#include <variant>

#include "register/doc_record.h"

namespace database {
struct Column;
}

/// The members of a document record by the names of their columns: the one list behind everything that reads,
/// writes, shows or compares a record field by field.
struct DocField {
    using Member = std::variant<QString DocRecord::*, qint16 DocRecord::*, QDateTime DocRecord::*,
                                bool DocRecord::*, double DocRecord::*>;
    QStringView name;
    Member member;

    [[nodiscard]] QVariant value(const DocRecord& document) const;
    /// Takes the value in the member's own type; a Null empties it.
    void set(DocRecord& document, const QVariant& value) const;
};

/// As much of a text as the column holds. Of a long path that is the end: the file's name tells most.
[[nodiscard]] QString cutText(const database::Column& column, const QString& text);
/// A text as a column of the register holds it: cut to its width, without blanks at its ends. A Failure when
/// the row would then name another file, or none.
[[nodiscard]] QString storedText(const database::Column& column, const QString& text);

/// A type that is a path would lead away from where its document lies.
[[nodiscard]] bool leadsAway(const QString& type);

/// Fills in what a document lacks from one that holds the usual values. A title there replaces its own.
void FillEmptyDocFields(DocRecord& document, const DocRecord& defaults);

[[nodiscard]] std::span<const DocField> docFields();
/// Nothing for a name that is no column of a register. Letter case does not matter.
[[nodiscard]] const DocField* docField(QStringView name);
