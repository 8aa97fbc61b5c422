#include "lifecycle/windows/session/follevel.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPlainTextEdit>
#include <QScopeGuard>

#include "config/state.h"
#include "config/windows/detail_grid.h"
#include "docfiles/session/open_editors.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/windows/dialog_page.h"
#include "lifecycle/session/check_in.h"
#include "platform/ask/ask.h"
#include "platform/clock/clock.h"
#include "platform/wait/busy.h"
#include "platform/windows/banner.h"
#include "platform/windows/form.h"
#include "platform/windows/grid.h"
#include "platform/windows/theme.h"
#include "platform/windows/tool_bar.h"
#include "register/state.h"

bool glb_blnFollevelOpen = false;

namespace {

class Follevel : public Form {
public:
    Follevel() : Form("Follevel", &glb_blnFollevelOpen) {
        setWindowTitle("Vellumark - Drawing Check-In");
        setBorder(Border::Fixed);
        setTitleButtons(false, false);
        removeCloseItem();
        m_tools->addAll({{.key = "CHECKIN",
                          .toolTip = "Check In Document with Changes",
                          .picture = "ACCEPT",
                          .caption = "Check In"},
                         {.key = "NOCHECKIN",
                          .toolTip = "Do NOT save the changes just made",
                          .picture = "ABORT",
                          .caption = "Abandon"},
                         {.kind = ToolItem::Kind::Line},
                         {.key = "DELETE", .toolTip = "Completely Delete Document", .caption = "Recycle"}});
        addToolBar(m_tools);
        setCentralWidget(dialogPage(new Banner("  Issue Level Update", "SAVE"), makeContent(), {}));
        setStatusBar(m_status);
        m_status->add("MESSAGE", {}, true);
        connect(m_tools, &ToolBar::clicked, this, &Follevel::subCheckInCommand);
        connect(m_levels, &QListWidget::itemDoubleClicked, this, [this] { checkIn(false); });
        connect(m_levels, &QListWidget::itemSelectionChanged, this, [this] { showStatusToBe(); });
    }

    void showSession(const EditSession& session, const DocRecord& document) {
        m_session = session;
        LoadDocDetailGrid(*m_grid, document, DetailFields::Full);
        m_levels->addItems(subLoadIssueLevels(document));
        const QString notes = fnSafeTrim(document.NOTES);
        if (notes != u"UNKNOWN") m_notes->setPlainText(notes);  // it stands for none
        m_notesAtFirst = m_notes->toPlainText();
        m_storedNotes = document.NOTES;
        m_developmentNote->setEnabled(glb_ServerSettings.Developmentrevisions);
        m_duration->setText(session.durationText());
        (*m_tools)["DELETE"].setEnabled(mayRecycle(document));
        m_statusAtFirst = fnSafeTrim(document.ISSUE);
        showStatusToBe();
        quietly([&] {
            const auto left = leftInEditor(document);
            m_stillOpen->setVisible(left && !left->crashed);
        });
        m_notes->setFocus();
        m_notes->moveCursor(QTextCursor::End);
        CentreForm(*this);
    }

    /// The edit lasts until the person comes.
    void comeWithTheProgram() {
        const auto come = [this](Qt::ApplicationState state) {
            if (state != Qt::ApplicationActive) return;
            disconnect(qApp, &QGuiApplication::applicationStateChanged, this, nullptr);
            m_session.ended = clocks::now();
            m_duration->setText(m_session.durationText());
            setTopmost(true);
            bringToFront();
        };
        connect(qApp, &QGuiApplication::applicationStateChanged, this, come);
    }

protected:
    /// Colleagues would wait for the document until this person is back.
    bool queryUnload(CloseReason reason) override {
        if (reason == CloseReason::SessionEnd) {
            ask::message("You need to check in any open documents first", ask::Icon::Critical);
            bringToFront();
        }
        return reason == CloseReason::Code;
    }

private:
    QWidget* makeContent() {
        auto* content = new QWidget;
        auto* cells = new QGridLayout(content);
        cells->setContentsMargins(Theme::margin, Theme::margin, Theme::margin, Theme::margin);
        m_grid->setAccessibleName("Document Details");
        m_grid->setMinimumSize(380, 400);
        cells->addWidget(m_grid, 0, 0, 7, 1);
        const auto add = [&](int row, const QString& caption, const char* name, QWidget* control,
                             int height) {
            auto* label = new QLabel(caption);
            label->setBuddy(control);
            control->setObjectName(name);
            control->setAccessibleName(QString(caption).remove('&'));
            control->setFixedSize(300, height);
            cells->addWidget(label, row, 1, 1, 2);
            cells->addWidget(control, row + 1, 1, 1, 2);
        };
        add(0, "Issue &Levels", "Issuelist", m_levels, 190);
        add(2, "&Notes", "Notes", m_notes, 80);
        add(4, "&Development History Note", "Develnote", m_developmentNote, 80);
        m_notes->setTabChangesFocus(true);
        m_developmentNote->setTabChangesFocus(true);
        m_duration->setObjectName("lblDuration");
        cells->addWidget(new QLabel("Edit Duration"), 6, 1);
        cells->addWidget(m_duration, 6, 2, Qt::AlignRight);
        m_stillOpen->setObjectName("lblStillOpen");
        m_stillOpen->setStyleSheet("font-weight: bold");
        cells->addWidget(m_stillOpen, 7, 0, 1, 3);
        return content;
    }

