#include "viewer/windows/view_page.h"

#include <QVBoxLayout>

#include "config/state.h"
#include "desktop/switches.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "foundation/report.h"
#include "foundation/status_line.h"
#include "register/state.h"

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
    connect(m_view, &DrawingView::Progress, this, [](int percent) {
        if (StatusLine* line = statusLine(); line && percent % 5 == 0)
            line->progress(percent, QString(" %1%").arg(percent));
    });
    connect(m_view, &DrawingView::LoadFinished, this, [] {
        if (StatusLine* line = statusLine()) line->progress(0, {});
    });
}

void ViewPage::ViewDoc(const DocRecord& document) {
    attempt("ViewDoc:", [&] { m_view->ViewDocControl(planView(document)); });
}

void ViewPage::showDocument() {
    if (!isVisible()) return;
    if (CurrentDocument::isSelected())
        ViewDoc(glb_CurrentDoc);
    else
        m_view->CloseFile();
}

void ViewPage::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    showDocument();
}

void addViewer(const DeskContext& desk) {
    QueryPanel& panel = Form::of<Folfound>().query();
    panel.setPage(QueryPanel::View, new ViewPage(desk));
    desk.commands.add({"mnuDesktopAutoView", [] { desk::switchOf("mnuDesktopAutoView")->turn(); }});
    QObject::connect(&desk.document, &CurrentDocument::changed, &panel, [&panel] {
        if (glb_UserDeskSettings.AutoView && CurrentDocument::isSelected() &&
            panel.tabs().offered(QueryPanel::View))
            panel.tabs().setCurrent(QueryPanel::View);
    });
}
