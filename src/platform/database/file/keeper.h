#pragma once

#include <chrono>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "platform/database/file/session.h"

namespace database::file {

/// The database files that this program has open, and those that it closed a moment ago: callers look things
/// up one at a time, opening and closing around each, and opening a file anew takes a hundred times as long
/// as the look-up. A thread beside the program's own opens its files for itself and keeps none, but may copy
/// or take away what the program has closed.
class Keeper {
public:
    static Keeper& get();

    void opened(Session* session);
    void gone(Session* session);
    [[nodiscard]] bool isOpen(const QString& path) const;

    [[nodiscard]] std::shared_ptr<Session> take(const QString& path);
    void put(std::shared_ptr<Session> session);
    /// Really closes what was closed.
    void release();
    /// Makes one file whole, for somebody who copies it or takes it away.
    void release(const QString& path);
    /// What somebody is to copy a file by while it is open here; nothing when it isn't.
    [[nodiscard]] std::unique_ptr<QIODevice> content(const QString& path) const;

    /// Has somebody wait for a file no longer than he must: results that are half read, and would keep others
    /// from changing the file, are read to their end. The one who waits himself is passed over.
    void settle(const Session* waiting = nullptr);
    /// Does so soon, if the program has nothing else to do by then.
    void settleSoon() { lookSoon(); }

private:
    using Clock = std::chrono::steady_clock;
    struct Closed {
        std::shared_ptr<Session> session;
        Clock::time_point since;
    };

    void lookSoon();
    void look();
    void close(const std::function<bool(const Closed&)>& isMeant);

    mutable std::recursive_mutex m_lists;  ///< guards what follows; closing a file comes back here
    std::vector<Session*> m_open;
    std::vector<Closed> m_closed;
    std::shared_ptr<void> m_taking;
    bool m_looking = false;
};

}  // namespace database::file
