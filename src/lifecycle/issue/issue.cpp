#include "lifecycle/issue/issue.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/application_papers.h"
#include "docfiles/backups.h"
#include "docfiles/file_moves.h"
#include "docfiles/numbering.h"
#include "docfiles/outdated_files.h"
#include "docfiles/reference_check.h"
#include "docfiles/utilities.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/gates.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "parts/catalogue.h"
#include "parts/document_part.h"
#include "platform/clock/clock.h"
#include "platform/wait/wait.h"
#include "register/activity.h"
#include "register/add_to_desk.h"
#include "register/desk_list.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

class Issue {
public:
    Issue(const DocRecord& document, IssuedFrom caller, std::function<void(const QString&)> progress)
        : m_read(document),
          m_key(GetDocKey(document)),
          m_asks(caller == IssuedFrom::Desktop),
          m_show(std::move(progress)) {}

    /// The issued record.
    std::optional<DocRecord> run() {
        m_show("Checking whether the document can be issued");
        const auto wanted = [this] {
            return passesWorkflow() && passesReferences() && confirmed() && isNoted() && knowsRecipients();
        };
        if (!(m_asks ? permitted(Operation::Issue, m_read, wanted) : !isRefused() && wanted())) return {};
        DropView(m_read.FILEDESC);
        m_show("Issuing Document");
        prepareRecord();
        if (!(m_previous ? replace(*m_previous) : storeAlone())) return {};
        finish();
        return m_issued;
    }

private:
    /// Whoever approves a workflow was asked for his own right already; what else stands against issuing one
    /// of its documents is told like the progress.
    [[nodiscard]] bool isRefused() const {
        const QList<Objection> against = objectionsTo(Operation::Issue, m_read);
        if (against.isEmpty()) return false;
        if (against.first().kind != Objection::NotAtHand) return refused(against.first().text);
        m_show("Unable to Auto-Issue drawing as it is currently off line");
        return true;
    }

    bool passesWorkflow() {
        auto* gates = provided<WorkflowGates>();
        if (!glb_ServerSettings.WORKFLOW || !gates) return true;
        m_show("Checking workflow..");
        const auto hold = gates->holdOnIssue(m_read);
        if (!hold) return true;
        const QString why =
            hold->waiting.isEmpty()
                ? "requires checking.\r\nYou will need to start the process."
                : "has not completed checking.\r\nWe are waiting for " + hold->waiting + "\r\n";
        if (ask::confirmed("You can't issue this document because it\r\n" + why +
                               "\r\nWould you like to view the workflow",
                           Icon::Question, "Vellumark - Sign Off"))
            gates->showWorkflow(hold->DocId);
        return false;
    }

    [[nodiscard]] bool passesReferences() const {
        return CheckRefs2k(m_read) ||
               ask::confirmed("In light of Non-Issued References are you sure you wish to issue");
    }

    [[nodiscard]] bool confirmed() const {
        if (!m_asks || ask::confirmed("Are you sure you wish to issue \r\n\r\nDwgNo :" + m_key.DWGNO +
                                      "\r\nSht: " + m_key.SHEETNO + aboutEarlierPlot() + aboutRemarks()))
            return true;
        ask::message("Issue Aborted", Icon::Information);
        return false;
    }

    /// What was applied for is approved now.
    bool isNoted() {
        if (m_read.APPROVED.contains(']')) m_approved = askApprovalNote("Vellumark - Approving Drawing");
        return !m_approved || !m_approved->isEmpty();
    }

    bool knowsRecipients() {
        m_previous = replacedByIssue(m_read);
        const bool isFirst = m_read.REV <= 1;  // of which there is no need to ask
        if (!isFirst && !(m_previous && isIssued(*m_previous))) m_archived = lastInForce(m_read);
        const bool hasAny = HasRecipients(m_previous ? m_previous->DWGNO : QString(), m_key) ||
                            (m_archived && !recipientsOf(GetDocKey(*m_archived)).isEmpty());
        const bool handOn =
            hasAny && (!m_asks || ask::confirmed("Would you like to add all previous recipients of\r\nDoc. " +
                                                 m_key.DWGNO + " Sht. " + m_key.SHEETNO +
                                                 "\r\nto your distribution list."));
        m_recipients = handOn ? Recipients::HandedOn : Recipients::LeftBehind;
        return true;
    }

    void prepareRecord() {
        m_issued = m_read;
        m_issued.ISSUEBY = glb_strUserName.trimmed();
        m_issued.ISSDATE = clocks::now().date().startOfDay();
        m_issued.IREV = 0;
        if (m_approved) m_issued.APPROVED = *m_approved;
        if (m_previous) keepReference(m_issued, *m_previous);
    }

    /// Inside a transaction.
    void store() {
        requireSameRevisions();
        m_issued.ISSUE = statusInForce(m_read);  // a change to it may have come or gone just now
        QStringList reliedOn = {"ISSUE", "USE", "ONLINE", "TMPOS"};
        // They say who has to sign it.
        if (glb_ServerSettings.WORKFLOW) reliedOn += {"PROJECT", "DRAWINGREGISTER", "DRGTYPE", "CUSTOMER"};
        m_issued = require(changeDocument(m_read, m_issued, reliedOn));
        require(addIssueStep(m_issued, m_previous ? fnSafeTrim(m_previous->REVDESCRIPTION) : QString()),
                "The history could not be written");
    }

