#include "lifecycle/windows/session/install.h"

#include <QClipboard>
#include <QGuiApplication>

#include "desktop/windows/folfound.h"
#include "desktop/windows/installer.h"
#include "docfiles/services.h"
#include "docfiles/windows/folstat.h"
#include "docfiles/windows/vmlink.h"
#include "foundation/windows/frm_question.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/open_document.h"
#include "lifecycle/session/recovery.h"
#include "lifecycle/windows/create/new_document.h"
#include "lifecycle/windows/session/follevel.h"
#include "lifecycle/windows/session/open_commands.h"

namespace {

class WindowsOfSessions : public SessionWindows {
public:
    QString askDevelopmentNote() override {
        Folfound* const desktop = Form::loaded<Folfound>();
        if (!desktop) return {};
        const Question question{.message = "Enter Development note Details\r\nReason for Edting",
                                .title = "Internal Revision Note",
                                .limit = 255,
                                .filtered = true};
        return AskQuestion(desktop, question).value_or(QString()).trimmed();
    }
    void showBanner() override { Form::of<Folstat>().show(); }
    void closeBanner() override {
        if (auto* banner = Form::loaded<Folstat>()) banner->unload();
    }
    void checkIn(bool behind) override { ShowCheckInWindow(behind); }
    void copyToClipboard(const QString& text) override { QGuiApplication::clipboard()->setText(text); }
    void leave() override {
        for (const char* name : {"frmNewDoc", "Folfound"})
            if (Form* window = Form::find(name)) window->unload();
    }
    std::optional<DocKey> chooseLink(const QList<DocRecord>& matches) override {
        return pickLinkedSheet(matches);
    }
};

class SessionsAtStart : public EditSessions {
public:
    std::optional<Pending> ReadRecoverInfo() override {
        const auto session = ::ReadRecoverInfo();
        if (!session) return {};
        return Pending{session->document, session->user, session->mode()};
    }
    void BackupOrphanFiles() override { ::BackupOrphanFiles(); }
    void ResolveLinkRequest() override { ::ResolveLinkRequest(); }
    bool OpenDocNow(DocRecord& document) override { return ::OpenDocNow(document); }
};

class LifeCycleAtStart : public LifeCycle {
public:
    void ShowCheckInWindow() override { ::ShowCheckInWindow(); }
    void endViewSession(DocRecord&) override {
        if (const auto session = ReadSessionRecord(); session && !session->edits)
            (void)CheckInDoc(*session, {});
    }
    void RunNewDocumentWindow() override { CreateNewDoc({}, nullptr); }
};

}  // namespace

void installSessions(Installer& installer) {
    installer.provide<SessionWindows, WindowsOfSessions>();
    installer.provide<EditSessions, SessionsAtStart>();
    installer.provide<LifeCycle, LifeCycleAtStart>();
    installer.onDesktop(addOpenCommands);
}
