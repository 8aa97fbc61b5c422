#include "foundation/please_wait.h"

#include <QMap>
#include <QScopedValueRollback>

#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"

QString glb_strWaitTitle;
int glb_intViewStatus = 0;

namespace {

PleaseWait* window = nullptr;
bool shown = false;

QString animationFile(const QString& keyword) {
    static const QMap<QString, QString> names = {{"SEARCH", "SEARCH.AVI"},
                                                 {"COPY", "FILECOPY.AVI"},
                                                 {"FIND", "FINDFILE.AVI"},
                                                 {"LOAD", "LOADDESK.AVI"}};
    return names.contains(keyword) ? glb_strCentralPath.trimmed() + "\\MOVIES\\" + names[keyword] : QString();
}

}  // namespace

void pleaseWaitShownBy(PleaseWait* newWindow) {
    window = newWindow;
    shown = false;
}

void Displaymes(const QString& message, const QString& animation) {
    if (!window) return;
    shown = !message.isEmpty();
    attempt("Error In Displaymes ", [&] {
        if (message.isEmpty())
            window->close();
        else
            window->show(message, animationFile(animation));
    });
}

void ChangeWaitMessage(const QString& message) {
    if (shown) Displaymes(message);
}

void ShowWaitProgress(int value, int maximum) {
    if (window) window->progress(value, maximum);
}

bool RunProgramAndWait(const programs::Command& command, const programs::Options& options,
                       const std::function<void()>& ifClosed) {
    // A program may be started while another is waited for. That wait goes on, and is stopped in its window.
    static QString monitoring;
    const bool started = attempt(
        "RunProgramAndWait:",
        [&] {
            programs::Program program(command, options);
            const QScopedValueRollback<QString> now(monitoring,
                                                    "Vellumark is monitoring the " + glb_strWaitTitle +
                                                        "\r\nsession and waiting for it to start/end\r\n"
                                                        "if you can't see it then ALT+TAB to change to it");
            Displaymes(monitoring);
            const waits::Idle pointer;
            program.wait();
            if (ifClosed && program.documentClosed()) ifClosed();
        },
        ask::Icon::Critical);
    Displaymes(monitoring);
    return started;
}

void WaitSeconds(int seconds) {
    waits::until([] { return false; }, std::chrono::seconds(seconds));
}

void WaitForViewStatus(int seconds) {
    waits::until([] { return glb_intViewStatus != 0; }, std::chrono::seconds(seconds));
}
