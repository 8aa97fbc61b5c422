#include "detail/parts_list/cells.h"

#include <cmath>

#include "parts/catalogue.h"
#include "platform/values/failure.h"
#include "platform/values/typed_number.h"

namespace {

/// Empty for a field that is no column of the catalogue.
QString partColumnOf(const QString& field) {
    static const QStringList columns = {"PARTNO", "DESC",  "SUPPLIERID", "MATERIAL", "COLOUR", "UNITCODE",
                                        "GROUP",  "NOTES", "USER1",      "USER2",    "USER3",  "USER4",
                                        "USER5",  "USER6", "USER7",      "USER8",    "USER9",  "USER10"};
    if (field == "SUPPLIER") return "SUPPLIERID";
    return columns.contains(field) ? field : QString();
}

}  // namespace

std::optional<double> cellNumber(const QString& text) {
    // Nearly every cell is a plain number, which is read much faster.
    bool plain = false;
    const double number = text.toDouble(&plain);
    return plain && std::isfinite(number) ? number : text.isEmpty() ? 0 : values::amount(text);
}

void addUncounted(QStringList& problems, const QString& column, const QString& text) {
    const QString problem = "The column " + column + " leaves out \"" + text + "\"\r\nIt is not a number";
    if (!problems.contains(problem)) problems.append(problem);
}

PartsListCells::PartsListCells(const PartsListLayout& layout) {
    for (const PartsListColumn& column : layout)
        m_columns.push_back(column.Field == "CALC" ? calculated(column) : Column{resolve(column.Field)});
    m_problems.removeDuplicates();
}

PartsListCells::Field PartsListCells::resolve(const QString& name) {
    const auto needed = [this](const QString& column) {
        if (!m_partColumns.contains(column)) m_partColumns.append(column);
        return m_partColumns.indexOf(column);
    };
    if (name.isEmpty() || name == "NONE" || name == "None" || name == "none") return {};
    if (name == "LABEL") return {Field::Label};
    if (name == "NOFF") return {Field::Quantity};
    if (name == "DWGNOSHT") return {Field::Document};
    if (name == "UNIT" || name == "UNITQ") return {Field::Unit, needed("UNITCODE")};
    if (const QString column = partColumnOf(name); !column.isEmpty())
        return {Field::PartColumn, needed(column)};
    m_problems.append("The part Field " + name + "\r\nCould not be resolved");
    return {};
}

PartsListCells::Column PartsListCells::calculated(const PartsListColumn& column) {
    Column made{.label = column.Label};
    try {
        made.formula = std::make_unique<Formula>(column.Equation);
    } catch (const Failure& failure) {
        m_problems.append("The equation of the column " + column.Label +
                          "\r\nCould not be worked out: " + failure.description());
        return made;
    }
    for (const QString& name : made.formula->variables()) made.variables.append(resolve(name));
    return made;
}

ListedPart PartsListCells::unknownPart(const QString& partNo) const {
    ListedPart part;
    for (const QString& column : m_partColumns)
        part.columns.append(column == "DESC"     ? "Part Unknown to Vellumark"
                            : column == "PARTNO" ? partNo
                                                 : QString());
    return part;
}

QStringList PartsListCells::BuildPartsListRow(const Row& row) {
    QStringList cells;
    cells.reserve(std::ssize(m_columns));
    for (Column& column : m_columns)
        cells.append(column.formula ? calculate(column, row) : GetPartsListFieldValue(column.field, row));
    return cells;
}

QString PartsListCells::GetPartsListFieldValue(const Field& field, const Row& row) {
    const DocKey& document = row.part.document;
    switch (field.kind) {
        case Field::Label:
            return row.label;
        case Field::Quantity:
            return row.quantity;
        case Field::PartColumn:
            return row.part.columns[field.column];
        case Field::Unit:
            return unitOf(row.part.columns[field.column]);
        case Field::Document:
            return document.DWGNO.isEmpty() ? QString() : document.DWGNO + ',' + document.SHEETNO;
        case Field::Nothing:
            break;
    }
    return {};
}

QString PartsListCells::unitOf(const QString& code) {
    auto known = m_units.constFind(code);
    if (known == m_units.cend()) known = m_units.insert(code, GetPartUnit(code).trimmed());
    return *known;
}

QString PartsListCells::calculate(Column& column, const Row& row) {
    for (qsizetype i = 0; i < column.variables.size(); ++i) {
        const QString text = GetPartsListFieldValue(column.variables[i], row);
        const std::optional<double> number = cellNumber(text);
        if (!number) {
            addUncounted(m_problems, column.label, text);
            return {};
        }
        column.formula->set(i, *number);
    }
    const double value = column.formula->value();
    return std::isfinite(value) ? QString::number(value, 'g', 15) : QString();
}
