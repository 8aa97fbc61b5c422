#include "platform/database/server/rows.h"

#include <vector>

#include "platform/database/reach.h"
#include "platform/database/stored_text.h"
#include "platform/trips/trips.h"
#include "platform/values/day_begin.h"
#include "platform/values/values.h"

using namespace database;
using namespace database::server;

namespace {

constexpr SQLULEN longestPlainText = 4000;  ///< a longer parameter is declared as one without a limit

/// MariaDB's driver miscounts wide texts: it takes letters such as "Ø" for halves of an emoji, stores what
/// lies behind the text, and leaves out the end of what it reads.
bool takesUtf8(const Engine& engine) {
    return &engine == &mariaDb();
}

/// A value handed to the driver. It keeps what the driver reads until the statement has run.
class Parameter {
public:
    Parameter(const QVariant& value, const Engine& engine);
    SQLRETURN bind(SQLHANDLE statement, int position) {
        return SQLBindParameter(statement, SQLUSMALLINT(position), SQL_PARAM_INPUT, m_from, m_to, m_size,
                                m_digits, m_data, m_bytes.size(), &m_length);
    }

private:
    template <typename Value>
    void plain(const Value& value, SQLSMALLINT from, SQLSMALLINT to) {
        m_bytes = QByteArray(reinterpret_cast<const char*>(&value), sizeof value);
        m_from = from;
        m_to = to;
    }
    void text(const QString& value, const Engine& engine);
    void date(const QDateTime& when);

    QByteArray m_bytes;
    SQLSMALLINT m_from = SQL_C_WCHAR, m_to = SQL_WVARCHAR, m_digits = 0;
    SQLULEN m_size = 0;
    SQLPOINTER m_data = nullptr;
    SQLLEN m_length = 0;
};

Parameter::Parameter(const QVariant& value, const Engine& engine) {
    switch (value.typeId()) {
        case QMetaType::Bool:
            plain(SQLINTEGER(value.toBool() ? engine.storedTrue() : 0), SQL_C_SLONG, SQL_INTEGER);
            break;
        case QMetaType::Short:
        case QMetaType::Int:
        case QMetaType::UInt:
        case QMetaType::Long:
        case QMetaType::LongLong:
            plain(SQLBIGINT(value.toLongLong()), SQL_C_SBIGINT, SQL_BIGINT);
            break;
        case QMetaType::Float:
        case QMetaType::Double:
            plain(value.toDouble(), SQL_C_DOUBLE, SQL_DOUBLE);
            break;
        case QMetaType::QDate:
        case QMetaType::QDateTime:
            date(value.toDateTime());
            break;
        case QMetaType::QByteArray:
            m_bytes = value.toByteArray();
            m_from = SQL_C_BINARY;
            m_to = SQL_LONGVARBINARY;
            m_size = SQLULEN(std::max<qsizetype>(m_bytes.size(), 1));
            break;
        default:
            text(value.toString(), engine);
    }
    m_data = m_bytes.data();
    const bool noDate = m_from == SQL_C_TYPE_TIMESTAMP && !value.toDateTime().isValid();
    m_length = value.isNull() || noDate ? SQL_NULL_DATA : SQLLEN(m_bytes.size());
}

void Parameter::text(const QString& given, const Engine& engine) {
    const QString value = storable(given);
    if (takesUtf8(engine)) {
        m_bytes = value.toUtf8();
        m_from = SQL_C_CHAR;
    } else {
        m_bytes = QByteArray(reinterpret_cast<const char*>(value.utf16()),
                             value.size() * qsizetype(sizeof(SQLWCHAR)));
    }
    const SQLULEN length = SQLULEN(value.size());
    m_size = length > longestPlainText ? 0 : std::max<SQLULEN>(length, 1);
}

void Parameter::date(const QDateTime& when) {
    const QDate day = when.date();
    const QTime time = values::writtenTime(when);
    SQL_TIMESTAMP_STRUCT stamp{};
    stamp.year = SQLSMALLINT(day.year());
    stamp.month = SQLUSMALLINT(day.month());
    stamp.day = SQLUSMALLINT(day.day());
    stamp.hour = SQLUSMALLINT(time.hour());
    stamp.minute = SQLUSMALLINT(time.minute());
    stamp.second = SQLUSMALLINT(time.second());
    plain(stamp, SQL_C_TYPE_TIMESTAMP, SQL_TYPE_TIMESTAMP);
    m_size = 19;  // yyyy-mm-dd hh:mm:ss: parts of a second are not kept
}

void append(QString& text, const char* piece, SQLLEN bytes) {
    text.append(reinterpret_cast<const QChar*>(piece), qsizetype(bytes / SQLLEN(sizeof(SQLWCHAR))));
}

void append(QByteArray& data, const char* piece, SQLLEN bytes) {
    data.append(piece, qsizetype(bytes));
}

Type typeOf(SQLSMALLINT type, SQLULEN size, const Engine& engine) {
    switch (type) {
        case SQL_BIT:
            return Type::Boolean;
        case SQL_TINYINT:
            return engine.tinyNumber();
        case SQL_SMALLINT:
            return Type::Integer;
        case SQL_INTEGER:
        case SQL_BIGINT:
            return Type::Long;
        case SQL_REAL:
        case SQL_FLOAT:
        case SQL_DOUBLE:
        case SQL_DECIMAL:
        case SQL_NUMERIC:
            return Type::Double;
        case SQL_TYPE_DATE:
        case SQL_TYPE_TIMESTAMP:
            return Type::Date;
        case SQL_BINARY:
        case SQL_VARBINARY:
        case SQL_LONGVARBINARY:
            return Type::Binary;
        case SQL_LONGVARCHAR:
        case SQL_WLONGVARCHAR:
            return Type::Memo;
        default:
            return size == 0 ? Type::Memo : Type::Text;
    }
}

}  // namespace

