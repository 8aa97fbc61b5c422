#pragma once

#include <exception>
#include <memory>

#include "platform/database/server/session.h"

namespace database::server {

/// Whether a statement only reads.
[[nodiscard]] inline bool isQuestion(const QString& statement) {
    return statement.startsWith(u"SELECT", Qt::CaseInsensitive);
}

/// A statement on a server and its answer. Rows are fetched one at a time as they are asked for; when the
/// connection is needed for something else meanwhile, the rest of them is kept here.
class Rows : public Statement {
public:
    Rows(std::shared_ptr<Session> session, const QString& text, const Values& values);
    ~Rows() override;

    bool next() override;
    int columns() const override { return int(m_columns.size()); }
    QString name(int column) const override { return m_columns[column].name; }
    Type type(int column) const override { return m_columns[column].type; }
    bool null(int column) const override { return m_row[column].isNull(); }
    QString text(int column) const override;
    qint64 integer(int column) const override;
    double number(int column) const override;
    QDateTime date(int column) const override;
    QByteArray binary(int column) const override { return m_row[column].toByteArray(); }
    qint64 affected() const override { return m_affected; }

    /// The columns as the server describes them.
    [[nodiscard]] QList<Column> description() const;
    /// Reads what is left and gives the connection free.
    void keepRest();

private:
    void execute(const Values& values);
    [[nodiscard]] bool isRefusal() const;
    void describe(int count);
    void finish();
    [[nodiscard]] bool fetch();
    [[nodiscard]] QVariant cell(int column);
    template <typename Value>
    [[nodiscard]] bool get(int column, SQLSMALLINT type, Value& value);
    /// Reads a text or binary data piece by piece; False for a Null.
    [[nodiscard]] bool longCell(int column, SQLSMALLINT type, auto& value);
    void check(SQLRETURN result) {
        if (!SQL_SUCCEEDED(result) && result != SQL_NO_DATA)
            throw m_session->problem(SQL_HANDLE_STMT, m_statement, m_text);
    }

    std::shared_ptr<Session> m_session;
    QString m_text;
    SQLHANDLE m_statement = nullptr;
    alignas(SQLWCHAR) char m_piece[8192];
    QList<Column> m_columns;
    QVariantList m_row;
    QList<QVariantList> m_rest;  ///< read before they were asked for
    qsizetype m_nextRest = 0;
    std::exception_ptr m_broken;  ///< why the rest could not be read to its end
    qint64 m_affected = 0;
};

}  // namespace database::server
