#include "docfiles/external_programs.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QIcon>

#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "platform/files/files.h"

namespace {

bool runAndWait(const programs::Command& command, const programs::Options& options) {
    bool ended = false;
    quietly([&] { ended = programs::Program(command, options).wait(); });
    return ended;
}

void ShowAppIcon(const programs::Application& application, const QString& extension) {
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance())) return;
    const QIcon icon = QIcon::fromTheme(application.icon);
    QBuffer picture;
    if (icon.isNull() || !icon.pixmap(16).save(&picture, "ico")) return;
    const QString folder = glb_strCentralPath.trimmed() + "\\ICONS";
    files::write(files::inside(folder, extension.mid(1).toUpper() + ".ICO"), picture.data());
}

}  // namespace

bool RunCmdAndWait(const programs::Command& command) {
    return runAndWait(command, {});
}

bool RunMinimisedAndWait(const programs::Command& command) {
    return runAndWait(command, {.minimised = true});
}

std::optional<programs::Application> FindAssocApp(const QString& extension) {
    const auto application = programs::associated(extension);
    if (application)
        quietly([&] { ShowAppIcon(*application, extension); });
    else
        ask::message("No application found", ask::Icon::Information);
    return application;
}

std::optional<programs::Command> GetShellOpenCommand(const QString& path) {
    const auto application = fnGetFileExt(path).size() < 2 ? std::nullopt : programs::associated(path);
    return application ? std::optional(application->command.opening(path)) : std::nullopt;
}

bool OpenWithAssocApp(const QString& path) {
    const auto command = fnFileExists(path) ? GetShellOpenCommand(path) : std::nullopt;
    return command && RunProgramAndWait(*command, {.document = path});
}

bool ShellOpen(const QString& pathOrAddress) {
    if (!fnFileExists(pathOrAddress)) return programs::showAddress(pathOrAddress);
    const auto command = GetShellOpenCommand(pathOrAddress);
    return command && quietly([&] { const programs::Program started(*command); });
}
