#include "lifecycle/windows/batch/frm_batch.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QPrintDialog>
#include <QProgressBar>
#include <QPushButton>
#include <QScopeGuard>
#include <QShortcut>
#include <QVBoxLayout>

#include "desktop/desk_documents.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/sent_together.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/windows/batch/batch_grids.h"
#include "lifecycle/windows/batch/document_printer.h"
#include "lifecycle/windows/tool_page.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "platform/windows/banner.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/field_panel.h"
#include "platform/windows/form.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/theme.h"
#include "register/read.h"
#include "startup/operations.h"
#include "startup/visible_projects.h"
#include "viewer/view_plan.h"

namespace {

enum Tab { Plot, ProjectMove, Archive, Offline };

QWidget* pageOf(Banner* banner, QWidget* controls, Grid* grid) {
    auto* page = new QWidget;
    auto* rows = new QVBoxLayout(page);
    rows->setContentsMargins({});
    rows->setSpacing(0);
    rows->addWidget(banner);
    if (controls) {
        controls->setContentsMargins(Theme::margin, Theme::gap, Theme::margin, Theme::gap);
        rows->addWidget(controls);
    }
    rows->addWidget(grid, 1);
    return page;
}

/// How a run went.
struct Tally {
    int done = 0;
    bool workflows = false, stopped = false;
    QStringList reasons, remarks;

    void add(const BatchOutcome& outcome) {
        if (!outcome.reason.isEmpty()) reasons.append(outcome.reason);
        if (!outcome.remark.isEmpty()) remarks.append(outcome.remark);
        done += outcome.done;
        workflows |= outcome.inWorkflow;
    }

    void tell() {
        if (workflows)
            ask::message("Some Docs failed because they were in Workflows", ask::Icon::Information);
        tell("Some documents were left out:", reasons);
        tell("Please note:", remarks);
    }

private:
    static void tell(const QString& heading, QStringList lines) {
        lines.removeDuplicates();
        if (lines.isEmpty()) return;
        ask::message(heading + "\r\n\r\n" + firstOf(lines).join("\r\n"), ask::Icon::Exclamation);
    }
};

class FrmBatch : public Form {
public:
    FrmBatch() : Form("frmBatch") {
        setWindowTitle("Vellumark - Batch Processes");
        setTitleButtons(false, false);
        removeCloseItem();
        m_tools = addCaptionedTools(
            *this, "Toolbar1",
            {{.key = "GO", .toolTip = "Start operation", .caption = "Go"},
             {.key = "PRINT", .toolTip = "Start Batch Printing", .caption = "Print"},
             {.key = "MOVEPROJECT", .toolTip = "Start moving projects", .caption = "Move"},
             {.key = "ARCHIVE", .toolTip = "Run Archive Batch", .caption = "Archive"},
             {.key = "STOP", .toolTip = "Stop after the present document", .caption = "Stop"},
             {.key = "PRINTSET", .toolTip = "Alter printer settings", .caption = "Printer..."},
             {.key = "EXIT", .toolTip = "Leave batch operations", .caption = "Close"}});
        connect(m_tools, &ToolBar::clicked, this, &FrmBatch::run);
        new QShortcut(QKeySequence::Cancel, this, [this] { run(m_running ? "STOP" : "EXIT"); });

        auto* target = new FieldPanel(2);
        target->add(m_projects, "&Project to Move To");
        connect(m_projects, &ChoiceBox::currentTextChanged, this, &FrmBatch::subSetToolbar);
        m_tabs->addTab("Plot/Print",
                       pageOf(new Banner("Batch Printing/Plotting", "PRINT"), nullptr, m_plots));
        m_tabs->addTab("Project Move", pageOf(new Banner("Move To Project", "MOVEPROJECT"), target, m_moves));
        m_tabs->addTab("Archive", pageOf(new Banner("Archive Documents", "ARCHIVE"), nullptr, m_archives));
        m_tabs->addTab("Online/Offline", pageOf(new Banner("Document Online/Offline", "OFFLINE"),
                                                offlineControls(), m_relocations));
        connect(m_tabs, &TabStrip::switched, this,
                [this](int, int tab) { attempt("frmBatch:", [&] { enter(tab); }); });
        setCentralWidget(m_tabs);

        m_message = addMessagePanel(*this);
        m_progress->setObjectName("ProgressBar1");
        m_progress->setAccessibleName("Progress");
        m_progress->setMaximumWidth(240);
        m_progress->hide();
        statusBar()->addPermanentWidget(m_progress);
        resize(1100, 560);
        keepSize();
    }

