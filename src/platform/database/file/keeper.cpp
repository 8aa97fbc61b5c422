#include "platform/database/file/keeper.h"

#include <QCoreApplication>
#include <QThread>
#include <QTimer>

#include "platform/database/file/content.h"
#include "platform/files/files.h"

using namespace database::file;
using namespace std::chrono_literals;

namespace {

constexpr auto keptFor = 20ms;

/// The program, seen from its own thread.
QCoreApplication* programHere() {
    QCoreApplication* program = QCoreApplication::instance();
    return program && program->thread() == QThread::currentThread() ? program : nullptr;
}

}  // namespace

Keeper& Keeper::get() {
    if (QCoreApplication::instance() && !programHere()) {
        thread_local Keeper own;
        return own;
    }
    // Never destroyed: connections that live as long as the program give their files back at its very end.
    static Keeper& keeper = []() -> Keeper& {
        auto* made = new Keeper;
        made->m_taking = files::onTaking([made](const QString& path, files::Taking) { made->release(path); });
        files::readLockedWith([made](const QString& path) { return made->content(path); });
        return *made;
    }();
    return keeper;
}

std::shared_ptr<Session> Keeper::take(const QString& path) {
    for (auto entry = m_closed.begin(); entry != m_closed.end(); ++entry) {
        if (entry->session->path() != path) continue;
        auto session = std::move(entry->session);
        m_closed.erase(entry);
        return session;
    }
    return nullptr;
}

void Keeper::put(std::shared_ptr<Session> session) {
    m_closed.push_back({std::move(session), Clock::now()});
    lookSoon();
}

void Keeper::release(const QString& path) {
    std::erase_if(m_closed, [&](const Closed& entry) { return entry.session->path() == path; });
    for (Session* session : m_open)
        if (session->path() == path) session->makeWhole();
}

std::unique_ptr<QIODevice> Keeper::content(const QString& path) const {
    const bool open =
        std::any_of(m_open.begin(), m_open.end(), [&](const Session* each) { return each->path() == path; });
    return open ? std::make_unique<Content>(path) : nullptr;
}

void Keeper::settle(const Session* waiting) {
    for (Session* session : m_open)
        if (session != waiting && session->keepsWritersOut()) session->settle();
}

void Keeper::lookSoon() {
    if (m_looking) return;
    QCoreApplication* program = programHere();
    if (!program) return release();
    static const bool atTheEnd = [] {
        qAddPostRoutine([] { get().release(); });
        return true;
    }();
    m_looking = atTheEnd;
    QTimer::singleShot(keptFor, program, [this] { look(); });
}

void Keeper::look() {
    m_looking = false;
    std::erase_if(m_closed, [](const Closed& entry) { return Clock::now() - entry.since >= keptFor; });
    settle();
    if (!m_closed.empty()) lookSoon();
}
