#include "foundation/please_wait.h"

#include <QMap>

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/wait/wait.h"

QString glb_strWaitTitle;
int glb_intViewStatus = 0;

namespace {

QString shown;
const PleaseWait* shownBy = nullptr;

struct Watched {
    const WatchedProgram* program;
    QString message;
};
QList<Watched> watched;

QString animationFile(const QString& keyword) {
    static const QMap<QString, QString> names = {{"SEARCH", "SEARCH.AVI"},
                                                 {"COPY", "FILECOPY.AVI"},
                                                 {"FIND", "FINDFILE.AVI"},
                                                 {"LOAD", "LOADDESK.AVI"}};
    return names.contains(keyword) ? glb_strCentralPath.trimmed() + "\\MOVIES\\" + names[keyword] : QString();
}

void showWatched() {
    Displaymes(watched.isEmpty() ? QString() : watched.last().message);
}

/// The window may speak of another program by now, or of the work of a command.
void leave(const WatchedProgram* program) {
    const auto one = std::ranges::find(watched, program, &Watched::program);
    if (one == watched.end()) return;
    const bool wasShown = shown == one->message;
    watched.erase(one);
    if (wasShown) showWatched();
}

}  // namespace

void Displaymes(const QString& message, const QString& animation) {
    auto* const window = provided<PleaseWait>();
    if (!window) return;
    shown = message;
    shownBy = window;
    attempt("Error In Displaymes ", [&] {
        if (message.isEmpty())
            window->close();
        else
            window->show(message, animationFile(animation));
    });
}

void ChangeWaitMessage(const QString& message) {
    if (!shown.isEmpty() && shownBy == provided<PleaseWait>()) Displaymes(message);
}

void ShowWaitProgress(int value, int maximum) {
    if (auto* window = provided<PleaseWait>()) window->progress(value, maximum);
}

bool WaitingLine::stopWanted() {
    auto* const window = provided<PleaseWait>();
    waits::yield();
    return window && window == provided<PleaseWait>() && window->stopWanted();
}

WatchedProgram::WatchedProgram(const programs::Command& command, const programs::Options& options,
                               const std::function<void()>& atEnd)
    : m_program(command, options) {
    watched.append({this, "Vellumark is monitoring the " + glb_strWaitTitle +
                              "\r\nsession and waiting for it to start/end\r\n"
                              "if you can't see it then ALT+TAB to change to it"});
    showWatched();
    m_program.follow([this, atEnd] {
        leave(this);
        atEnd();
    });
}

WatchedProgram::~WatchedProgram() {
    leave(this);
}

bool RunProgramAndWait(const programs::Command& command, const programs::Options& options) {
    const bool started = attempt(
        "RunProgramAndWait:",
        [&] {
            bool over = false;
            const WatchedProgram program(command, options, [&] { over = true; });
            waits::forPerson([&] { return over; });
        },
        ask::Icon::Critical);
    if (!started) showWatched();
    return started;
}

void WaitSeconds(int seconds) {
    waits::until([] { return false; }, std::chrono::seconds(seconds));
}

void WaitForViewStatus(int seconds) {
    waits::until([] { return glb_intViewStatus != 0; }, std::chrono::seconds(seconds));
}
