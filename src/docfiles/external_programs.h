#pragma once

#include <optional>

#include "platform/programs/associations.h"

/// Handing files and addresses to other programs. Waits end early when the person stops them.

/// True when the program was started and has ended. Nothing is shown or reported.
bool RunCmdAndWait(const programs::Command& command);
/// Runs a program in that folder. Gives its exit code; nothing when it runs on or has crashed. A Failure when
/// it can't be started.
[[nodiscard]] std::optional<int> RunMinimisedAndWait(const programs::Command& command, const QString& folder);

/// What the operating system opens files of an extension (".DWG") with. Tells the person when there is
/// nothing, and keeps the program's icon for the lists of documents when there is.
[[nodiscard]] std::optional<programs::Application> FindAssocApp(const QString& extension);
/// The operating system's command for opening this file. Keeps the program's icon, too.
[[nodiscard]] std::optional<programs::Command> GetShellOpenCommand(const QString& path);
/// Opens an existing file with that command and waits for the program. False when none was started.
bool OpenWithAssocApp(const QString& path);
/// A document's file as people paste it into another program. A Failure if that would take a part of it for
/// commands.
[[nodiscard]] QString pathToPaste(const QString& path);
/// Shows a file or a web address without waiting.
bool ShellOpen(const QString& pathOrAddress);
