#pragma once

#include <QByteArray>
#include <functional>
#include <optional>
#include <string>

/// Calls of the operating system that fail, below one folder. They reach whatever this process does with
/// files there, also with databases and locks. What is sent to a database server may fail, too.
namespace failing {

/// What is counted, and may fail. The last two go to a database server.
enum class Calls { Writing, Reading, Looking, Storing, Asking };

enum class Trouble {
    Once,         ///< one call fails, for one reason or another
    DiskFull,     ///< from then on nothing more can be written on the share, or on the workstation
    DiskGone,     ///< from then on nothing there can be read or written, or no server answers
    MovedAway,    ///< somebody has just moved the file
    Quarantined,  ///< a virus scanner takes the new file away
};

struct Plan {
    Calls calls = Calls::Writing;
    int call = 0;   ///< which one, from 1; 0 for none
    int again = 0;  ///< one more that fails
    Trouble trouble = Trouble::Once;
    int reason = 0;
};

void begin(const QByteArray& folder, const Plan& plan);
/// Gives how many calls of the plan's kind there were.
int end();
/// What is done meanwhile doesn't count. Says whether something did before.
bool count(bool counts);
/// The call that has met the trouble; empty when none has.
[[nodiscard]] QByteArray struck();

/// For what goes to a server, the plan's reason says what happens there: it may do what was asked, and the
/// answer gets lost.
inline constexpr int answerLost = 4, reasonsOfServers = answerLost + 1;

/// Counts a call. When it is to fail, gives the plan's reason.
[[nodiscard]] std::optional<int> reach(Calls calls, const char* name, const std::string& what);

/// Called before each call that counts. Whoever ends the process there has lost its power.
inline std::function<void()> beforeEach;

/// What that call is about, told in the thread that makes it.
[[nodiscard]] std::string reached();
/// A pipe that was opened in such a way that whoever does so waits for somebody who writes to it.
inline std::string waitedFor;

/// Called before any file gets another name, wherever it lies.
inline void (*beforeRename)() = nullptr;

}  // namespace failing
