#include "platform/database/file/rows.h"

#include <sqlite3.h>

#include "platform/database/file/problems.h"
#include "platform/database/file/ranges.h"
#include "platform/database/stored_text.h"
#include "platform/values/day_begin.h"
#include "platform/values/values.h"

using namespace database;
using namespace database::file;

namespace {

/// Ends a change whose triggers go on for ever: whoever may write to a share can put one on a table that
/// everybody changes. In these steps millions of rows are changed, which takes some seconds.
class Limit {
public:
    explicit Limit(sqlite3_stmt* change) : m_database(sqlite3_db_handle(change)) {
        constexpr int mostSteps = 500'000'000;
        sqlite3_stmt_status(change, SQLITE_STMTSTATUS_VM_STEP, 1);  // those of earlier runs would count, too
        sqlite3_progress_handler(
            m_database, mostSteps, [](void*) { return 1; }, nullptr);
    }
    ~Limit() { sqlite3_progress_handler(m_database, 0, nullptr, nullptr); }
    Limit(const Limit&) = delete;
    Limit& operator=(const Limit&) = delete;

private:
    sqlite3* m_database;
};

/// As it is stored, or as it already was: whoever brings rows in from elsewhere may leave zeros in them.
QString bindable(const QString& text, const QString& statement, qsizetype at) {
    if (!text.contains(QChar(0))) return storable(text);
    const qsizetype conditions = statement.indexOf(u" WHERE ");
    const bool isCompared = conditions >= 0 && at >= QStringView(statement).first(conditions).count(u'?');
    return isCompared ? text : storable(text);
}

void put(char* at, int digits, int number) {
    for (; digits > 0; number /= 10) at[--digits] = char('0' + number % 10);
}

/// yyyy-MM-dd HH:mm:ss
QByteArray stored(const QDateTime& when) {
    QByteArray text("0000-00-00 00:00:00");
    char* at = text.data();
    int year = 0, month = 0, day = 0;
    when.date().getDate(&year, &month, &day);
    put(at, 4, year);
    put(at + 5, 2, month);
    put(at + 8, 2, day);
    const QTime time = values::writtenTime(when);
    put(at + 11, 2, time.hour());
    put(at + 14, 2, time.minute());
    put(at + 17, 2, time.second());
    return text;
}

QDateTime readDate(const char* text, int size) {
    if (size < 10) return {};
    const auto part = [&](int at, int digits) {
        int number = 0;
        for (; digits > 0 && at < size; ++at, --digits) number = number * 10 + (text[at] - '0');
        return number;
    };
    const QDate day(part(0, 4), part(5, 2), part(8, 2));
    return values::at(day, size < 19 ? QTime(0, 0) : QTime(part(11, 2), part(14, 2), part(17, 2)));
}

}  // namespace

void Rows::Free::operator()(sqlite3_value* value) const {
    sqlite3_value_free(value);
}

Rows::Rows(std::shared_ptr<Session> session, const QString& statement, const Values& values)
    : m_session(std::move(session)), m_text(statement), m_prepared(m_session->take(statement)) {
    if (m_prepared->searches) {
        Search search = withRanges(statement, values, m_session->dialect().wildcard);
        if (search.statement != statement) {
            m_session->keep(m_text, std::move(m_prepared));
            m_text = search.statement;
            m_prepared = m_session->take(m_text);
        }
        bind(search.values);
    } else {
        bind(values);
    }
    sqlite3* database = m_session->database();
    if (sqlite3_stmt_readonly(m_prepared->statement)) {
        step();
    } else {
        m_session->settle();
        const Limit limit(m_prepared->statement);
        const qint64 before = sqlite3_total_changes64(database);
        step();
        m_prepared->refresh();
        keepRest();
        if (m_broken) std::rethrow_exception(m_broken);
        if (sqlite3_total_changes64(database) != before) m_affected = sqlite3_changes64(database);
    }
    m_prepared->refresh();
}

Rows::~Rows() {
    finish();
    sqlite3_clear_bindings(m_prepared->statement);
    m_session->keep(m_text, std::move(m_prepared));
}

void Rows::bind(const Values& values) {
    sqlite3_stmt* statement = m_prepared->statement;
    if (sqlite3_bind_parameter_count(statement) != values.size())
        throw Error(errors::invalidArgument, QString("The statement needs %1 values and was given %2")
                                                 .arg(sqlite3_bind_parameter_count(statement))
                                                 .arg(values.size()));
    m_bound.reserve(size_t(values.size()));
    for (int i = 0; i < values.size(); ++i) {
        const QVariant& value = values[i];
        const int at = i + 1;
        switch (value.typeId()) {
            case QMetaType::UnknownType:
            case QMetaType::Nullptr:
                sqlite3_bind_null(statement, at);
                break;
            case QMetaType::Bool:
                sqlite3_bind_int(statement, at, values::stored(value.toBool()));
                break;
            case QMetaType::Double:
            case QMetaType::Float:
                sqlite3_bind_double(statement, at, value.toDouble());
                break;
            case QMetaType::QDate:
            case QMetaType::QDateTime:
                if (const QDateTime when = value.toDateTime(); when.isValid())
                    bindText(at, stored(when.toLocalTime()));
                else
                    sqlite3_bind_null(statement, at);
                break;
            case QMetaType::QString:
            case QMetaType::QChar:
                bindText(at, bindable(value.toString(), m_text, i).toUtf8());
                break;
            case QMetaType::QByteArray:
                m_bound.push_back(value.toByteArray());
                sqlite3_bind_blob64(statement, at, m_bound.back().constData(),
                                    sqlite3_uint64(m_bound.back().size()), SQLITE_STATIC);
                break;
            default:
                if (!value.canConvert<qint64>())
                    throw Error(errors::wrongType,
                                QString("A value of type %1 can't be stored").arg(value.typeName()));
                sqlite3_bind_int64(statement, at, value.toLongLong());
        }
    }
}

