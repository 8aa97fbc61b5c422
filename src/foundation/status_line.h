#pragma once

#include <QString>

/// The desktop window's status line and progress bar, as far as longer work in the rooms below uses them.
/// While the window isn't open nothing happens.
class StatusLine {
public:
    virtual ~StatusLine() = default;
    virtual void show(const QString& message) = 0;
    /// The bar's fill in per cent and its caption.
    virtual void progress(int fill, const QString& caption) = 0;
};
void statusLineIs(StatusLine* line);
[[nodiscard]] StatusLine* statusLine();

inline void showStatus(const QString& message) {
    if (StatusLine* line = statusLine()) line->show(message);
}
