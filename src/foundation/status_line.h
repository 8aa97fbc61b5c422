#pragma once

#include <QString>

#include "foundation/provided.h"

/// The desktop window's status line and progress bar, as far as longer work in the subsystems below uses
/// them. While the window isn't open nothing happens.
class StatusLine {
public:
    virtual ~StatusLine() = default;
    virtual void show(const QString& message) = 0;
    /// How much is done, in per cent, and the caption of the bar; without a caption it goes away.
    virtual void progress(int done, const QString& caption) = 0;
    /// Work that can be broken off asks before each step; a window then offers its Stop button.
    [[nodiscard]] virtual bool stopWanted() { return false; }
};

inline void showStatus(const QString& message) {
    if (auto* line = provided<StatusLine>()) line->show(message);
}
/// How much of a long work is done, in per cent. People stop it by a click there.
inline void showProgress(int done) {
    if (auto* line = provided<StatusLine>()) line->progress(done, QString(" %1%").arg(done));
}
inline void endProgress() {
    if (auto* line = provided<StatusLine>()) line->progress(0, {});
}