void Rows::bindText(int at, QByteArray text) {
    m_bound.push_back(std::move(text));
    sqlite3_bind_text64(m_prepared->statement, at, m_bound.back().constData(),
                        sqlite3_uint64(m_bound.back().size()), SQLITE_STATIC, SQLITE_UTF8);
}

void Rows::step() {
    int result = sqlite3_step(m_prepared->statement);
    if ((result & 0xFF) == SQLITE_CANTOPEN && !m_running) {
        m_session->takeBackJournal();
        sqlite3_reset(m_prepared->statement);
        result = sqlite3_step(m_prepared->statement);
    }
    if (result == SQLITE_ROW) {
        if (!m_running) m_session->reading(this);
        m_running = true;
        return;
    }
    if (result != SQLITE_DONE) {
        const Error error = problem(m_session->database(), m_text);
        if ((result & 0xFF) == SQLITE_READONLY) m_session->refusedWriting();
        finish();
        throw error;
    }
    finish();
}

void Rows::finish() {
    sqlite3_reset(m_prepared->statement);
    if (m_running) m_session->finished(this);
    m_running = false;
}

bool Rows::next() {
    if (m_ahead)
        m_ahead = false;
    else if (!m_kept.empty())
        m_kept.pop_front();
    else if (m_running)
        step();
    if (m_broken && m_kept.empty()) std::rethrow_exception(m_broken);
    return m_running || !m_kept.empty();
}

void Rows::keepRest() try {
    while (m_running) {
        Row row;
        for (int i = 0; i < columns(); ++i)
            row.emplace_back(sqlite3_value_dup(sqlite3_column_value(m_prepared->statement, i)));
        m_kept.push_back(std::move(row));
        step();
    }
} catch (...) {
    m_broken = std::current_exception();
}

int Rows::storage(int column) const {
    return m_kept.empty() ? sqlite3_column_type(m_prepared->statement, column)
                          : sqlite3_value_type(kept(column));
}

Type Rows::type(int column) const {
    if (m_prepared->stored[size_t(column)]) return m_prepared->columns.at(column).type;
    switch (storage(column)) {
        case SQLITE_INTEGER:
            return Type::Long;
        case SQLITE_FLOAT:
            return Type::Double;
        case SQLITE_BLOB:
            return Type::Binary;
        default:
            return Type::Text;
    }
}

bool Rows::null(int column) const {
    return storage(column) == SQLITE_NULL;
}

QString Rows::text(int column) const {
    // Only a tool that passes over the checks of a column stores far more than its width. No window can show
    // a title of millions of letters.
    constexpr int most = 64 << 10;
    const bool isShort = m_prepared->columns.at(column).width > 0;
    const auto read = [&](const unsigned char* text, int bytes) {
        return fromStored({text, isShort ? std::min(bytes, most) : bytes});
    };
    if (m_kept.empty()) {
        const unsigned char* text = sqlite3_column_text(m_prepared->statement, column);
        return read(text, sqlite3_column_bytes(m_prepared->statement, column));
    }
    const unsigned char* text = sqlite3_value_text(kept(column));
    return read(text, sqlite3_value_bytes(kept(column)));
}

qint64 Rows::integer(int column) const {
    return m_kept.empty() ? sqlite3_column_int64(m_prepared->statement, column)
                          : sqlite3_value_int64(kept(column));
}

double Rows::number(int column) const {
    return m_kept.empty() ? sqlite3_column_double(m_prepared->statement, column)
                          : sqlite3_value_double(kept(column));
}

QByteArray Rows::binary(int column) const {
    if (m_kept.empty()) {
        const auto* bytes = static_cast<const char*>(sqlite3_column_blob(m_prepared->statement, column));
        return {bytes, sqlite3_column_bytes(m_prepared->statement, column)};
    }
    const auto* bytes = static_cast<const char*>(sqlite3_value_blob(kept(column)));
    return {bytes, sqlite3_value_bytes(kept(column))};
}

QDateTime Rows::date(int column) const {
    const QByteArray text = binary(column);
    const QDateTime when = readDate(text.constData(), int(text.size()));
    return when.isValid() ? when : values::date(QString::fromUtf8(text));
}
