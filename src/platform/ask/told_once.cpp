#include "platform/ask/told_once.h"

#include <QCoreApplication>
#include <QEvent>
#include <QScopeGuard>

#include "platform/database/reach.h"
#include "platform/database/silence.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"

using namespace ask;

namespace {

/// The steps' own headings and advice are about other reasons.
Message plainly(const Message& message) {
    const qsizetype begin = message.text.indexOf(database::outOfReach) + database::outOfReach.size();
    const QString reason = message.text.mid(begin).section("\r\n", 0, 0);
    return {.text = database::outOfReach.trimmed() +
                    "\r\nWhat you were doing may not be finished, and lists may be incomplete. Please try "
                    "again when it is back.\r\n\r\n" +
                    reason,
            .icon = Icon::Exclamation};
}

/// To try again is to ask a silent server, whose answer may take its time.
void waitForAnswer() {
    const waits::Busy busy;
    waits::until([] { return !database::silence::lasts(); }, std::chrono::seconds(10));
}

bool isAct(const QEvent& event) {
    switch (event.type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::KeyPress:
        case QEvent::ShortcutOverride:
        case QEvent::Drop:
            return true;
        case QEvent::Close:
            return event.spontaneous();
        default:
            return false;
    }
}

}  // namespace

Answer ToldOnce::show(const Message& message, const std::function<Answer(const Message&)>& present) {
    ++m_boxes;
    const auto closed = qScopeGuard([this] { --m_boxes; });
    if (!message.text.contains(database::outOfReach)) return present(message);

    const bool onlyTells = message.buttons == Buttons::Ok;
    if (onlyTells && m_told && m_timesReached == database::timesReached()) return Answer::Ok;
    m_told = true;
    m_timesReached = database::timesReached();
    if (auto* program = QCoreApplication::instance()) program->installEventFilter(this);
    const Answer answer = present(onlyTells ? plainly(message) : message);
    if (answer == Answer::Retry) waitForAnswer();
    return answer;
}

bool ToldOnce::eventFilter(QObject*, QEvent* event) {
    if (m_boxes == 0 && isAct(*event)) {
        m_told = false;
        QCoreApplication::instance()->removeEventFilter(this);
    }
    return false;
}
