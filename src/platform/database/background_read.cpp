#include "platform/database/background_read.h"

#include <QTimer>
#include <condition_variable>
#include <mutex>
#include <thread>

#include "platform/database/silence.h"
#include "platform/wait/wait.h"

using namespace database;
using namespace std::chrono_literals;

namespace {

/// Nobody notices when a window stands still for so long, and most statements have ended by then.
constexpr auto unnoticed = 20ms;
/// A server that can't be reached any more doesn't answer: its thread is then left to end by itself.
constexpr auto longestEnd = 5s;

/// A statement that one thread runs and another one waits for. It lives until both have done with it.
class Work {
public:
    Work(std::unique_ptr<Connection> connection, const QString& statement, const Values& values)
        : m_connection(std::move(connection)), m_statement(statement), m_values(values) {}

    /// What the statement's own thread does.
    void run() {
        std::exception_ptr failure;
        try {
            if (!m_connection->isOpen()) m_connection->open();
            setOpen(true);
            read();
        } catch (...) {
            failure = std::current_exception();
        }
        setOpen(false);
        if (failure || isUnwanted()) m_connection.reset();
        const std::scoped_lock lock(m_mutex);
        m_failure = failure;
        m_ended = true;
        m_end.notify_all();
        waits::wakeUp();
    }
    /// Breaks the statement off, again and again: between two steps of its work there is nothing to break
    /// off.
    void breakOff() {
        {
            const std::scoped_lock lock(m_mutex);
            m_unwanted = true;
        }
        while (!endsWithin(10ms)) {
            const std::scoped_lock lock(m_opening);
            if (m_open) m_connection->interrupt();
        }
    }

    [[nodiscard]] bool endsWithin(std::chrono::milliseconds time) {
        std::unique_lock lock(m_mutex);
        return m_end.wait_for(lock, time, [this] { return m_ended; });
    }
    [[nodiscard]] QList<Values> takeRows() {
        const std::scoped_lock lock(m_mutex);
        return std::exchange(m_rows, {});
    }
    [[nodiscard]] const std::exception_ptr& failure() const { return m_failure; }
    /// For who waited until it had ended without a failure.
    [[nodiscard]] std::unique_ptr<Connection> takeConnection() { return std::move(m_connection); }

private:
    void read() {
        Reader rows = m_connection->read(m_statement, m_values);
        while (rows.next()) {
            Values row;
            row.reserve(rows.columns());
            for (int column = 0; column < rows.columns(); ++column) row.append(rows.value(column));
            const std::scoped_lock lock(m_mutex);
            if (m_unwanted) return;
            m_rows.append(std::move(row));
        }
    }
    [[nodiscard]] bool isUnwanted() {
        const std::scoped_lock lock(m_mutex);
        return m_unwanted;
    }
    void setOpen(bool open) {
        const std::scoped_lock lock(m_opening);
        m_open = open;
    }

    std::unique_ptr<Connection> m_connection;
    const QString m_statement;
    const Values m_values;

    std::mutex m_opening;  ///< held while the statement is broken off: the connection stays open meanwhile
    bool m_open = false;

    std::mutex m_mutex;  ///< guards what follows
    std::condition_variable m_end;
    QList<Values> m_rows;  ///< read, and not yet visited
    std::exception_ptr m_failure;
    bool m_unwanted = false, m_ended = false;
};

/// The connection of the last statement, for the next one.
class Kept {
public:
    Kept() {
        m_end.setSingleShot(true);
        m_end.callOnTimeout([this] { close(); });
    }
    /// One to the same database as another.
    [[nodiscard]] std::unique_ptr<Connection> take(const Connection& database) {
        const bool fits = m_connection && m_connection->source() == database.source();
        return fits ? std::move(m_connection) : database.another();
    }
    void keep(std::unique_ptr<Connection> connection) {
        if (connection->kind() != Kind::Server) return;
        m_connection = std::move(connection);
        m_end.start(1min);
    }
    void close() { m_connection.reset(); }

private:
    std::unique_ptr<Connection> m_connection;
    QTimer m_end;
};

Kept& kept() {
    static Kept kept;
    return kept;
}

/// The thread of a statement. It has ended, or doesn't matter any more, when this goes.
class Thread {
public:
    explicit Thread(std::shared_ptr<Work> work) : m_work(std::move(work)) {
        m_thread = std::thread([work = m_work] { work->run(); });
    }
    ~Thread() {
        if (m_work->endsWithin(0ms)) {
            m_thread.join();
            return;
        }
        // Asking a server to leave a statement can take long as well.
        std::thread breaking([work = m_work] { work->breakOff(); });
        const auto ended = [this] { return m_work->endsWithin(0ms); };
        if (waits::until(ended, longestEnd) == waits::End::Quit) (void)m_work->endsWithin(longestEnd);
        for (std::thread* thread : {&m_thread, &breaking})
            if (ended())
                thread->join();
            else
                thread->detach();
    }
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

private:
    std::shared_ptr<Work> m_work;
    std::thread m_thread;
};

}  // namespace

bool database::readInBackground(const Connection& database, const QString& statement, const Values& values,
                                const std::function<void(const Values& row)>& visit,
                                const std::function<bool()>& stops) {
    silence::refuse(database.source());
    const auto work = std::make_shared<Work>(kept().take(database), statement, values);
    const auto visitRows = [&] {
        for (const Values& row : work->takeRows()) visit(row);
    };
    bool ended = false, stopped = false;
    {
        const Thread thread(work);
        ended = work->endsWithin(unnoticed);
        while (!ended && !stopped) {
            visitRows();
            const auto end = waits::until([&] { return work->endsWithin(0ms); }, unnoticed);
            ended = end == waits::End::Done;
            stopped = end == waits::End::Quit || stops();
        }
    }
    visitRows();
    if (stopped) return false;
    if (work->failure()) std::rethrow_exception(work->failure());
    if (database.isOpen()) kept().keep(work->takeConnection());
    return true;
}

struct LaterRead::Running {
    const Connection& database;
    const std::shared_ptr<Work> work;
    std::thread thread{[work = work] { work->run(); }};
};

LaterRead::LaterRead(const Connection& database, const QString& statement, const Values& values)
    : m_running(new Running{database, std::make_shared<Work>(kept().take(database), statement, values)}) {}

LaterRead::~LaterRead() {
    if (m_running->work->endsWithin(silence::lasts() ? 0s : 1s))
        m_running->thread.join();
    else
        m_running->thread.detach();
}

bool LaterRead::hasEnded() const {
    return m_running->work->endsWithin(0ms);
}

QList<Values> LaterRead::takeRows() {
    if (m_running->work->failure()) std::rethrow_exception(m_running->work->failure());
    if (m_running->database.isOpen()) kept().keep(m_running->work->takeConnection());
    return m_running->work->takeRows();
}

void LaterRead::suspectSilence() const {
    const std::shared_ptr<Connection> another = m_running->database.another();
    silence::suspect(another->source(), [another] { another->open(); });
}

void database::closeBackgroundConnection() {
    kept().close();
}
