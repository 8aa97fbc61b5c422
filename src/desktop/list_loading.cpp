#include "desktop/list_loading.h"

#include "config/state.h"
#include "desktop/state.h"
#include "foundation/please_wait.h"
#include "platform/wait/wait.h"

namespace {

constexpr int betweenEvents = 50;  ///< milliseconds: windows are alive, and not painted more than is seen

}  // namespace

ListLoading::ListLoading(const QString& things) : m_things(things) {
    glb_blnBusy = true;
    glbInterrupt = false;
    m_pointer.emplace();
    say("Loading Desktop");
}

ListLoading::~ListLoading() {
    if (m_line)
        m_line->progress(0, {});
    else
        Displaymes({});
    glb_blnBusy = false;
}

std::optional<qsizetype> ListLoading::howMany(qsizetype rows) {
    const int most = glb_UserDeskSettings.Truncate;
    if (rows <= most) return rows;
    const auto answer =
        ask({.text = QString("There are  %1 %2 about to load to your\r\n desktop. Truncate to %3 ?")
                         .arg(rows)
                         .arg(m_things)
                         .arg(most),
             .icon = ask::Icon::Question,
             .buttons = ask::Buttons::YesNoCancel,
             .title = "Large Number of Drawings to Load"});
    if (answer != ask::Answer::Cancel) return answer == ask::Answer::Yes ? most : rows;
    if (m_line) m_line->show({});
    return {};
}

void ListLoading::begin(qsizetype rows) {
    m_rows = rows;
    m_sinceEvents.start();
    if (rows == 0) return;
    say(QString("Loading %1 %2 to your desktop").arg(rows).arg(m_things));
    show(0);
}

void ListLoading::reached(qsizetype done) {
    if (m_sinceEvents.elapsed() < betweenEvents) return;
    show(done);
    waits::yield();
    m_sinceEvents.start();
}

bool ListLoading::stops() {
    if (!glbInterrupt) return false;
    glbInterrupt = ask({.text = "Are you sure you wish to interrupt the load",
                        .icon = ask::Icon::Question,
                        .buttons = ask::Buttons::YesNo}) == ask::Answer::Yes;
    return glbInterrupt;
}

void ListLoading::finish() {
    if (m_line) m_line->show("Finished loading desktop");
}

void ListLoading::say(const QString& message) {
    if (m_line)
        m_line->show(message);
    else
        Displaymes(message, "LOAD");
}

void ListLoading::show(qsizetype done) {
    if (!m_line) return ShowWaitProgress(int(done), int(m_rows));
    const int share = int(100 * done / m_rows);
    m_line->progress(share, QString(done > 0 ? " %1%" : "%1%").arg(share));
}

ask::Answer ListLoading::ask(const ask::Message& question) {
    m_pointer.reset();
    const ask::Answer answer = ask::message(question);
    m_pointer.emplace();
    return answer;
}
