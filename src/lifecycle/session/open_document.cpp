#include "lifecycle/session/open_document.h"

#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/app_table.h"
#include "docfiles/backups.h"
#include "docfiles/external_programs.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/office_places.h"
#include "docfiles/services.h"
#include "docfiles/session/open_editors.h"
#include "docfiles/state.h"
#include "docfiles/title_file.h"
#include "foundation/capitals.h"
#include "foundation/connections.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/open_mode.h"
#include "lifecycle/session/recovery.h"
#include "platform/database/data_file.h"
#include "platform/database/reach.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"
#include "register/activity.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "startup/state.h"

namespace {

bool startedWith(const QStringList& switches) {
    return switches.contains(glb_strSwitch);
}

void leave() {
    Displaymes({});
    if (auto* windows = provided<SessionWindows>()) windows->leave();
}

/// Reads the document anew and decides how it is opened.
OpenMode decide(DocRecord& document) {
    const DocKey key = GetDocKey(document);
    auto now = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE);
    if (!now) return OpenMode::Cancelled;
    // The caller has found out where the medium is.
    if (isOnRemovableMedium(*now) && !document.DWGFILE.isEmpty()) now->DWGFILE = document.DWGFILE;
    document = *now;
    return DecideOpenMode(document);
}

bool hasFile(const DocRecord& document) {
    const QString file = fnSafeTrim(document.DWGFILE);
    QString reason;
    if (fnFileExists(file, &reason)) return true;
    ask::message(reason.isEmpty() ? "The file to edit does not seem to exist\r\n\r\n" + file : reason,
                 ask::Icon::Critical);
    return false;
}

void tidyBeside(const DocRecord& document, const QString& base) {
    requireOfficePlace(base);  // a colleague's row may lead to a model of the person's own
    if (!values::same(fnSafeTrim(document.EXT), u".BRP")) TidyBoundaryRep(base);
}

void endViewSession(const EditSession& session) {
    ask::message("Document was View Only !! No Update Done !!", ask::Icon::Information, "Vellumark Security");
    discardSession(session);
}

void tellNoCheckIn() {
    ask::message("Not checking in any document", ask::Icon::Information, "Vellumark - Unusual circumstance");
}

/// The merge and clipboard starts, which leave the working set alone.
bool handOver(DocRecord& document) {
    const OpenMode mode = decide(document);
    if (mode == OpenMode::Cancelled || !hasFile(document)) return false;
    const DocKey key = GetDocKey(document);
    if (startedWith({"/MERGE", "/REF"})) {
        WriteTitleFile(document);
        (void)AddLogEntry(key.DWGNO, key.SHEETNO, fnSafeTrim(document.PARTNO), {},
                          mode == OpenMode::Edit ? "EDIT Merging" : "VIEW Merging");
        Displaymes("Merging Document\r\n" + key.DWGNO + "\r\n Sheet " + key.SHEETNO);
    } else if (auto* windows = provided<SessionWindows>()) {
        const QString file = pathToPaste(document.DWGFILE);
        Displaymes("Copying \r\n" + key.DWGNO + "\r\n Sheet " + key.SHEETNO + " Details to clipboard");
        windows->copyToClipboard(file);
        ask::message("Your filename is now on the Clipboard", ask::Icon::Information);
    }
    leave();
    return true;
}

std::optional<AppRecord> editorOf(const DocRecord& document) {
    const QString extension = fnSafeTrim(document.EXT);
    const auto application = ReadAppsEntry(fnSafeTrim(document.APP), extension, "EDIT");
    // A program that started this one opens the file itself.
    if (application && !glb_strSwitch.isEmpty()) return application;
    if (application && commandFor(*application, workingBase() + extension))
        return mayOpen(*application, extension) ? application : std::nullopt;
    ask::message(
        "There was no editor or viewer found" + (application ? "\r\n\r\n" + installAdvice(extension) : ""),
        ask::Icon::Exclamation);
    return {};
}

/// Finds the document of a session that ends. While its database can't be reached, the person says whether to
/// try again; False when he leaves the session as it is.
bool findAtEnd(const EditSession& session, std::optional<DocRecord>& document) {
    const auto& [number, sheet, source] = session.document;
    for (;;) try {
            document = findDocument(number, sheet, source);
            return true;
        } catch (const Failure& failure) {
            Displaymes({});
            const QString text =
                "Document " + number + " Sht. " + sheet + " can't be checked in now.\r\n" +
                failure.description() +
                "\r\n\r\nRetry when it is back. Cancel keeps your work on this computer: you can check it in "
                "when you open the next document, or when you start Vellumark again.";
            if (ask::message({.text = text,
                              .icon = ask::Icon::Exclamation,
                              .buttons = ask::Buttons::RetryCancel,
                              .title = "Vellumark - Working Document Security"}) != ask::Answer::Retry)
                return false;
        }
}

