#pragma once

#include <QDateTime>
#include <QElapsedTimer>
#include <chrono>
#include <functional>
#include <memory>

#include "platform/programs/command.h"

class QProcess;
class QTimer;

namespace programs {

struct Options {
    QString folder{};  ///< where the program starts; by default where we are
    bool minimised = false;
    /// The file that a person will work on in it. Some programs hand a file to a window that is already open
    /// and end at once; the work ends when no program holds the file any more.
    QString document{};
};

/// How a program has left the document that somebody worked on in it.
enum class Left {
    Closed,
    MaybeOpen,  ///< another program has it, and many read a file, close it and go on showing it
    Crashed     ///< the next time it is started it may bring the document back
};

/// A program that was started. It lives on when this goes.
class Program {
public:
    /// Starts it; a Failure when that can't be done. System paths among the arguments become the machine's.
    explicit Program(const Command& command, const Options& options = {});
    ~Program();
    Program(const Program&) = delete;
    Program& operator=(const Program&) = delete;

    [[nodiscard]] bool running();
    /// What it ended with; -1 when it crashed or still runs.
    [[nodiscard]] int exitCode();
    /// Whether it was ended by a signal or a fault, or a shell tells that of what it ran for us.
    [[nodiscard]] bool crashed();

    /// Waits for its end while the windows stay alive; false when it runs on, because the time is up,
    /// somebody stopped the waiting or this program is ending.
    bool wait(std::chrono::milliseconds most = std::chrono::milliseconds::max());
    /// Calls this once when it has ended or somebody stops the waiting, whatever else is waited for by then.
    /// The call comes from the event loop, and no more after this object is gone.
    void follow(std::function<void()> atEnd);
    [[nodiscard]] Left documentLeft();
    /// Whether it has passed its document on to a program that was running already, and ended.
    [[nodiscard]] bool cameAndWent();
    /// Ends it by force. What it had not saved is lost.
    void kill();

private:
    [[nodiscard]] bool handedOver();
    [[nodiscard]] bool locksDocument() const;

    std::unique_ptr<QProcess> m_process;
    QString m_document;
    QDateTime m_savedBefore;  ///< when the document was written last, before the program began
    bool m_savedIt = false;
    QDateTime m_lockedBefore;  ///< when somebody locked the document last before that
    QElapsedTimer m_sinceStart, m_sinceEnd, m_sinceLook, m_sinceHeld;
    int m_looksHeld = 0;
    bool m_stop = false;
    std::unique_ptr<QTimer> m_look;  ///< while it is followed

    friend void stopWaiting();
};

/// Ends the wait that began last, and only that one; the program runs on.
void stopWaiting();

/// Shows a web page or begins a mail ("https:", "http:" and "mailto:" addresses).
bool showAddress(const QString& address);

}  // namespace programs
