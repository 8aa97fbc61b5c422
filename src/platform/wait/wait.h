#pragma once

#include <QString>
#include <chrono>
#include <functional>

/// Waiting while the windows stay alive. Commands run on one thread: a wait lets window events run until its
/// condition holds.
namespace waits {

enum class End { Done, TimedOut, Quit };

/// Lets pending window events run once: for work that people may stop, or go on beside.
void yield();

/// Has windows painted in the midst of a command. Clicks and keys wait for its end: they are meant for what
/// it leaves.
void paint();

/// Waits until the condition holds, the time is up, or the program quits.
End until(const std::function<bool()>& condition,
          std::chrono::milliseconds most = std::chrono::milliseconds::max());

/// Waits for a person, who may take all day in a window or another program. What others have left AtRest is
/// done meanwhile.
End forPerson(const std::function<bool()>& condition);

/// Work that may begin only when no command is busy, no box is open and nobody is typing, such as opening a
/// window. The innermost forPerson() does it, once. It is dropped when this object goes before.
class AtRest {
public:
    explicit AtRest(std::function<void()> work);
    ~AtRest();
    AtRest(const AtRest&) = delete;
    AtRest& operator=(const AtRest&) = delete;

private:
    friend End forPerson(const std::function<bool()>& condition);
    std::function<void()> m_work;
};

/// For other threads: has the present wait look at its condition now, not in some milliseconds.
void wakeUp();

/// A command that must not start again while it runs, not even from inside its own wait:
///     waits::Command command("OPEN");
///     if (!command) return;
class Command {
public:
    explicit Command(const QString& key);
    ~Command();
    Command(const Command&) = delete;
    Command& operator=(const Command&) = delete;
    explicit operator bool() const { return m_first; }

private:
    QString m_key;
    bool m_first;
};

}  // namespace waits
