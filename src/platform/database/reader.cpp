#include "platform/database/connection.h"
#include "platform/values/values.h"

using namespace database;

QString Reader::text(int column) const {
    const Type type = m_statement->type(column);
    if (type == Type::Text || type == Type::Memo) return m_statement->text(column);
    return values::text(value(column));
}

QVariant Reader::value(int column) const {
    if (m_statement->null(column)) return {};
    switch (m_statement->type(column)) {
        case Type::Integer:
        case Type::Long:
            return m_statement->integer(column);
        case Type::Double:
            return m_statement->number(column);
        case Type::Boolean:
            return m_statement->integer(column) != 0;
        case Type::Date:
            return m_statement->date(column);
        case Type::Binary:
            return m_statement->binary(column);
        default:
            return m_statement->text(column);
    }
}

int Reader::column(QStringView name) const {
    const int found = find(name);
    if (found < 0) throw Error(errors::itemNotFound, "The rows have no column '" + name.toString() + "'");
    return found;
}

int Reader::find(QStringView name) const {
    const int count = columns();
    if (m_names.isEmpty()) {
        m_names.reserve(count);
        // Of several columns with one name the first is meant.
        for (int i = 0; i < count; ++i)
            m_names.append(m_names.contains(this->name(i), Qt::CaseInsensitive) ? QString() : this->name(i));
    }
    for (int step = 1; step <= count; ++step) {
        const int at = (m_found + step) % count;
        if (m_names[at] == name || values::same(m_names[at], name)) return m_found = at;
    }
    return -1;
}
