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

void Keeper::opened(Session* session) {
    const std::scoped_lock lock(m_lists);
    m_open.push_back(session);
}

void Keeper::gone(Session* session) {
    const std::scoped_lock lock(m_lists);
    std::erase(m_open, session);
}

bool Keeper::isOpen(const QString& path) const {
    const std::scoped_lock lock(m_lists);
    return std::ranges::any_of(m_open, [&](const Session* each) { return each->path() == path; });
}

std::shared_ptr<Session> Keeper::take(const QString& path) {
    const std::scoped_lock lock(m_lists);
    for (auto entry = m_closed.begin(); entry != m_closed.end(); ++entry) {
        if (entry->session->path() != path) continue;
        auto session = std::move(entry->session);
        m_closed.erase(entry);
        return session;
    }
    return nullptr;
}

void Keeper::put(std::shared_ptr<Session> session) {
    {
        const std::scoped_lock lock(m_lists);
        // What another thread has opened, and read, is handed on here.
        if (std::ranges::find(m_open, session.get()) == m_open.end()) m_open.push_back(session.get());
        m_closed.push_back({std::move(session), Clock::now()});
    }
    lookSoon();
}

void Keeper::close(const std::function<bool(const Closed&)>& isMeant) {
    const std::scoped_lock lock(m_lists);
    // In another thread they wouldn't find this list when they go.
    for (const Closed& entry : m_closed)
        if (isMeant(entry)) gone(entry.session.get());
    std::erase_if(m_closed, isMeant);
}

void Keeper::release() {
    close([](const Closed&) { return true; });
}

void Keeper::release(const QString& path) {
    const std::scoped_lock lock(m_lists);
    close([&](const Closed& entry) { return entry.session->path() == path; });
    // What is open belongs to the program's thread, which copies it itself.
    if (QCoreApplication::instance() && !programHere()) return;
    for (Session* session : m_open)
        if (session->path() == path) session->makeWhole();
}

std::unique_ptr<QIODevice> Keeper::content(const QString& path) const {
    return isOpen(path) ? std::make_unique<Content>(path) : nullptr;
}

void Keeper::settle(const Session* waiting) {
    const std::scoped_lock lock(m_lists);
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
    close([](const Closed& entry) { return Clock::now() - entry.since >= keptFor; });
    settle();
    const std::scoped_lock lock(m_lists);
    if (!m_closed.empty()) lookSoon();
}
