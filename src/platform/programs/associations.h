#pragma once

#include <optional>

#include "platform/programs/command.h"

namespace programs {

/// A program that the desktop system opens files of a kind with.
struct Application {
    QString name;  ///< as people know it
    QString icon;  ///< a theme's icon name, or a picture's machine path
    Command command;
};

/// What opens files with the extension of this name ("PLAN.PDF", ".PDF"); nothing when nobody has said, and
/// for programs: a document that came from outside must not run because somebody opens it.
[[nodiscard]] std::optional<Application> associated(const QString& fileName);

/// Whether files with the extension of this name are only shown or edited by what opens them. Programs for
/// rarer kinds, such as saved remote connections, may run commands that are in the file.
[[nodiscard]] bool isOnlyShown(const QString& fileName);

}  // namespace programs