Rows::Rows(std::shared_ptr<Session> session, const QString& text, const Values& values)
    : m_session(std::move(session)), m_text(text) {
    m_session->makeReady();
    m_statement = m_session->newStatement();
    m_session->running(m_statement);
    try {
        execute(values);
        m_session->succeeded();
    } catch (...) {
        if (m_session->lost() && !m_session->inTransaction() && !isQuestion(text)) leftInDoubt();
        finish();
        throw;
    }
}

Rows::~Rows() {
    finish();
}

void Rows::finish() {
    if (m_session->reading == this) m_session->reading = nullptr;
    if (!m_statement) return;
    m_session->running(nullptr);
    SQLFreeHandle(SQL_HANDLE_STMT, m_statement);
    m_statement = nullptr;
}

void Rows::execute(const Values& values) {
    std::vector<Parameter> parameters;
    parameters.reserve(size_t(values.size()));
    for (const QVariant& value : values) {
        parameters.emplace_back(value, m_session->engine());
        check(parameters.back().bind(m_statement, int(parameters.size())));
    }
    trips::made(trips::Kind::Statement, m_text);
    std::u16string characters = m_text.toStdU16String();
    SQLRETURN result = SQLExecDirectW(m_statement, reinterpret_cast<SQLWCHAR*>(characters.data()),
                                      SQLINTEGER(characters.size()));
    if (result == SQL_SUCCESS_WITH_INFO && isRefusal()) result = SQL_ERROR;
    // A batch answers in several parts, and a failure may only show in a later one.
    for (; result != SQL_NO_DATA; result = SQLMoreResults(m_statement)) {
        check(result);
        SQLSMALLINT count = 0;
        check(SQLNumResultCols(m_statement, &count));
        if (count > 0) {
            describe(count);
            m_session->reading = this;
            return;
        }
        SQLLEN rows = 0;
        check(SQLRowCount(m_statement, &rows));
        m_affected = std::max<qint64>(rows, 0);
    }
    finish();
}

/// MariaDB's driver tells like a mere remark that a value isn't stored, since it doesn't fit its column.
bool Rows::isRefusal() const {
    SQLINTEGER number = 0;
    SQLGetDiagFieldW(SQL_HANDLE_STMT, m_statement, 1, SQL_DIAG_NATIVE, &number, sizeof number, nullptr);
    return m_session->engine().error(number) != 0;
}

void Rows::describe(int count) {
    for (int i = 1; i <= count; ++i) {
        SQLWCHAR name[256] = {};
        SQLSMALLINT length = 0, type = 0, digits = 0, nullable = 0;
        SQLULEN size = 0;
        check(SQLDescribeColW(m_statement, SQLUSMALLINT(i), name, SQLSMALLINT(std::size(name)), &length,
                              &type, &size, &digits, &nullable));
        Column column;
        column.name = QString::fromUtf16(reinterpret_cast<const char16_t*>(name), length);
        column.type = typeOf(type, size, m_session->engine());
        column.width = column.type == Type::Text ? int(size) : 0;
        column.nullable = nullable != SQL_NO_NULLS;
        m_columns.append(column);
    }
}

