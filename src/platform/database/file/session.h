#pragma once

#include <QCache>
#include <QElapsedTimer>
#include <QStringList>
#include <memory>
#include <vector>

#include "platform/database/driver.h"
#include "platform/database/file/held_place.h"

struct sqlite3;
struct sqlite3_stmt;

namespace database::file {

class Rows;

/// A statement that the engine has made ready, with what is known of its columns.
struct Prepared {
    Prepared(sqlite3* database, const QString& statement);
    ~Prepared();
    Prepared(const Prepared&) = delete;
    Prepared& operator=(const Prepared&) = delete;
    /// Reads the columns anew when the engine prepared the statement again, because a table changed.
    void refresh();

    sqlite3_stmt* statement = nullptr;
    QList<Column> columns;
    bool searches = false;     ///< it has a LIKE
    std::vector<bool> stored;  ///< from a table; what is worked out has a type of its own in each row

private:
    int m_times = -1;
};

/// An open database file: its prepared statements, and the results that are being read from it.
class Session {
public:
    /// The open file at a path of the machine: one that was closed just now, or newly opened.
    [[nodiscard]] static std::shared_ptr<Session> borrow(const QString& path);
    /// Keeps the file at hand for a moment. Rows that are still being read keep it open until they are gone.
    static void giveBack(std::shared_ptr<Session> session);

    explicit Session(const QString& path);
    ~Session();
    Session(const Session&) = delete;
    Session& operator=(const Session&) = delete;

    [[nodiscard]] sqlite3* database() const { return m_database; }
    [[nodiscard]] const QString& path() const { return m_path; }
    void use(const Dialect& dialect);
    [[nodiscard]] const Dialect& dialect() const { return m_dialect; }

    [[nodiscard]] std::unique_ptr<Prepared> take(const QString& statement);
    void keep(const QString& statement, std::unique_ptr<Prepared> prepared);

    /// Reads every result that is half read to its end, into memory. Before each change: a result would keep
    /// the state of the file that it began with, and nothing can be changed from there once another program
    /// has changed the file.
    void settle();

    /// Whether others must wait with their changes until every result that is read here has ended.
    [[nodiscard]] bool keepsWritersOut() const { return m_keepsWritersOut; }
    /// Gives a shared file back the journal that needs no shared memory, if a tool has changed that.
    void takeBackJournal();
    /// Brings what lies in the file's journal into the file itself.
    void makeWhole();

    void reading(Rows* rows);
    void finished(Rows* rows) { std::erase(m_reading, rows); }

    /// Whether another file lies at the path by now, or none.
    [[nodiscard]] bool replaced() const;
    /// True from time to time: looking at the path before each statement would take too long on a share.
    [[nodiscard]] bool mayBeReplaced();

    /// What can't be written just then the engine opens for reading only, and that would last. Whether it is
    /// over by now.
    [[nodiscard]] bool canWriteAgain() const;
    void refusedWriting() { m_refusedWriting = true; }

private:
    struct Methods;

    static int waitAgain(void* session, int times);

    QString m_path;
    HeldPlace m_held;
    std::pair<quint64, quint64> m_place;
    std::unique_ptr<Methods> m_methods;
    sqlite3* m_database = nullptr;
    Dialect m_dialect;
    char32_t m_wildcard = U'%';
    QCache<QString, Prepared> m_prepared{200};
    std::vector<Rows*> m_reading;
    QElapsedTimer m_waiting, m_looked;
    bool m_keepsWritersOut = false, m_refusedWriting = false;
};

}  // namespace database::file
