#include "docfiles/external_programs.h"

#include <QBuffer>
#include <QGuiApplication>
#include <QIcon>

#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/wait/busy.h"

namespace {

void ShowAppIcon(const programs::Application& application, const QString& extension) {
    if (!qobject_cast<QGuiApplication*>(QCoreApplication::instance())) return;
    const QIcon icon = QIcon::fromTheme(application.icon);
    QBuffer picture;
    if (icon.isNull() || !icon.pixmap(16).save(&picture, "ico")) return;
    const QString folder = glb_strCentralPath.trimmed() + "\\ICONS";
    files::write(files::inside(folder, extension.mid(1).toUpper() + ".ICO"), picture.data());
}

std::optional<programs::Application> applicationOf(const QString& path) {
    return fnGetFileExt(path).size() < 2 ? std::nullopt : programs::associated(path);
}

}  // namespace

bool RunCmdAndWait(const programs::Command& command) {
    bool ended = false;
    const waits::Idle pointer;
    quietly([&] { ended = programs::Program(command).wait(); });
    return ended;
}

std::optional<int> RunMinimisedAndWait(const programs::Command& command, const QString& folder) {
    programs::Program program(command, {.folder = folder, .minimised = true});
    return program.wait() && !program.crashed() ? std::optional(program.exitCode()) : std::nullopt;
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
    const auto application = applicationOf(path);
    if (!application) return {};
    quietly([&] { ShowAppIcon(*application, fnGetFileExt(path)); });
    return application->command.opening(path);
}

bool OpenWithAssocApp(const QString& path) {
    const auto command = fnFileExists(path) ? GetShellOpenCommand(path) : std::nullopt;
    return command && RunProgramAndWait(*command, {.document = path});
}

QString pathToPaste(const QString& path) {
    const QString pasted = programs::machineForm(fnSafeTrim(path));
    // CAD programs carry out each line that is pasted, and anybody on the share can name a file so.
    if (std::ranges::any_of(pasted, [](QChar sign) { return sign.category() == QChar::Other_Control; }))
        throw Failure("The document's file has a line break in its name, and can't be pasted:\r\n" + path,
                      failures::invalidArgument);
    return pasted;
}

bool ShellOpen(const QString& pathOrAddress) {
    if (!fnFileExists(pathOrAddress)) return programs::showAddress(pathOrAddress);
    const auto application = applicationOf(pathOrAddress);
    return application &&
           quietly([&] { const programs::Program started(application->command.opening(pathOrAddress)); });
}
