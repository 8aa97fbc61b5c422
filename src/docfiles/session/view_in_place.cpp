#include "docfiles/session/view_in_place.h"

#include "docfiles/app_table.h"
#include "docfiles/external_programs.h"
#include "docfiles/session/open_mode.h"
#include "foundation/file_helpers.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/files.h"

std::optional<OutsideViewer> outsideViewerOf(const DocRecord& document) {
    if (!checkMayView(document)) return {};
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
    const bool namesViewer = editor && !values::same(editor->AppViewer, u"INTERNAL");
    if (const auto associated = namesViewer ? programs::associated(file) : FindAssocApp(extension))
        return OutsideViewer{extension.mid(1), associated->command.opening(file)};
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
        if (files::readOnly(file)) return;
        files::setReadOnly(file, true);
        protectedHere = true;
    });
    glb_strWaitTitle = viewer.name;
    RunProgramAndWait(viewer.command, {.document = file});
    if (protectedHere) quietly([&] { files::setReadOnly(file, false); });
}
