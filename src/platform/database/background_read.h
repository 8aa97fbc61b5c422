#pragma once

#include <functional>

#include "platform/database/connection.h"

namespace database {

/// Reads the rows of a statement that may take long. It runs in a thread of its own, on a connection of its
/// own to the same database; meanwhile the caller waits here and his windows stay alive:
///
///     const bool all = database::readInBackground(
///         *table, "SELECT DISTINCT [PROJECT] FROM " + table.quoted(), {},
///         [&](const database::Values& row) { projects.append(row[0].toString()); },
///         [] { return glbInterrupt; });
///
/// Each row is visited in the caller's thread, a Null as an invalid value. `stops` is asked some times a
/// second; once it says so, the statement is broken off and the answer is False, as it is when the program
/// quits. Rows found until then have been visited. The statement sees what is stored, not what a transaction
/// of the caller has changed so far.
///
/// The connection to a server is kept for a minute, for the next such statement: making one takes many trips.
///
/// As during every wait, other commands may begin: the caller keeps out those that would disturb him.
bool readInBackground(const Connection& database, const QString& statement, const Values& values,
                      const std::function<void(const Values& row)>& visit,
                      const std::function<bool()>& stops);

/// A statement for whose answer nobody waits: one moment begins it, a later one takes what has come. It runs
/// on the same kept connection.
class LaterRead {
public:
    LaterRead(const Connection& database, const QString& statement, const Values& values = {});
    ~LaterRead();
    LaterRead(const LaterRead&) = delete;
    LaterRead& operator=(const LaterRead&) = delete;

    [[nodiscard]] bool hasEnded() const;
    /// All of them, once it has ended. Its failure, if it had one, goes to the caller.
    [[nodiscard]] QList<Values> takeRows();
    /// The answer takes too long: the server may have fallen silent.
    void suspectSilence() const;

private:
    struct Running;
    const std::unique_ptr<Running> m_running;
};

/// Closes the connection that is kept.
void closeBackgroundConnection();

}  // namespace database
