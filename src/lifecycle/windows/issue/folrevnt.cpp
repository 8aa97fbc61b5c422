#include "lifecycle/windows/issue/folrevnt.h"

#include <QLabel>
#include <QVBoxLayout>

#include "config/pick_lists.h"
#include "config/state.h"
#include "docfiles/windows/frm_printer.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "foundation/windows/filtered_text.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/windows/tool_page.h"
#include "parts/windows/folwused.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/report/document.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/status_bar.h"

namespace {

/// Who presses Enter goes on in the same line: the reason has only one.
class ReasonBox : public FilteredText {
protected:
    void keyPressEvent(QKeyEvent* event) override {
        const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
        enter && !isReadOnly() ? insertPlainText(" ") : FilteredText::keyPressEvent(event);
    }
};

report::Document revisionNote(const Release& release) {
    report::Document note("Revision Note");
    note.header = "Vellumark V 5.0 Revision Note";
    note.titleBlock(glb_strCompany, "Revision Note");
    note.fields("<20%|<30%|<20%|<30%;", {QStringList{"Dctno", fnSafeTrim(release.document.DWGNO), "Date",
                                                     values::format(clocks::now(), u"dd mmmm yyyy")},
                                         QStringList{"Rev From", QString::number(release.document.REV),
                                                     "Rev To", QString::number(release.revision)}});
    note.paragraph();
    note.table("<100%;", QStringList{"Reason For Revision"}, {report::Row(QStringList{release.reason})});
    return note;
}

class Folrevnt : public Form {
public:
    Folrevnt() : Form("Folrevnt") {
        setWindowTitle("Vellumark- Create New Revision");
        setTitleButtons(false, false);
        m_tools = addCaptionedTools(
            *this, "Toolbar2",
            {{.key = "ABORT", .toolTip = "Dismiss New revision dialogue", .caption = "Close"},
             {.key = "CHANGENOTES",
              .toolTip = "Add comments from Change Notes",
              .picture = "NOTEPAD",
              .caption = "Change Notes"},
             {.key = "HLD1", .kind = ToolItem::Kind::Line},
             {.key = "ACCEPT", .toolTip = "Accept details and allow changes", .caption = "Accept"},
             {.key = "PRINT", .toolTip = "Print Change Note", .caption = "Print"}});
        connect(m_tools, &ToolBar::clicked, this, &Folrevnt::run);
        leaveByEscape(*this, (*m_tools)["ABORT"]);

        m_grid->setAccessibleName("Old and new revision");
        m_grid->setHeadingRow(false);
        m_grid->setRowCount(0);
        m_grid->setColumnCount(2);
        m_grid->setStretchColumn(1);
        auto* prompt = new QLabel("Enter &Reason For Revision");
        prompt->setBuddy(m_reason);
        m_reason->setObjectName("Revnote");
        m_reason->setAccessibleName("Enter Reason For Revision");
        m_reason->setTabChangesFocus(true);
        auto* fields = new FieldPanel;
        fields->layout()->setContentsMargins({});
        fields->add(m_drawnBy, "Mark New Version &Drawn By");

        QVBoxLayout* rows = addBannerPage(*this, new Banner("Create New Revision", "OLDVERS"));
        rows->addWidget(m_grid, 3);
        rows->addWidget(prompt);
        rows->addWidget(m_reason, 1);
        rows->addWidget(fields);
        m_message = addMessagePanel(*this);
        resize(520, 520);
    }

    void show(QWidget* owner, const Release& release, bool& released) {
        m_release = release;
        m_released = &released;
        const DocRecord& old = release.document;
        QList<QStringList> rows = {{"Old Dwg No ", old.DWGNO},
                                   {"Sht No ", old.SHEETNO},
                                   {"New Dwg No ", release.number},
                                   {"Rev From ", old.REVDESCRIPTION},
                                   {"Rev To ", release.legend},
                                   {"Title", old.TITLE},
                                   {"App", old.APP}};
        if (release.citesNotes) rows.append({"Change Notes", release.noteNumbers()});
        for (const QStringList& row : rows) m_grid->addRow(row);
        m_grid->fitColumns(0, 0, 12);
        (*m_tools)["CHANGENOTES"].setEnabled(!release.noteComments().isEmpty());
        m_drawnBy->setItems(LoadUserList("VMUSER"));
        m_drawnBy->setText(glb_strUserName);
        m_reason->setFocus();
        CentreForm(*this);
        showAndWait(owner);
    }

protected:
    bool queryUnload(CloseReason reason) override {
        const bool unsaved = !m_reason->isReadOnly() && !m_reason->toPlainText().trimmed().isEmpty();
        return reason == CloseReason::Code || !unsaved || mayDiscardEntries();
    }

private:
    void run(const QString& key) {
        m_release.reason = m_reason->toPlainText().simplified();
        m_release.drawnBy = m_drawnBy->text().simplified();
        if (key == u"ABORT") {
            unload(CloseReason::User);
        } else if (key == u"CHANGENOTES") {
            m_reason->moveCursor(QTextCursor::End);
            m_reason->insertPlainText(m_release.noteComments());
        } else if (key == u"ACCEPT") {
            accept();
        } else if (key == u"PRINT") {
            Printrevnote();
        }
    }

    void Printrevnote() {
        m_message->setText("Sending Revision Note to To Preview");
        m_message->repaint();
        const report::Document note = revisionNote(m_release);
        const ReportSubject about{"Revision Note", fnSafeTrim(m_release.document.DWGNO),
                                  glb_ServerSettings.revnotesheet, m_release.document};
        writePrintFile(note, about);
        m_message->setText({});
        ShowPreview(this, note, about);
    }

    void accept() {
        const Blocked blocked(this);
        const waits::Busy pointer;
        *m_released = Releasedb(m_release, [this](const QString& step) {
            m_message->setText(step);
            m_message->repaint();
        });
        if (!*m_released) return m_message->setText({});
        (*m_tools)["ACCEPT"].setEnabled(false);
        (*m_tools)["CHANGENOTES"].setEnabled(false);
        m_reason->setReadOnly(true);
        m_drawnBy->setEnabled(false);
        m_message->setText(m_release.number + " has been created. Print the note, or close this window");
        ask::message("New version created, and placed on your current desktop list", ask::Icon::Information);
    }

    Release m_release;
    bool* m_released = nullptr;
    ToolBar* m_tools;
    Grid* m_grid = new Grid("RevGrid");
    ReasonBox* m_reason = new ReasonBox;
    ChoiceBox* m_drawnBy = new ChoiceBox("lstDrawnby");
    StatusPanel* m_message;
};

}  // namespace

std::optional<DocKey> ShowNewRevision(QWidget* owner, const DocRecord& document) {
    const auto release = PrepareRevision(document, [&] {
        const QString part = fnSafeTrim(document.PARTNO);
        if (glb_ServerSettings.PartsEnabled && !part.isEmpty()) FindWhereused(owner, part);
        FindWhereRefUsed(owner, document);
    });
    bool released = false;
    if (release) Form::of<Folrevnt>().show(owner, *release, released);
    if (!released) return {};
    return DocKey{release->number, fnSafeTrim(document.SHEETNO), "MAIN"};
}
