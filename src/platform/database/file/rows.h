#pragma once

#include <deque>
#include <exception>

#include "platform/database/file/session.h"

struct sqlite3_value;

namespace database::file {

/// A running statement of a database file.
class Rows final : public Statement {
public:
    Rows(std::shared_ptr<Session> session, const QString& statement, const Values& values);
    ~Rows() override;

    bool next() override;
    [[nodiscard]] int columns() const override { return int(m_prepared->columns.size()); }
    [[nodiscard]] QString name(int column) const override { return m_prepared->columns.at(column).name; }
    [[nodiscard]] Type type(int column) const override;
    [[nodiscard]] bool null(int column) const override;
    [[nodiscard]] QString text(int column) const override;
    [[nodiscard]] qint64 integer(int column) const override;
    [[nodiscard]] double number(int column) const override;
    [[nodiscard]] QDateTime date(int column) const override;
    [[nodiscard]] QByteArray binary(int column) const override;
    [[nodiscard]] QList<Column> description() const override { return m_prepared->columns; }
    [[nodiscard]] qint64 affected() const override { return m_affected; }

    /// Reads the rest into memory, so that the file is free. When that fails, next() says so in its turn.
    void keepRest();

private:
    struct Free {
        void operator()(sqlite3_value* value) const;
    };
    using Row = std::vector<std::unique_ptr<sqlite3_value, Free>>;

    void bind(const Values& values);
    void bindText(int at, QByteArray text);
    void step();
    void finish();
    [[nodiscard]] sqlite3_value* kept(int column) const { return m_kept.front()[size_t(column)].get(); }
    [[nodiscard]] int storage(int column) const;

    std::shared_ptr<Session> m_session;
    QString m_text;
    std::unique_ptr<Prepared> m_prepared;
    std::vector<QByteArray> m_bound;  ///< texts that the statement refers to
    std::deque<Row> m_kept;           ///< the current row and the rest; empty while rows come from the file
    std::exception_ptr m_broken;
    qint64 m_affected = 0;
    bool m_running = false;  ///< the file has a current row
    bool m_ahead = true;     ///< the first row is read when the statement starts
};

}  // namespace database::file
