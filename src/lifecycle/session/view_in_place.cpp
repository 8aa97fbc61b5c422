#include "lifecycle/session/view_in_place.h"

#include <QFileInfo>
#include <list>

#include "docfiles/app_table.h"
#include "docfiles/external_programs.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "docfiles/state.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/session/open_mode.h"
#include "platform/files/files.h"
#include "register/document_state.h"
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

/// A document's own file, open in a viewer.
struct View {
    QString file;
    std::unique_ptr<WatchedProgram> viewer;
    std::function<void()> atEnd;
};
std::list<View> views;

void end(std::list<View>::iterator view) {
    const View ended = std::move(*view);
    views.erase(view);
    glb_ViewedFiles.removeOne(ended.file);
    // Only who has set the attribute takes it off again: colleagues may look at the file too.
    quietly([&] {
        const bool seen = std::ranges::find(views, ended.file, &View::file) != views.end();
        if (!seen && protectedFiles().contains(ended.file)) unprotect(ended.file);
    });
    if (ended.atEnd) ended.atEnd();
}

/// Nobody edits what is in force, but some programs save into whatever they can. It may stay open for longer
/// than the program that was started: in a window that was there before, or at a colleague's. Only a file's
/// owner can make it read-only, so others may get a copy.
QString fileInForce(const QString& file) {
    quietly([&] {
        if (!files::readOnly(file)) files::setReadOnly(file, true);
    });
    return !QFileInfo(files::native(file)).isWritable() || files::readOnly(file) ? file : copyToLookAt(file);
}

}  // namespace

std::optional<OutsideViewer> outsideViewerOf(const DocRecord& document) {
    const QString extension = fnSafeTrim(document.EXT);
    QString file = fnSafeTrim(document.DWGFILE);
    // What is shown is made read-only.
    if (refused(objectionTo(Operation::View, document)) || refused(objectionToPlace(file))) return {};
    if (!fnFileExists(file)) {
        ask::message("Associated Document File Missing", ask::Icon::Exclamation, "Warning !!!");
        return {};
    }
    if (isIssued(document) && !attempt(
                                  "View:", [&] { file = fileInForce(file); }, ask::Icon::Critical))
        return {};
    const auto editor = ReadAppsEntry(fnSafeTrim(document.APP), extension, "EDIT");
    if (auto viewer = ReadAppsEntry(editor ? editor->AppViewer : QString(), extension, "View")) {
        viewer->AppSuffix.clear();
        if (const auto command = commandFor(*viewer, file))
            return mayOpen(*viewer, GetExtension(file))
                       ? std::optional(OutsideViewer{viewer->AppName, *command})
                       : std::nullopt;
    }
    std::optional<programs::Command> command;
    if (editor && !values::same(editor->AppViewer, u"INTERNAL"))
        command = GetShellOpenCommand(file);
    else if (const auto associated = FindAssocApp(extension))
        command = associated->command.opening(file);
    if (command)
        return (editor ? mayOpen(*editor, GetExtension(file)) : mayOpenAssociated(GetExtension(file)))
                   ? std::optional(OutsideViewer{extension.mid(1), *command})
                   : std::nullopt;
    ask::message(
        "You dont have an application capable of opening this file\r\n\r\n" + installAdvice(extension),
        ask::Icon::Exclamation);
    return {};
}

void viewInPlace(const DocRecord& document, const OutsideViewer& viewer, const std::function<void()>& atEnd) {
    const QString file = fnSafeTrim(document.DWGFILE);
    const bool issued = isIssued(document);
    quietly([&] {
        if (!issued && !files::readOnly(file)) protect(file);
    });
    views.push_back({file, nullptr, atEnd});
    if (!issued) glb_ViewedFiles += file;
    const auto view = std::prev(views.end());
    glb_strWaitTitle = viewer.name;
    const auto start = [&] {
        view->viewer = std::make_unique<WatchedProgram>(viewer.command, programs::Options{.document = file},
                                                        [view] { end(view); });
    };
    if (!attempt("View:", start, ask::Icon::Critical)) end(view);
}

void leaveViewers() {
    while (!views.empty()) end(views.begin());
}

void endInterruptedViews() {
    QStringList left;
    quietly([&] { left = protectedFiles(); });
    for (const QString& file : left) quietly([&] { unprotect(file); });
}