    /// Another revision may have come in force since it was found out which one gives way.
    void requireSameRevisions() const {
        const auto now = replacedByIssue(m_read);
        require((now ? GetDocKey(*now) : DocKey()) == (m_previous ? GetDocKey(*m_previous) : DocKey()),
                "Another revision of " + sheetName(m_read) + " has come in force meanwhile");
    }

    bool storeAlone() {
        m_show("Updating Central Records....");
        const auto work = [&] {
            const auto revisions = lockRevisions(m_read);
            JointTransaction whole({.deciding = "MAIN"});
            store();
            if (m_archived)
                comeInForce(*m_archived, m_issued, m_recipients);
            else if (m_recipients == Recipients::HandedOn)
                recipientsWaitAgain(m_issued);
            whole.commit();
        };
        return attempt("Unable to issue due to duplicates\r\n", work, Icon::Critical, "Vellumark - Error");
    }

    bool replace(DocRecord previous) {
        const DocKey old = GetDocKey(previous);
        const Archiving how{.together =
                                [&] {
                                    store();
                                    comeInForce(previous, m_issued, m_recipients);
                                },
                            .successor = m_key};
        m_show("Archiving History Information..........");
        if (!archiveDocument(previous, how)) return false;
        m_previous = previous;
        if (const QString note = noteOnMissingFile(previous); m_asks && !note.isEmpty())
            ask::message(note, Icon::Exclamation);

        m_show("Removing old version from Desktop.......");
        attempt("IssueDoc:", [&] {
            replaceOnDesk(old, m_issued);
            RemoveDeskGridRow(old);
            if (glb_ServerSettings.PartsEnabled && glb_ServerSettings.MapDwgToPartno &&
                !isPartOfOtherSheets(old) && !ArchivePart(old.DWGNO))
                ask::message("The archiving of part number " + old.DWGNO + "\r\nwas unsuccessful",
                             Icon::Information);
        });
        return true;
    }

    /// The document is issued whatever fails here.
    void finish() {
        const auto step = [](const std::function<void()>& work) {
            attempt("IssueDoc:", work, Icon::Exclamation);
        };
        step([&] { RunIssueCommand(m_issued); });
        m_show("Adding Entry to the log....");
        (void)AddLogEntry(m_key.DWGNO, m_key.SHEETNO, {}, "Issued", "Issued");
        if (m_archived) itemsFollow(GetDocKey(*m_archived), m_key);
        m_show("Updating Desktop Entry....");
        if (m_previous)
            step([&] {
                const QString told = recycleMarkups(m_issued, *m_previous);
                if (!told.isEmpty()) ask::message(told, Icon::Exclamation);
            });
        step([&] { RefreshDesktopRow(m_issued); });
        m_show("Removing Backup Entries....");
        step([&] { DeleteDocBackups(m_key.DWGNO, m_key.SHEETNO); });
        if (m_previous && m_asks) step([&] { offerToWithdraw({GetDocKey(*m_previous)}); });
        m_show("Document Issued");
    }

    [[nodiscard]] QString aboutEarlierPlot() const {
        if (!plotOf(fnSafeTrim(m_read.DWGFILE)).isEarlier) return {};
        return "\r\n\r\nThe .PDF beside it shows it as it was earlier, and won't be sent with it. For a new "
               "one, plot to FOLIANT.PDF while you edit.";
    }

    [[nodiscard]] QString aboutRemarks() const {
        return holdsRemarks(m_read)
                   ? "\r\n\r\nPeople have written remarks into its .PDF. Whoever gets it will see them."
                   : "";
    }

    const DocRecord m_read;
    const DocKey m_key;
    const bool m_asks;
    const std::function<void(const QString&)> m_show;
    DocRecord m_issued;
    std::optional<QString> m_approved;    ///< the note on it
    std::optional<DocRecord> m_previous;  ///< whose place it takes; as archived once it has
    std::optional<DocRecord> m_archived;  ///< the one before, when only the archive has it
    Recipients m_recipients = Recipients::HandedOn;
};

}  // namespace

bool holdsRemarks(const DocRecord& document) {
    return values::same(fnSafeTrim(document.EXT), u".PDF") &&
           hasRemarks(fnSafeTrim(document.DWGFILE), Stamps::DontCount);
}

bool IssueDoc(DocRecord& document, IssuedFrom caller, const std::function<void(const QString&)>& progress) {
    std::optional<DocRecord> issued;
    attempt(
        "IssueDoc:", [&] { issued = Issue(document, caller, progress ? progress : showStatus).run(); },
        Icon::Exclamation);
    if (issued) document = *issued;
    return issued.has_value();
}

QString askApprovalNote(const QString& title) {
    ask::Input question{"Enter note to go into Approved field", title,
                        "Approved by " + glb_strUserName.trimmed()};
    const auto isEnding = [] {
        return waits::until([] { return false; }, std::chrono::milliseconds(1)) == waits::End::Quit;
    };
    QString note;
    do {
        // What stands in square brackets there names the next revision.
        note = ask::input(question).value_or(QString()).replace('[', '(').replace(']', ')').trimmed();
        if (refused(objectionToLength("note", note, u"APPROVED"))) question.value = std::exchange(note, {});
    } while (note.isEmpty() && !isEnding());
    return note;
}