    void show(QWidget* owner, std::optional<Relocation> operation, QList<DocKey>& changed) {
        m_changed = &changed;
        tellOfGone("These documents are not in the batch", m_plots->load());
        if (operation) m_operation->setCurrentIndex(int(*operation));
        m_tabs->showTab(operation ? Offline : Plot);
        enter(m_tabs->current());
        CentreForm(*this);
        showAndWait(owner);
    }

protected:
    /// A run comes to its end, or is stopped, first.
    [[nodiscard]] bool queryUnload(CloseReason reason) override {
        return !m_running && Form::queryUnload(reason);
    }

private:
    QWidget* offlineControls() {
        auto* fields = new FieldPanel(2);
        m_operation->setItems(relocationNames());
        m_operation->setCurrentIndex(0);
        fields->add(m_operation, "&Operation");
        m_note = fields->add<QLineEdit>("Offlinecomment", "&Note new location as (CD or tape name)");
        m_folder = fields->add<QLineEdit>("Offlinepath", "Offline &Path");
        m_folder->setText("a:\\");
        auto* browse = new QPushButton("&Browse");
        browse->setObjectName("btnbrowse");
        m_byNumber->setObjectName("Usedwgno");
        m_byNumber->setChecked(true);
        m_removable->setObjectName("RemoveableCheck");

        auto* controls = new QWidget;
        auto* rows = new QVBoxLayout(controls);
        rows->setContentsMargins({});
        auto* options = new QHBoxLayout;
        for (QWidget* option : QWidgetList{browse, m_byNumber, m_removable}) options->addWidget(option);
        options->addStretch();
        rows->addWidget(fields);
        rows->addLayout(options);
        connect(m_operation, &ChoiceBox::chosen, this,
                [this] { attempt("frmBatch:", [&] { subTickForOperation(); }); });
        connect(browse, &QPushButton::clicked, this, [this] {
            const QStringList chosen =
                ask::files({ask::FileChoice::Kind::Folder, "Folder Selection - Please select offline folder",
                            m_folder->text()});
            if (!chosen.isEmpty()) m_folder->setText(chosen.first());
        });
        return controls;
    }

    void enter(int tab) {
        m_message->setText(m_plots->documents() > 0 ? "" : "Tick documents on the desktop first");
        if (tab == Plot) {
            m_plots->subClearUnnamedPlots();
        } else if (tab == ProjectMove) {
            m_projects->setItems(LoadProjectList(Entries::Enabled));
            m_moves->load();
        } else if (tab == Archive) {
            m_archives->load();
        } else {
            m_relocations->load();
            subTickForOperation();
        }
        subSetToolbar();
    }

    void subSetToolbar() {
        const int tab = m_running ? -1 : m_tabs->current();
        (*m_tools)["STOP"].setEnabled(m_running);
        for (const char* key : {"PRINTSET", "EXIT"}) (*m_tools)[key].setEnabled(!m_running);
        (*m_tools)["PRINT"].setEnabled(tab == Plot && m_plots->documents() > 0);
        (*m_tools)["MOVEPROJECT"].setEnabled(tab == ProjectMove && m_moves->documents() > 0 &&
                                             !m_projects->text().isEmpty());
        (*m_tools)["ARCHIVE"].setEnabled(tab == Archive && m_archives->documents() > 0 &&
                                         isShown(Operation::ArchiveInBatch, Rights::ofUser()));
        (*m_tools)["GO"].setEnabled(tab == Offline && m_relocations->documents() > 0);
    }

    [[nodiscard]] Relocation operation() const { return Relocation(m_operation->currentIndex()); }

    void subTickForOperation() {
        const auto documents = m_relocations->documentsNow();
        for (int row = 1; row <= m_relocations->documents(); ++row) {
            const auto& document = documents[row - 1];
            m_relocations->setSelected(
                row, document && !m_relocations->isFinished(row) && fits(operation(), *document));
            m_relocations->setComplete(row, false);
        }
    }

