#pragma once

#include <QString>
#include <functional>
#include <memory>

/// What goes over the line to a database server or a share. However little is asked for, each trip takes as
/// long as the line is: 10 to 30 ms from a site hut. Here the places that make them report them, so that
/// tests can hold their number.
namespace trips {

enum class Kind {
    Connection,   ///< to a server
    Statement,    ///< to a server
    Transaction,  ///< on a server: its begin and its end
    File,         ///< whether a path is there
    Folder        ///< its names
};

/// Told of each trip, on the thread that makes it, for as long as the caller keeps what this returns. There
/// is one listener at a time.
using Listener = std::function<void(Kind kind, const QString& what)>;
[[nodiscard]] std::shared_ptr<void> listen(Listener listener);

void made(Kind kind, const QString& what);

}  // namespace trips
