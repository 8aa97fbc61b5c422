#pragma once

#include <QString>
#include <functional>

/// While a transaction is open no window event may run: a click could start a save that joins it, and a box
/// would keep the database locked for everybody else.
namespace waits {

/// The scope in which that holds, for the thread that makes it. database::Transaction has one.
class NoEvents {
public:
    NoEvents();
    ~NoEvents() { end(); }
    NoEvents(const NoEvents&) = delete;
    NoEvents& operator=(const NoEvents&) = delete;
    void end();

private:
    bool m_ended = false;
};

[[nodiscard]] bool inTransaction();

/// Called before a box, a wait or window events. False inside a transaction, and the breach is reported.
bool mayRunEvents(const char* what);
/// A breach is written to the standard error stream, unless a handler is set: the tests fail on it.
void onEventsInTransaction(std::function<void(const QString& what)> handler);

}  // namespace waits
