#pragma once

#include <QPoint>
#include <QPointer>
#include <QWindow>

/// Mouse and keys of somebody who doesn't wait for the program. The display queues them while it works, and
/// it takes them when it next looks for events: mostly at the end of a command, but maybe in its midst.
class QueuedInput {
public:
    explicit QueuedInput(QWindow* window) : m_window(window) {}

    void click(QPoint point);
    void press(QKeyCombination key, const QString& text = {});

private:
    QPointer<QWindow> m_window;
    ulong m_time = 0;
};
