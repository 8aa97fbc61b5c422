#pragma once

#include <functional>

#include "foundation/provided.h"
#include "foundation/status_line.h"
#include "platform/programs/program.h"

/// Telling people what a long work is doing, and waiting for it.

/// The please-wait window. Without one nothing is shown. A double click on it calls programs::stopWaiting().
class PleaseWait {
public:
    virtual ~PleaseWait() = default;
    /// The animation is a file; an empty one leaves the animation as it is.
    virtual void show(const QString& message, const QString& animation) = 0;
    /// How far the work has come; a maximum of 0 hides the bar.
    virtual void progress(int value, int maximum) = 0;
    virtual void close() = 0;
    /// A work that can be broken off asks again and again; the window then offers a button for it.
    [[nodiscard]] virtual bool stopWanted() { return false; }
};

/// Shows a message, with the animation SEARCH, COPY, FIND or LOAD; an empty message takes the window away.
void Displaymes(const QString& message, const QString& animation = {});
/// Gives a window that is there another text; whoever shows it takes it away.
void ChangeWaitMessage(const QString& message);
void ShowWaitProgress(int value, int maximum);

/// The window as the status line of a work that the person may stop there.
class WaitingLine : public StatusLine {
public:
    void show(const QString& message) override { Displaymes(message, "COPY"); }
    void progress(int done, const QString& caption) override {
        ShowWaitProgress(done, caption.isEmpty() ? 0 : 100);
    }
    [[nodiscard]] bool stopWanted() override;
};

/// The name of the program that a wait message speaks of.
extern QString glb_strWaitTitle;

/// A program that somebody works in, followed until it ends or the person stops the waiting; it then runs on
/// alone. The please-wait window names the one that was started last.
class WatchedProgram {
public:
    /// A Failure when it can't be started. atEnd is called once, from the event loop, whatever else is waited
    /// for by then.
    WatchedProgram(const programs::Command& command, const programs::Options& options,
                   const std::function<void()>& atEnd);
    ~WatchedProgram();
    WatchedProgram(const WatchedProgram&) = delete;
    WatchedProgram& operator=(const WatchedProgram&) = delete;

    [[nodiscard]] programs::Left documentLeft() { return m_program.documentLeft(); }
    [[nodiscard]] bool cameAndWent() { return m_program.cameAndWent(); }

private:
    programs::Program m_program;
};

/// Starts a program and waits until it is no longer watched. One that can't be started is reported, and the
/// answer is False.
bool RunProgramAndWait(const programs::Command& command, const programs::Options& options = {});

void WaitSeconds(int seconds);

/// What the drawing viewer last said of the file it was given; 0 while it is still loading.
extern int glb_intViewStatus;
/// Waits until the viewer has loaded its file, but not longer than this.
void WaitForViewStatus(int seconds);