    void run(const QString& key) {
        if (key == u"EXIT") return (void)unload();
        m_stopWanted = key == u"STOP";
        if (!m_plots->finishEdit()) return;
        attempt("frmBatch:", [&] {
            if (key == u"GO") subRunOfflineOperation();
            if (key == u"PRINT") subBatchPlot();
            if (key == u"MOVEPROJECT") subMoveProjects();
            if (key == u"ARCHIVE") ArchiveBatch();
            if (key == u"PRINTSET") (void)choosePrinter();
        });
    }

    /// During a run Stop is the only thing that can be used.
    void setRunning(bool running) {
        m_running = running;
        m_tabs->setEnabled(!running);
        m_progress->setVisible(running);
        subSetToolbar();
    }

    /// Works on each selected row whose document is still there. A failure leaves out that row alone.
    Tally runOn(BatchGrid& grid, const QString& message,
                const std::function<BatchOutcome(const DocRecord&, int row)>& work) {
        grid.commitEdit();
        m_message->setText(message);
        m_progress->setRange(0, grid.documents());
        setRunning(true);
        const auto over = qScopeGuard([&] {
            setRunning(false);
            grid.setFocus();
        });
        Tally tally;
        bool anyTicked = false;
        const waits::Busy pointer;
        QElapsedTimer painted;
        for (int row = 1; row <= grid.documents(); ++row) {
            if (!painted.isValid() || painted.hasExpired(100)) {
                m_progress->setValue(row - 1);
                waits::yield();
                painted.start();
            }
            if (!grid.isSelected(row)) continue;
            anyTicked = true;
            tally.stopped = m_stopWanted;
            if (tally.stopped) break;
            BatchOutcome outcome;
            try {
                const DocRecord document = withoutLeftMark(grid.documentAt(row));
                outcome = work(document, row);
                if (outcome.done && &grid != m_plots) m_changed->append(GetDocKey(document));
            } catch (const Failure& failure) {
                outcome.reason = failure.description();
            }
            if (outcome.done) &grid == m_archives ? grid.setComplete(row, true) : grid.finish(row);
            tally.add(outcome);
        }
        m_message->setText(QString("%1%2 %3 of %4")
                               .arg(tally.stopped ? "Stopped: " : "")
                               .arg(tally.done)
                               .arg(&grid == m_archives ? "archived" : "done")
                               .arg(grid.documents()));
        if (!anyTicked) m_message->setText("Tick the documents first, in the column on the left");
        return tally;
    }

    void subRunOfflineOperation() {
        const RelocationOrder order{operation(), m_folder->text(), m_note->text(), m_removable->isChecked(),
                                    m_byNumber->isChecked()};
        if (!checkOrder(order)) return;
        runOn(*m_relocations, "Performing Operation", [&](const DocRecord& document, int) {
            return relocate(document, order);
        }).tell();
    }

    void subMoveProjects() {
        const QString project = m_projects->text().trimmed();
        for (int row = 1; row <= m_moves->documents(); ++row) m_moves->setComplete(row, false);
        runOn(*m_moves, "Moving documents to selected project", [&](const DocRecord& document, int) {
            return moveToProject(document, project);
        }).tell();
    }

    void ArchiveBatch() {
        if (!ask::confirmed("Are you sure you wish to Archive all these documents", ask::Icon::Exclamation,
                            ask::productName, 2))
            return;
        const BorrowedTable keptOpen("NEWMAIN", "ARCH");
        runOn(*m_archives, "Archiving Selected documents", [](const DocRecord& document, int) {
            return archiveInBatch(document);
        }).tell();
    }

    [[nodiscard]] bool choosePrinter() {
        printer().setDocName("Plot");  // what a file is named after
        QPrintDialog dialog(&printer(), this);
        dialog.setWindowTitle("Vellumark - Printer Settings");
        dialog.setOption(QAbstractPrintDialog::PrintPageRange, false);  // each document has its own
        if (const auto* buttons = dialog.findChild<QDialogButtonBox*>(QString(), Qt::FindDirectChildrenOnly))
            if (QPushButton* accept = buttons->button(QDialogButtonBox::Ok)) accept->setText("OK");
        const waits::Idle pointer;
        if (dialog.exec() != QDialog::Accepted) return false;
        const QString file = printer().outputFileName();
        m_givenUp = file.isEmpty() ? QStringList() : QStringList(file);
        return true;
    }

