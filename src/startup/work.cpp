#include "startup/work.h"

#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/lines.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/interrupted_session.h"
#include "startup/state.h"
#include "startup/user_groups.h"
#include "startup/workstation.h"

namespace {

class Work {
public:
    explicit Work(const Subsystems& subsystems) : m_subsystems(subsystems) {}

    void DisplayFolfound(const QString& reference = {}) {
        if (!has(m_subsystems.desktop, "the desktop window")) return;
        attempt("DisplayFolfound:", [&] { m_subsystems.desktop->show(reference); });
        m_subsystems.logOn.close();
        waitForDesktop();
        if (m_subsystems.viewer) attempt("DisplayFolfound:", [&] { m_subsystems.viewer->SaveToRegistry(); });
    }

    /// The working files beside a running copy are no orphans: somebody is editing them.
    void runDesktop(const QString& reference, bool anotherCopyRuns) {
        if (!anotherCopyRuns) OfferSessionRecovery(m_subsystems);
        glb_blnCmdLineStart = !reference.isEmpty();
        DisplayFolfound(reference);
        RemoveCurrentUserFile();
        WriteLastUserFile();
    }

    void open() {
        TakeUpSessionDocument(m_subsystems);
        DisplayFolfound();
    }

    /// The other program still needs the record of its session.
    void openBeside() {
        if (m_subsystems.sessions) (void)m_subsystems.sessions->ReadRecoverInfo();
        DisplayFolfound();
    }

    void registerNew() {
        if (!has(m_subsystems.lifeCycle, "the window for new documents")) return;
        LoadStartupCaches();
        if (glb_strSwitch == "/NEW")
            TakeUpSessionDocument(m_subsystems);
        else if (m_subsystems.sessions)
            (void)m_subsystems.sessions->ReadRecoverInfo();
        m_subsystems.logOn.close();
        m_subsystems.lifeCycle->RunNewDocumentWindow();
        waitForDesktop();
    }

    void followLink() {
        if (!has(m_subsystems.sessions, "opening documents")) return;
        m_subsystems.logOn.close();
        TakeUpSessionDocument(m_subsystems);
        m_subsystems.sessions->ResolveLinkRequest();
    }

    /// The other program reads from a file which document the draft belongs to.
    void openDraft() {
        if (!has(m_subsystems.sessions, "opening documents")) return;
        m_subsystems.logOn.close();
        TakeUpSessionDocument(m_subsystems);
        DocRecord draft = glb_CurrentDoc;
        const DocRecord source = draft;
        // Without a draft the record would still name the model's file.
        auto* drafts = provided<DraftSheets>();
        if (!drafts || !drafts->CreateDraftSheet(draft)) {
            ask::message("Document " + fnSafeTrim(source.DWGNO) + " has no draft sheet",
                         ask::Icon::Exclamation);
            return;
        }
        if (!m_subsystems.sessions->OpenDocNow(draft)) return;
        files::writeLines(glb_strLocalPath.trimmed() + "\\FOLIANT.LNK",
                          {fnSafeTrim(source.FILEDESC) + fnSafeTrim(source.EXT)});
    }

    void openPart() {
        if (!has(m_subsystems.sessions, "opening documents")) return;
        m_subsystems.logOn.close();
        TakeUpSessionDocument(m_subsystems);
        const QString number = fnSafeTrim(glb_CurrentDoc.DWGNO), source = fnSafeTrim(glb_CurrentDoc.DBSOURCE);
        auto part = ReadRdb(number, "01", source);
        if (!part) part = ReadRdb(number, "1", source);
        if (part)
            m_subsystems.sessions->OpenDocNow(*part);
        else
            ask::message("Unable to open Part File", ask::Icon::Critical);
    }

private:
    static bool has(const void* subsystem, const QString& what) {
        if (!subsystem)
            ask::message("You are logged on as " + glb_strUserName + ", but " + what + " is not installed.",
                         ask::Icon::Information);
        return subsystem;
    }

    void waitForDesktop() {
        waits::until([this] { return !m_subsystems.desktop || !m_subsystems.desktop->isOpen(); });
    }

    const Subsystems& m_subsystems;
};

}  // namespace

void doWork(const Subsystems& subsystems, const QString& reference, bool anotherCopyRuns) {
    const struct {
        const char* word;
        void (Work::*run)();
    } switches[] = {
        {"/OPEN", &Work::open},           {"/NEW", &Work::registerNew},      {"/LINK", &Work::followLink},
        {"/CLIPOPEN", &Work::openBeside}, {"/CLIPMERGE", &Work::openBeside}, {"/MERGE", &Work::openBeside},
        {"/CLIPNEW", &Work::registerNew}, {"/OPENDRAFT", &Work::openDraft},  {"/OPENPART", &Work::openPart}};
    // Links and interrupted sessions test trustees' rights before there is a desktop.
    LoadCacheGroupMember(glb_strUserName);
    Work work(subsystems);
    if (glb_strSwitch.isEmpty()) return work.runDesktop(reference, anotherCopyRuns);
    for (const auto& [word, run] : switches)
        if (glb_strSwitch == word) return (work.*run)();
}
