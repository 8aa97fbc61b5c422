#include "viewer/windows/view_page.h"

#include <QVBoxLayout>

#include "config/state.h"
#include "desktop/switches.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "platform/windows/drawing/canvas.h"
#include "platform/windows/progress_panel.h"
#include "platform/windows/status_bar.h"
#include "register/state.h"
#include "viewer/windows/full_view.h"

using namespace std::chrono_literals;

ViewPage::ViewPage(const DeskContext& context, QWidget* parent)
    : QWidget(parent),
      m_document(context.document),
      m_view(new DocumentView("VmViewFolfound0", DocumentView::ViewType::Desktop, "Folfound0")) {
    setObjectName("PanelView");
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins({});
    all->addWidget(m_view);

    connect(&m_document, &CurrentDocument::changed, this, &ViewPage::showDocument);
    connect(m_view, &DocumentView::marked, &context.document, &CurrentDocument::lookAgain);
    connect(m_view, &DrawingView::DblClick, this, [run = context.run] { run("mnuDocRapidview"); });
    m_noticed.setSingleShot(true);
    m_noticed.setInterval(300ms);  // a bar that comes and goes with each document would disturb
    connect(&m_noticed, &QTimer::timeout, this, [this] {
        m_progressShown = true;
        // The status bar is made after the pages.
        if (const auto* bar = window()->findChild<ProgressPanel*>("Progressbar"))
            connect(bar, &ProgressPanel::clicked, this, &ViewPage::stopLoading, Qt::UniqueConnection);
        showProgress(m_percent);
    });
    connect(m_view, &DrawingView::Progress, this, &ViewPage::showProgress);
    connect(m_view, &DrawingView::LoadFinished, this, [this] { showProgress(100); });
    connect(m_view, &DrawingView::ActiveFileChanged, this, &ViewPage::showPageCount);
    // People may go on before the file is there.
    connect(m_view, &DrawingView::FileClosing, this, [this] {
        showProgress(100);
        m_taken = m_view->isReleasing();
    });
}

/// The first page looks like the whole document; the status bar tells when it isn't.
void ViewPage::showPageCount() {
    auto* const panel = window()->findChild<StatusPanel*>("lblPages");
    if (!panel) return;
    const drawing::Sheet* const sheet = m_view->canvas().sheet();
    const int pages = sheet && isVisible() ? sheet->pages() : 0;
    panel->setText(QString("%1 pages").arg(pages));
    panel->setVisible(pages > 1);
}

void ViewPage::showProgress(int percent) {
    m_percent = percent;
    const bool over = percent == 100;
    if (over)
        m_noticed.stop();
    else if (!m_progressShown)
        m_noticed.start();
    if (auto* line = provided<StatusLine>(); line && m_progressShown)
        line->progress(over ? 0 : percent, over ? QString() : QString(" %1%").arg(percent));
    m_progressShown = m_progressShown && !over;
}

void ViewPage::stopLoading() {
    if (!m_progressShown) return;  // the bar belongs to other work
    m_view->ViewDocControl({.title = "Loading Stopped", .reason = "Select the document again to see it."});
}

void ViewPage::ViewDoc(const DocRecord& document) {
    attempt("ViewDoc:", [&] {
        m_view->ViewDocControl(planView(document));
        refreshDocumentInfo(document);
    });
}

void ViewPage::takeBack() {
    if (std::exchange(m_taken, false) && m_view->files().isEmpty()) showDocument();
}

void ViewPage::showDocument() {
    if (!isVisible()) return;
    if (CurrentDocument::isSelected())
        ViewDoc(glb_CurrentDoc);
    else
        m_view->ShowNothing();
}

void ViewPage::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    showDocument();
    showPageCount();
}

void ViewPage::hideEvent(QHideEvent* event) {
    QWidget::hideEvent(event);
    showPageCount();
}

void addViewer(const DeskContext& desk) {
    auto& desktop = Form::of<Folfound>();
    QueryPanel& panel = desktop.query();
    auto* page = new ViewPage(desk);
    panel.setPage(QueryPanel::View, page);
    QObject::connect(&desktop, &Folfound::commandOver, page, &ViewPage::takeBack);
    QObject::connect(panel.tabs().bar(), &QTabBar::tabBarDoubleClicked, &panel, [&panel, run = desk.run] {
        if (panel.tabs().current() == QueryPanel::View) run("mnuDocRapidview");
    });
    desk.commands.add(
        {"mnuDesktopAutoView", desk::rules::always, [] { desk::switchOf("mnuDesktopAutoView")->turn(); }});
    QObject::connect(&desk.document, &CurrentDocument::chosen, &panel, [&panel] {
        if (glb_UserDeskSettings.AutoView && panel.tabs().offered(QueryPanel::View))
            panel.tabs().setCurrent(QueryPanel::View);
    });
}
