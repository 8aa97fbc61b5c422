#include "lifecycle/session/view_in_place.h"

#include <QScopeGuard>

#include "docfiles/app_table.h"
#include "docfiles/external_programs.h"
#include "docfiles/file_moves.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/session/open_mode.h"
#include "platform/files/files.h"
#include "startup/operations.h"

namespace {

/// Lists the files that this workstation has made read-only. The list outlasts a program that is killed.
QString listPath() {
    return localFile("VIEWING.LST");
}

QStringList protectedFiles() {
    if (!files::exists(listPath())) return {};
    return QString::fromUtf8(files::read(listPath())).split('\n', Qt::SkipEmptyParts);
}

void protect(const QString& file) {
    files::write(listPath(), (protectedFiles() << file).join('\n').toUtf8());
    files::setReadOnly(file, true);
}

/// A file whose folder is out of reach stays on the list.
void unprotect(const QString& file) {
    if (!files::folderExists(SplitPath(file).folder)) return;
    if (files::exists(file) && files::readOnly(file)) files::setReadOnly(file, false);
    QStringList others = protectedFiles();
    others.removeAll(file);
    others.isEmpty() ? files::remove(listPath()) : files::write(listPath(), others.join('\n').toUtf8());
}

}  // namespace

std::optional<OutsideViewer> outsideViewerOf(const DocRecord& document) {
    if (refused(objectionTo(Operation::View, document))) return {};
    const QString extension = fnSafeTrim(document.EXT), file = fnSafeTrim(document.DWGFILE);
    if (!fnFileExists(file)) {
        ask::message("Associated Document File Missing", ask::Icon::Exclamation, "Warning !!!");
        return {};
    }
    const auto editor = ReadAppsEntry(fnSafeTrim(document.APP), extension, "EDIT");
    if (auto viewer = ReadAppsEntry(editor ? editor->AppViewer : QString(), extension, "View")) {
        viewer->AppSuffix.clear();
        if (const auto command = commandFor(*viewer, file)) return OutsideViewer{viewer->AppName, *command};
    }
    if (editor && !values::same(editor->AppViewer, u"INTERNAL")) {
        if (const auto command = GetShellOpenCommand(file)) return OutsideViewer{extension.mid(1), *command};
    } else if (const auto associated = FindAssocApp(extension)) {
        return OutsideViewer{extension.mid(1), associated->command.opening(file)};
    }
    ask::message(
        "You dont have an application capable of opening this file\r\n\r\n" + installAdvice(extension),
        ask::Icon::Exclamation);
    return {};
}

void viewInPlace(const DocRecord& document, const OutsideViewer& viewer) {
    const QString file = fnSafeTrim(document.DWGFILE);
    // Only who sets the attribute takes it off again: several people may look at once.
    bool protectedHere = false;
    quietly([&] {
        protectedHere = !files::readOnly(file);
        if (protectedHere) protect(file);
    });
    const auto over = qScopeGuard([&] {
        if (protectedHere) quietly([&] { unprotect(file); });
    });
    glb_strWaitTitle = viewer.name;
    RunProgramAndWait(viewer.command, {.document = file});
}

void endInterruptedViews() {
    QStringList left;
    quietly([&] { left = protectedFiles(); });
    for (const QString& file : left) quietly([&] { unprotect(file); });
}
