#include "lifecycle/session/view_in_place.h"

#include <list>

#include "docfiles/app_table.h"
#include "docfiles/external_programs.h"
#include "docfiles/file_moves.h"
#include "docfiles/state.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/session/open_mode.h"
#include "platform/files/files.h"
#include "platform/files/viewers.h"
#include "register/document_state.h"
#include "startup/operations.h"

namespace {

/// Lists the files that this workstation keeps read-only, each with its mark. The list outlasts a program
/// that is killed.
QString listPath() {
    return localFile("VIEWING.LST");
}

QStringList protectedFiles() {
    if (!files::exists(listPath())) return {};
    return QString::fromUtf8(files::read(listPath())).split('\n', Qt::SkipEmptyParts);
}

QString fileIn(const QString& entry) {
    return entry.section('\t', 0, 0);
}

void protect(const QString& file) {
    const QStringList others = protectedFiles();
    if (std::ranges::find(others, file, fileIn) != others.end()) return;
    const QString mark = files::beginViewing(file);
    if (mark.isEmpty()) return;
    files::write(listPath(), (others + QStringList(file + '\t' + mark)).join('\n').toUtf8());
    if (!files::readOnly(file)) files::setReadOnly(file, true);
}

/// A file whose folder is out of reach stays on the list.
void unprotect(const QString& entry) {
    const QString file = fileIn(entry);
    if (!files::folderExists(SplitPath(file).folder)) return;
    if (files::endViewing(file, entry.section('\t', 1)) && files::exists(file) && files::readOnly(file))
        files::setReadOnly(file, false);
    QStringList others = protectedFiles();
    others.removeAll(entry);
    others.isEmpty() ? files::remove(listPath()) : files::write(listPath(), others.join('\n').toUtf8());
}

/// A document's own file, open in a viewer.
struct View {
    QString file;
    bool isIssued;
    std::unique_ptr<WatchedProgram> viewer;
    std::function<void()> atEnd;
};
std::list<View> views;

/// Nobody edits what is in force. Its file needn't become writable while it may still be open somewhere: that
/// can wait for the next start.
bool mayStayProtected(const View& view, bool leaving) {
    return view.isIssued && (leaving || (view.viewer && view.viewer->cameAndWent()));
}

void end(std::list<View>::iterator view, bool leaving = false) {
    const View ended = std::move(*view);
    views.erase(view);
    glb_ViewedFiles.removeOne(ended.file);
    quietly([&] {
        if (mayStayProtected(ended, leaving)) return;
        if (std::ranges::find(views, ended.file, &View::file) != views.end()) return;
        for (const QString& entry : protectedFiles())
            if (fileIn(entry) == ended.file) unprotect(entry);
    });
    if (ended.atEnd) ended.atEnd();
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
        if (const auto command = commandFor(*viewer, file))
            return mayOpen(*viewer, extension) ? std::optional(OutsideViewer{viewer->AppName, *command})
                                               : std::nullopt;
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

void viewInPlace(const DocRecord& document, const OutsideViewer& viewer, const std::function<void()>& atEnd) {
    const QString file = fnSafeTrim(document.DWGFILE);
    quietly([&] { protect(file); });
    const bool issued = isIssued(document);
    views.push_back({file, issued, nullptr, atEnd});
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
    while (!views.empty()) end(views.begin(), true);
}

void endInterruptedViews() {
    QStringList left;
    quietly([&] { left = protectedFiles(); });
    for (const QString& entry : left) quietly([&] { unprotect(entry); });
}