QList<Column> Rows::description() const {
    QList<Column> columns = m_columns;
    for (int i = 0; i < columns.size(); ++i) {
        SQLLEN automatic = SQL_FALSE;
        SQLColAttributeW(m_statement, SQLUSMALLINT(i + 1), SQL_DESC_AUTO_UNIQUE_VALUE, nullptr, 0, nullptr,
                         &automatic);
        columns[i].autoIncrement = automatic == SQL_TRUE;
    }
    return columns;
}

bool Rows::next() {
    if (m_nextRest < m_rest.size()) {
        m_row = std::move(m_rest[m_nextRest++]);
        return true;
    }
    if (m_broken) std::rethrow_exception(m_broken);
    return m_statement && fetch();
}

void Rows::keepRest() {
    const QVariantList current = m_row;
    try {
        while (fetch()) m_rest.append(m_row);
    } catch (const Error&) {
        // It concerns whoever reads these rows, not the statement that they make way for.
        m_broken = std::current_exception();
        finish();
    }
    m_row = current;
}

bool Rows::fetch() {
    const SQLRETURN result = SQLFetch(m_statement);
    check(result);
    if (result == SQL_NO_DATA) {
        finish();
        return false;
    }
    m_row.resize(m_columns.size());
    for (int i = 0; i < m_columns.size(); ++i) m_row[i] = cell(i);
    return true;
}

template <typename Value>
bool Rows::get(int column, SQLSMALLINT type, Value& value) {
    SQLLEN length = 0;
    check(SQLGetData(m_statement, SQLUSMALLINT(column + 1), type, &value, sizeof value, &length));
    return length != SQL_NULL_DATA;
}

QVariant Rows::cell(int column) {
    switch (m_columns[column].type) {
        case Type::Integer:
        case Type::Long:
        case Type::Boolean: {
            SQLBIGINT value = 0;
            if (!get(column, SQL_C_SBIGINT, value)) return {};
            return m_columns[column].type == Type::Boolean ? QVariant(value != 0) : QVariant(qint64(value));
        }
        case Type::Double: {
            double value = 0;
            return get(column, SQL_C_DOUBLE, value) ? QVariant(value) : QVariant();
        }
        case Type::Date: {
            SQL_TIMESTAMP_STRUCT value{};
            if (!get(column, SQL_C_TYPE_TIMESTAMP, value)) return {};
            return values::at(QDate(value.year, value.month, value.day),
                              QTime(value.hour, value.minute, value.second));
        }
        case Type::Binary: {
            QByteArray bytes;
            return longCell(column, SQL_C_BINARY, bytes) ? QVariant(bytes) : QVariant();
        }
        case Type::Text:
        case Type::Memo:
            break;
    }
    if (takesUtf8(m_session->engine())) {
        QByteArray bytes;
        return longCell(column, SQL_C_CHAR, bytes) ? QVariant(fromStored(bytes)) : QVariant();
    }
    QString text;
    return longCell(column, SQL_C_WCHAR, text) ? QVariant(text) : QVariant();
}

bool Rows::longCell(int column, SQLSMALLINT type, auto& value) {
    // Each piece of a text ends with a NUL, which is not part of it.
    const SQLLEN end = type == SQL_C_WCHAR ? sizeof(SQLWCHAR) : type == SQL_C_CHAR ? 1 : 0;
    const SQLLEN room = sizeof m_piece - end;
    while (true) {
        SQLLEN left = 0;
        const SQLRETURN result =
            SQLGetData(m_statement, SQLUSMALLINT(column + 1), type, m_piece, sizeof m_piece, &left);
        check(result);
        if (left == SQL_NULL_DATA) return false;
        if (result == SQL_NO_DATA) return true;
        const bool more = left == SQL_NO_TOTAL || left > room;
        append(value, m_piece, more ? room : left);
        if (!more) return true;
    }
}

QString Rows::text(int column) const {
    return values::text(m_row[column]);
}

qint64 Rows::integer(int column) const {
    const QVariant& value = m_row[column];
    if (value.typeId() == QMetaType::Bool) return values::stored(value.toBool());
    if (value.typeId() == QMetaType::QString) return qint64(values::number(value.toString()));
    return value.toLongLong();
}

double Rows::number(int column) const {
    const QVariant& value = m_row[column];
    if (value.typeId() == QMetaType::Bool) return values::stored(value.toBool());
    if (value.typeId() == QMetaType::QString) return values::number(value.toString());
    return value.toDouble();
}

QDateTime Rows::date(int column) const {
    const QVariant& value = m_row[column];
    return value.typeId() == QMetaType::QString ? values::date(value.toString()) : value.toDateTime();
}
