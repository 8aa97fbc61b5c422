#pragma once

#include <QObject>

#include "platform/ask/ask.h"

namespace ask {

/// A database that can't be reached makes many steps fail, and each of them tells so. The person reads it
/// once. It is told again after he has done something more, or when the database had come back meanwhile.
class ToldOnce : public QObject {
public:
    /// Shows a message, unless it only repeats what he has read.
    Answer show(const Message& message, const std::function<Answer(const Message&)>& present);
    void forget() { m_told = false; }

    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    bool m_told = false;
    int m_boxes = 0;         ///< that are open now
    int m_timesReached = 0;  ///< when it was told
};

}  // namespace ask
