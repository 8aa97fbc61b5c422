#pragma once

#include <QString>

/// Who works with the program.

/// The window in which people say who they are. The rules it follows are below.
class LogOnWindow {
public:
    enum class End { LoggedOn, OtherDataSet, Left };

    virtual ~LogOnWindow() = default;
    /// Shows the window, filled with what is known already, and waits. After a log-on it stays, out of use,
    /// until the next window has come up.
    virtual End ask(const QString& user, const QString& password) = 0;
    virtual void close() = 0;
};

enum class LogOn { Done, Refused, OtherDataSet };
/// Finds out who works here: by the account, when the site logs people on by that; from the copy that already
/// runs, for a start with a switch; else by asking. Leaving the window ends the program.
[[nodiscard]] LogOn LogOnUser(LogOnWindow& window, const QString& user, const QString& password,
                              const QString& userOfRunningCopy);

/// Notes which data set has been opened, by its real place and the id that is stored in it; one without an id
/// gets it. Read only then: the drive or link that leads there can be turned to another data set at any time.
void noteDataSet();
/// What this copy tells one that starts later: who is logged on, and to which data set.
[[nodiscard]] QString answerToOtherCopies(const QString& user);
/// The user in such an answer; nobody when the other copy works on another data set than this one.
[[nodiscard]] QString userOfOtherCopy(const QString& answer);

struct AccountOwner {
    QString name, fullName;
};
/// The user to whom an account of the operating system belongs; an empty name when there is none.
[[nodiscard]] AccountOwner FindWindowsLoginUser(const QString& account);

/// Logs a user on when the password is the right one.
[[nodiscard]] bool logOnWith(const QString& user, const QString& password);
/// Moves this workstation to another data set. False when it is the present one.
[[nodiscard]] bool moveToDataSet(const QString& name);

/// The user whose desktop ended last on this workstation; nothing before the first.
[[nodiscard]] QString lastUser();
