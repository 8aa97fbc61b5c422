#pragma once

#include <QByteArray>

/// Calls of the operating system that fail, below one folder. They reach whatever this process does with
/// files there, also with databases and locks.
namespace failing {

/// What is counted, and may fail.
enum class Calls { Writing, Reading, Looking };

enum class Trouble {
    Once,         ///< one call fails, for one reason or another
    DiskFull,     ///< from then on nothing more can be written on the share, or on the workstation
    DiskGone,     ///< from then on nothing there can be read or written
    MovedAway,    ///< somebody has just moved the file
    Quarantined,  ///< a virus scanner takes the new file away
};

struct Plan {
    Calls calls = Calls::Writing;
    int call = 0;  ///< which one, from 1; 0 for none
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

/// Called before any file gets another name, wherever it lies.
inline void (*beforeRename)() = nullptr;

}  // namespace failing
