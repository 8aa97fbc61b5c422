#pragma once

#include <QString>
#include <functional>

/// A server that takes questions and answers none, because it hangs or the line to it is dead. Each question
/// would keep its asker for as long as a statement may take, so while that lasts the window's thread asks
/// nothing: its commands fail at once. A thread of its own goes on asking, until an answer comes.
///
/// A server that refuses is not silent: who asks that learns it at once.
namespace database::silence {

/// Somebody has waited in vain for the server of this connection string. `connect` asks it anew.
void suspect(const QString& server, const std::function<void()>& connect);
/// In the window's thread a Failure while that server is silent.
void refuse(const QString& server);

/// Whether any server is silent.
[[nodiscard]] bool lasts();
/// How often one has fallen silent: a connection from before may be dead although nothing says so.
[[nodiscard]] int times();

}  // namespace database::silence
