#include "workflow/windows/install.h"

#include "desktop/windows/installer.h"
#include "detail/services.h"
#include "docfiles/services.h"
#include "foundation/report.h"
#include "foundation/windows/frm_select_list.h"
#include "platform/windows/form.h"
#include "workflow/gates.h"
#include "workflow/store.h"
#include "workflow/title_keys.h"
#include "workflow/unsigned.h"
#include "workflow/windows/commands.h"
#include "workflow/windows/frm_workflow.h"

namespace {

class Gates : public workflow::Gates {
public:
    void showWorkflow(const QString& docId) override { showWorkflowNote(Form::front(), docId); }
};

class SignOffs : public TitleFileSignOffs {
public:
    QStringList AddWorkFlowToDat(const DocRecord& document, bool firstIssue) override {
        QStringList lines;
        attempt(
            "AddWorkFlowToDat:", [&] { lines = workflowTitleLines(document, firstIssue); },
            ask::Icon::Exclamation);
        return lines;
    }
};

class Opener : public NoteOpener {
public:
    /// A revision cites all the change notes that it was made for.
    void openNote(const QString& cited) override {
        const QStringList ids = cited.split(';', Qt::SkipEmptyParts);
        QWidget* owner = Form::front();
        const std::optional<QString> id = ids.size() > 1 ? chooseAmong(owner, ids) : ids.value(0);
        if (id) showWorkflowNote(owner, id->trimmed());
    }

private:
    static std::optional<QString> chooseAmong(QWidget* owner, const QStringList& ids) {
        QStringList rows;
        for (const QString& id : ids) {
            const auto note = vmReadWorkFlowDoc(id.trimmed());
            rows.append(id + '\t' + (note ? note->ComApply.simplified() : QString()));
        }
        return SelectFromList(owner, "<ID|<Reason for Workflow", rows, {}, "Vellumark - Workflow");
    }
};

}  // namespace

void installWorkflow(Installer& installer) {
    installer.provide<WorkflowGates, Gates>();
    installer.provide<TitleFileSignOffs, SignOffs>();
    installer.provide<UnsignedNotes, workflow::Unsigned>();
    installer.provide<NoteOpener, Opener>();
    installer.onDesktop(addWorkflowCommands);
}