/// The record says which session ends: the application may have gone on to another document meanwhile.
/// Databases that were closed for it are opened by whoever asks them first.
void closeSession(bool edited, bool behind) {
    const auto session = ReadSessionRecord();
    if (!session) return edited ? tellNoCheckIn() : void();
    if (!session->edits) return endViewSession(*session);
    std::optional<DocRecord> document;
    if (!findAtEnd(*session, document)) return void(SaveToBackDir(session->document, true));
    if (!document) {
        if (SaveToBackDir(session->document)) forgetSession();
    } else if (auto* windows = provided<SessionWindows>()) {
        glb_SessionDoc = *document;
        windows->checkIn(behind);
    }
}

void tell(const Failure& failure) {
    Displaymes({});
    ask::message("OpenDocNow:" + failure.description() + ' ' + QString::number(failure.number()),
                 ask::Icon::Exclamation, "Vellumark Error");
    if (!database::isUnreachable(failure))
        ask::message("Vellumark Interface/Driver Error \r\n\r\nDocument may not exist",
                     ask::Icon::Exclamation, "Unknown Problem");
}

/// The one session that people can have at a time. It ends when its application does: the check-in doesn't
/// wait for the windows and programs that they have opened meanwhile, on top of the wait in run().
class Session {
public:
    ~Session() { leaveApplication(); }
    explicit operator bool() const { return bool(*m_only); }

    void run(const AppRecord& editor, const DocRecord& document, bool edits) {
        ++glb_intEditSessions;
        m_counted = true;
        if (auto* windows = glb_blnShowBanner ? provided<SessionWindows>() : nullptr) windows->showBanner();
        Displaymes("Releasing memory - closing Databases");
        if (!glb_ServerSettings.ViewWhileEdit) {
            CloseAllConnections();
            database::releaseFiles();
        }
        Displaymes("Launching " + editor.AppName + "\r\nWith Document " + fnSafeTrim(document.DWGNO), "WAIT");
        glb_strWaitTitle = fnSafeTrim(document.APP);
        attempt("OpenDocNow:", [&] { noteEditor(document); });

        const auto toEnd = [=, this] { m_end.emplace([=, this] { end(document, edits); }); };
        const auto start = [&] {
            const QString file = workingBase() + fnSafeTrim(document.EXT);
            m_application = std::make_unique<WatchedProgram>(
                commandFor(editor, file).value_or(programs::Command()),
                programs::Options{.folder = editor.AppPath, .document = file}, toEnd);
        };
        if (!attempt("OpenDocNow:", start, ask::Icon::Critical)) toEnd();
        waits::forPerson([this] { return !m_only; });
    }

private:
    void end(const DocRecord& document, bool edits) {
        const auto over = qScopeGuard([this] { m_only.reset(); });
        const programs::Left left = m_application ? m_application->documentLeft() : programs::Left::Closed;
        const bool handedOn = m_application && m_application->cameAndWent();
        if (left == programs::Left::Closed) quietly([&] { forgetEditor(document); });
        if (left == programs::Left::Crashed) quietly([&] { noteEditor(document, true); });
        leaveApplication();
        Displaymes({});
        try {
            closeSession(edits, handedOn);
        } catch (const Failure& failure) {
            tell(failure);
        }
    }

    void leaveApplication() {
        m_application.reset();
        if (!std::exchange(m_counted, false)) return;
        --glb_intEditSessions;
        if (auto* windows = glb_blnShowBanner ? provided<SessionWindows>() : nullptr) windows->closeBanner();
    }

    std::optional<waits::Command> m_only{std::in_place, "edit session"};
    std::unique_ptr<WatchedProgram> m_application;
    std::optional<waits::AtRest> m_end;
    bool m_counted = false;
};

