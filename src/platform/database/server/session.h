#pragma once

#ifdef _WIN32
#include <windows.h>
#endif
#include <sql.h>
#include <sqlext.h>

#include <chrono>
#include <mutex>

#include "platform/database/server/engine.h"

namespace database::server {

class Rows;

/// One open connection to a server. Its statements share it, so it lasts until the last of them is gone.
class Session {
public:
    Session(const QString& source, const QString& user, const QString& password);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    [[nodiscard]] SQLHANDLE handle() const { return m_connection; }
    [[nodiscard]] const Engine& engine() const { return *m_engine; }

    /// Also when the server has been silent meanwhile: the line may have lost the connection without a word.
    [[nodiscard]] bool lost() const;

    [[nodiscard]] bool inTransaction() const { return m_inTransaction; }
    /// Since something was last sent.
    [[nodiscard]] auto idle() const { return std::chrono::steady_clock::now() - m_asked; }
    /// A new statement handle, with the time limit.
    [[nodiscard]] SQLHANDLE newStatement() const;

    void begin();
    void commit();
    void rollBack();
    /// Before anything new is sent: a server may answer one statement at a time, so the rows that an open
    /// statement has not read yet are fetched first. Fails when the connection or its transaction is gone.
    void makeReady();
    /// The statement that the server works on, until it is about to be freed.
    void running(SQLHANDLE statement);
    /// Called from another thread: has the server leave that statement.
    void interrupt();
    /// A statement has done its work.
    void succeeded() { m_begun = m_inTransaction; }

    /// What the driver reported about one of its handles, as callers tell it apart. A column is named as
    /// 'TABLE.COLUMN'.
    [[nodiscard]] Error problem(SQLSMALLINT kind, SQLHANDLE handle, const QString& statement = {});

    Rows* reading = nullptr;  ///< what the server is still sending

private:
    void check(SQLRETURN result) {
        if (!SQL_SUCCEEDED(result)) throw problem(SQL_HANDLE_DBC, m_connection);
    }
    [[nodiscard]] const Engine* recognised();
    [[nodiscard]] QString readable(QString text, const QString& statement) const;
    void leaveTransaction();
    [[nodiscard]] bool stillInTransaction();
    void free();

    SQLHANDLE m_environment = nullptr, m_connection = nullptr;
    std::mutex m_cancelling;  ///< guards m_running
    SQLHANDLE m_running = nullptr;
    SQLHANDLE m_idle = nullptr;  ///< where the running one can't be cancelled itself
    const Engine* m_engine = nullptr;
    const QString m_server;               ///< its connection string
    const std::function<void()> m_again;  ///< connects once more
    const int m_silences;                 ///< those before it was opened
    std::chrono::steady_clock::time_point m_asked;
    bool m_connected = false;
    bool m_lost = false;
    bool m_inTransaction = false;
    bool m_begun = false;     ///< the transaction holds something
    bool m_doubtful = false;  ///< a statement in it failed: some failures make the server undo all of it
    bool m_undone = false;
};

/// How long a statement may take, and how long a server may be silent, before that is a failure. It holds for
/// the connections that are opened afterwards.
extern std::chrono::seconds timeLimit;

/// The connection string with the user and the password where it has none of its own.
[[nodiscard]] QString withLogin(const QString& source, const QString& user, const QString& password);

}  // namespace database::server