    /// Whether a row goes to the printer that is chosen here.
    [[nodiscard]] bool isPrintedHere(int row) {
        return m_plots->isSelected(row) && values::same(m_plots->orderAt(row).utility, internalPlot);
    }

    /// The dialog has asked for the first file only. Those of an earlier batch would pass for prints of this
    /// one.
    void giveUpEarlierPrints() {
        if (m_givenUp.size() != 1) return;
        int prints = 0;
        for (int row = 1; row <= m_plots->documents(); ++row) prints += isPrintedHere(row);
        const QStringList others = earlierPrints(m_givenUp[0], prints);
        QStringList names;
        for (const QString& print : others) names += QFileInfo(print).fileName();
        if (!others.isEmpty() &&
            ask::confirmed("These files are there, too:\r\n" + names.join("\r\n") + "\r\n\r\nReplace them ?",
                           ask::Icon::Question))
            m_givenUp += others;
    }

    [[nodiscard]] bool lacksPrinter() {
        for (int row = 1; row <= m_plots->documents(); ++row)
            if (isPrintedHere(row))
                return printer().outputFormat() != QPrinter::NativeFormat &&
                       printer().outputFileName().isEmpty();
        return false;
    }

    /// Whether what is printed for somebody may go to him, with the remarks that it shows.
    [[nodiscard]] bool mayGoToOthers() {
        const auto documents = m_plots->documentsNow();
        QList<DocRecord> forOthers, byTheirPlots;
        for (int row = 1; row <= m_plots->documents(); ++row) {
            const auto& document = documents[row - 1];
            const PlotOrder order = m_plots->orderAt(row);
            if (!document || !m_plots->isSelected(row) || order.attention.isEmpty()) continue;
            forOthers += *document;
            const QString file = fnSafeTrim(document->DWGFILE);
            if (isPrintedHere(row) && !order.redlines && planView(file, GetExtension(file)).path != file)
                byTheirPlots += *document;
        }
        return mayGoTogether(forOthers) && mayGoWithRemarks(byTheirPlots);
    }

    void subBatchPlot() {
        if (!mayGoToOthers() || (lacksPrinter() && !choosePrinter())) return;
        giveUpEarlierPrints();
        runOn(*m_plots, "Plotting/Printing documents", [&](const DocRecord& document, int row) {
            m_message->setText("Printing " + document.DWGNO);
            m_message->repaint();
            DocumentPrinter engine(
                printer(), [this] { return m_stopWanted; }, &m_givenUp);
            return plotDocument(document, m_plots->orderAt(row), engine);
        }).tell();
    }

    /// Looking for printers takes time, so that waits until one is needed.
    QPrinter& printer() { return m_printer ? *m_printer : m_printer.emplace(QPrinter::HighResolution); }

    QList<DocKey>* m_changed = nullptr;
    bool m_running = false, m_stopWanted = false;
    std::optional<QPrinter> m_printer;
    QStringList m_givenUp;  ///< prints that the next ones replace, as the person has agreed
    ToolBar* m_tools;
    TabStrip* m_tabs = new TabStrip("tabBatch");
    PlotGrid* m_plots = new PlotGrid;
    BatchGrid* m_moves = new BatchGrid("grdMoveProject");
    BatchGrid* m_archives = new BatchGrid("grdArchive");
    BatchGrid* m_relocations = new BatchGrid("grdOffline");
    ChoiceBox* m_projects = new ChoiceBox("lstProjects", ChoiceBox::Typing::ListOnly);
    ChoiceBox* m_operation = new ChoiceBox("lstOperation", ChoiceBox::Typing::ListOnly);
    QLineEdit *m_folder = nullptr, *m_note = nullptr;
    QCheckBox* m_byNumber = new QCheckBox("Rename Files to Drawing Number");
    QCheckBox* m_removable = new QCheckBox("Mark File/s as removeable");
    StatusPanel* m_message;
    QProgressBar* m_progress = new QProgressBar;
};

}  // namespace

bool ShowBatch(QWidget* owner, std::optional<Relocation> operation) {
    QList<DocKey> changed;
    Form::of<FrmBatch>().show(owner, operation, changed);
    // They stayed ticked while the window was open, for its other tabs. The next batch begins without them.
    for (const DocKey& document : changed) SaveDeskDocMark(document, false);
    return !changed.isEmpty();
}
