#pragma once

#include <QStringList>
#include <mutex>
#include <thread>

#include "platform/trips/trips.h"

/// What has gone over the line since this object was made, or since it was last asked to begin again:
///     TripsMade trips;
///     selectDocument("BR-100-B");
///     EXPECT_LE(trips.toServer(), 6) << trips;
class TripsMade {
public:
    /// With a line, each trip to the server or to the central folder takes as long as it does from a site
    /// hut.
    explicit TripsMade(std::chrono::milliseconds line = {}) : m_line(line) {}

    /// A transaction takes two trips, a new connection seven: two of them are statements.
    [[nodiscard]] int toServer() const {
        return int(of(trips::Kind::Statement).size() + 2 * of(trips::Kind::Transaction).size() +
                   5 * of(trips::Kind::Connection).size());
    }
    [[nodiscard]] QStringList of(trips::Kind kind) const {
        const std::scoped_lock lock(m_adding);
        QStringList result;
        for (const auto& [each, what] : m_made)
            if (each == kind) result.append(what);
        return result;
    }
    void beginAgain() {
        const std::scoped_lock lock(m_adding);
        m_made.clear();
    }

    friend std::ostream& operator<<(std::ostream& out, const TripsMade& trips) {
        const std::scoped_lock lock(trips.m_adding);
        const char* const names[] = {"connection", "statement", "transaction", "file", "folder"};
        for (const auto& [kind, what] : trips.m_made)
            out << '\n' << names[int(kind)] << "  " << what.left(200).toStdString();
        return out;
    }

private:
    const std::chrono::milliseconds m_line;
    mutable std::mutex m_adding;
    QList<std::pair<trips::Kind, QString>> m_made;
    std::shared_ptr<void> m_listening = trips::listen([this](trips::Kind kind, const QString& what) {
        const bool isFar = kind < trips::Kind::File || what.contains("/Central/");
        if (isFar && m_line.count() > 0) std::this_thread::sleep_for(m_line);
        const std::scoped_lock lock(m_adding);
        m_made.append({kind, what});
    });
};
