#pragma once

#include <QElapsedTimer>
#include <optional>

#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/wait/busy.h"

/// The load of a desk's list, for as long as this lives: glb_blnBusy is set, and the desktop window or,
/// before that is up, the please-wait window shows how far it is.
class ListLoading {
public:
    /// What the rows are, such as "documents".
    explicit ListLoading(const QString& things);
    ~ListLoading();
    ListLoading(const ListLoading&) = delete;
    ListLoading& operator=(const ListLoading&) = delete;

    /// How many of so many rows the person wants; he is asked about a long list. Nothing when he cancels.
    [[nodiscard]] std::optional<qsizetype> howMany(qsizetype rows);
    void begin(qsizetype rows);
    /// Shows the progress and lets window events run, now and then.
    void reached(qsizetype done);
    /// Whether the person has asked to stop, and stands by it.
    [[nodiscard]] bool stops();
    void finish();

private:
    void say(const QString& message);
    void show(qsizetype done);
    ask::Answer ask(const ask::Message& question);

    QString m_things;
    StatusLine* m_line = provided<StatusLine>();
    qsizetype m_rows = 0;
    QElapsedTimer m_sinceEvents;
    std::optional<waits::Busy> m_pointer;
};
