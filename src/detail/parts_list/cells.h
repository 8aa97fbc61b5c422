#pragma once

#include <QHash>
#include <memory>
#include <optional>

#include "detail/parts_list/layout.h"
#include "foundation/doc_key.h"
#include "platform/formula/formula.h"

/// What is known of a part that stands in a list.
struct ListedPart {
    QStringList columns;  ///< those that PartsListCells asks for
    DocKey document;      ///< that details it; without a number when there is none
    bool known = false;   ///< the catalogue has it
    bool hasList = false;
};

/// Turns rows of a list into the texts of a layout's columns. Field names and equations are looked at once,
/// not for every row.
class PartsListCells {
public:
    struct Row {
        const QString& label;
        const QString& quantity;
        const ListedPart& part;
    };

    explicit PartsListCells(const PartsListLayout& layout);

    /// The columns of the catalogue that the layout needs.
    [[nodiscard]] const QStringList& partColumns() const { return m_partColumns; }
    /// What stands for a part that the catalogue doesn't have.
    [[nodiscard]] ListedPart unknownPart(const QString& partNo) const;
    /// What is wrong with the layout, for the person to read.
    [[nodiscard]] const QStringList& problems() const { return m_problems; }

    [[nodiscard]] QStringList BuildPartsListRow(const Row& row);

private:
    struct Field {
        enum Kind { Nothing, Label, Quantity, PartColumn, Unit, Document };
        Kind kind = Nothing;
        qsizetype column = 0;
    };
    struct Column {
        Field field;
        std::unique_ptr<Formula> formula;
        QList<Field> variables;
        QString label;
    };

    [[nodiscard]] Field resolve(const QString& name);
    [[nodiscard]] Column calculated(const PartsListColumn& column);
    [[nodiscard]] QString GetPartsListFieldValue(const Field& field, const Row& row);
    [[nodiscard]] QString unitOf(const QString& code);
    [[nodiscard]] QString calculate(Column& column, const Row& row);

    std::vector<Column> m_columns;
    QStringList m_partColumns, m_problems;
    QHash<QString, QString> m_units;  ///< by code, each read once
};

/// The number that a cell begins with; 0 when there is none, and nothing when it can't be told.
[[nodiscard]] std::optional<double> cellNumber(const QString& text);
/// Tells the person, once, that a column doesn't count such a text.
void addUncounted(QStringList& problems, const QString& column, const QString& text);