    void showStatusToBe() {
        const QList<QListWidgetItem*> level = m_levels->selectedItems();
        const QString name = m_session.document.DWGNO + " Sht. " + m_session.document.SHEETNO;
        (*m_status)["MESSAGE"].setText(level.isEmpty()
                                           ? name + " stays " + m_statusAtFirst + " unless you choose a level"
                                           : name + " will be " + level.first()->text().trimmed());
    }

    /// What the person has left as it was is not written: somebody else may have changed it.
    [[nodiscard]] CheckIn entered() const {
        const QList<QListWidgetItem*> level = m_levels->selectedItems();
        const QString notes = m_notes->toPlainText();
        return {.status = level.isEmpty() ? QString() : level.first()->text().trimmed(),
                .notes = notes == m_notesAtFirst ? "-" : notes.trimmed().replace("\n", "\r\n"),
                .notesAtFirst = m_storedNotes,
                .developmentNote = m_developmentNote->toPlainText().trimmed()};
    }

    void subCheckInCommand(const QString& key) {
        setTopmost(false);
        const QString number = m_session.document.DWGNO;
        if (key == "CHECKIN") {
            checkIn(true);
        } else if (key == "NOCHECKIN") {
            if (ask::confirmed("Are you sure you wish to abandon changes just made\r\nto " + number +
                                   "\r\nThis will delete the changes to this Document",
                               ask::Icon::Question, "Abandon Changes Document Confirmation", 2))
                finish([this] { return orFailed(abandonSession(m_session, entered())); });
        } else if (ask::confirmed("Are you sure you wish to Recycle\r\n" + number +
                                      "\r\nThis will essentially delete this Document",
                                  ask::Icon::Question, ask::productName, 2) &&
                   ask::confirmed("Are you positive you wish to Recycle\r\n" + number)) {
            finish([this] { return orFailed(recycleSession(m_session)); });
        }
    }

    void checkIn(bool withPartsList) {
        CheckIn wanted = entered();
        wanted.withPartsList = withPartsList;
        finish([&] { return CheckInDoc(m_session, wanted); });
    }

    static CheckedIn orFailed(bool done) { return done ? CheckedIn::Done : CheckedIn::Failed; }

    /// After a failure the person may leave the session for later: the cause may not go away at once.
    void finish(const std::function<CheckedIn()>& end) {
        setTopmost(false);
        {
            const Blocked blocked(this);
            const waits::Busy pointer;
            StatusPanel& message = (*m_status)["MESSAGE"];
            message.setText("Ending the work on " + m_session.document.DWGNO);
            message.repaint();
            const auto over = qScopeGuard([this] { showStatusToBe(); });
            const CheckedIn result = end();
            if (result == CheckedIn::Declined) return;
            if (result == CheckedIn::Failed &&
                ask::confirmed(
                    m_session.document.DWGNO +
                    " is still checked out, and your work is safe on this computer.\r\n"
                    "It will be offered again when you next open a document or start Vellumark.\r\n\r\n"
                    "Would you like to try again now ?"))
                return;
        }
        unload();
    }

    EditSession m_session;
    QString m_notesAtFirst, m_storedNotes, m_statusAtFirst;
    ToolBar* m_tools = new ToolBar("Toolbar1");
    Grid* m_grid = new Grid("CheckinGrid");
    QListWidget* m_levels = new QListWidget;
    QPlainTextEdit *m_notes = new QPlainTextEdit, *m_developmentNote = new QPlainTextEdit;
    QLabel* m_duration = new QLabel;
    QLabel* m_stillOpen =
        new QLabel("The document may still be open in its application. Save and close it there first.");
    StatusBar* m_status = new StatusBar("StatusBar1");
};

}  // namespace

void ShowCheckInWindow(bool behind) {
    auto session = ReadSessionRecord();
    if (!session) return;
    session->ended = clocks::now();
    if (!session->edits) return void(CheckInDoc(*session, {}));
    if (!checkMayEnd(*session, glb_SessionDoc)) return;
    auto& window = Form::of<Follevel>();
    window.showSession(*session, glb_SessionDoc);
    // Who is in Vellumark already types nowhere else.
    behind = behind && QGuiApplication::applicationState() != Qt::ApplicationActive;
    behind ? window.comeWithTheProgram() : window.setTopmost(true);
    window.showAndWait(Form::find("Folfound"), behind ? Form::Place::Behind : Form::Place::Front);
}