bool work(Session& session, DocRecord& document, DocRecord& callers) {
    if (!vacateWorkingSet()) return false;
    CheckOut how;
    std::optional<AppRecord> editor;
    // Who loses the race for a document is asked again, and so learns who has it.
    for (auto result = CheckedOut::ChangedMeanwhile; result != CheckedOut::Done;
         result = checkOut(document, how)) {
        if (result == CheckedOut::Failed) return false;
        const OpenMode mode = decide(document);
        if (mode == OpenMode::Cancelled || !hasFile(document)) return false;
        editor = editorOf(document);
        if (!editor) return false;
        how = {.sourceBase = RemoveExtension(fnSafeTrim(document.DWGFILE)), .edits = mode == OpenMode::Edit};
        if (!isOnRemovableMedium(document)) how.sourceBase = fnSafeTrim(document.FILEDESC);
        if (auto* windows = provided<SessionWindows>();
            windows && how.edits && glb_ServerSettings.Developmentrevisions)
            how.logReason = how.developmentNote = windows->askDevelopmentNote();
        tidyBeside(document, how.sourceBase);
        Displaymes("Launching\r\n\r\n" + editor->AppName);
    }
    callers = document;
    if (!glb_strSwitch.isEmpty()) {
        Displaymes("Opening Document\r\n" + fnSafeTrim(document.DWGNO) + "\r\n Sht. No " +
                   fnSafeTrim(document.SHEETNO));
        leave();
        return true;
    }
    RefreshDesktopRow(document);
    session.run(*editor, document, how.edits);
    return true;
}

QString askLinkNote() {
    if (!glb_ServerSettings.Developmentrevisions ||
        !ask::confirmed("Are you creating a new Development Revision ?\r\n\r\n"
                        "If so you must enter an internal\r\n\r\nDevelopment Note\r\n",
                        ask::Icon::Question, "Confirm Edit Type"))
        return {};
    const QString note =
        ask::input({"Enter Internal Development Note :-\r\nReason For Edit", "Internal Development Rev Note"})
            .value_or(QString());
    return note.trimmed().isEmpty() ? "N/S" : capitalsOf(note);
}

LinkOpened link(DocRecord document) {
    if (!vacateWorkingSet()) return LinkOpened::Failed;
    CheckOut how;
    for (auto result = CheckedOut::ChangedMeanwhile; result != CheckedOut::Done;
         result = checkOut(document, how)) {
        if (result == CheckedOut::Failed) return LinkOpened::Failed;
        const OpenMode mode = decide(document);
        if (mode == OpenMode::Cancelled) return LinkOpened::Cancelled;
        const auto file = LocateDocFile(document);
        if (!file) {
            ask::message("The file description appears to be incomplete\r\n" + fnSafeTrim(document.DWGFILE),
                         ask::Icon::Critical, "Vellumark - File Not Found");
            return LinkOpened::Failed;
        }
        const AppRecord application =
            ReadAppsEntry(fnSafeTrim(document.APP), fnSafeTrim(document.EXT), "EDIT").value_or(AppRecord());
        glb_strWaitTitle = application.AppName;
        how = {.sourceBase = GetFileBase(*file),
               .edits = mode == OpenMode::Edit,
               .developmentNote = mode == OpenMode::Edit ? askLinkNote() : QString(),
               .logReason = "Checked Out",
               .filesOnly = application.AppRunfile == "DIR"};
        tidyBeside(document, fnSafeTrim(document.FILEDESC));
        if (mode == OpenMode::View) (void)ImportRfaReferences(document);
        Displaymes("Launching\r\n\r\n" + application.AppName);
    }
    if (!how.filesOnly)
        Displaymes("Opening Document\r\n" + fnSafeTrim(document.DWGNO) + "\r\n Sheet " +
                   fnSafeTrim(document.SHEETNO));
    Displaymes({});
    if (how.filesOnly) how.edits ? tellNoCheckIn() : endViewSession(EditSession::of(document, false));
    return LinkOpened::Done;
}

}  // namespace

bool OpenDocNow(DocRecord& document) {
    // The caller's record may be the selected document, and people select others while they edit.
    DocRecord own = document;
    try {
        if (startedWith({"/MERGE", "/REF", "/CLIPMERGE", "/CLIPNEW", "/CLIPOPEN"})) return handOver(own);
        if (!startedWith({QString(), "/NEW", "/OPEN", "/LINK", "/OPENDRAFT", "/OPENPART"})) return false;
        if (Session session; session) return work(session, own, document);
        ask::message("You need to check in any open documents first", ask::Icon::Exclamation);
    } catch (const Failure& failure) {
        tell(failure);
    }
    return false;
}

LinkOpened OpenDocByKey(const DocKey& key) {
    try {
        return link({.DWGNO = key.DWGNO, .SHEETNO = key.SHEETNO, .DBSOURCE = registerKey(key.DBSOURCE)});
    } catch (const Failure& failure) {
        Displaymes({});
        ask::message(failure.description() + ' ' + QString::number(failure.number()), ask::Icon::Exclamation,
                     "Vellumark Error");
        if (!database::isUnreachable(failure))
            ask::message("Vellumark Interface/Driver Error \r\nDocument may not exist", ask::Icon::Critical,
                         "Unknown Problem");
        return LinkOpened::Failed;
    }
}
