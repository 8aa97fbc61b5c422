#include <QResizeEvent>

#include "config/state.h"
#include "desktop/folfound_settings.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/information_panel.h"
#include "desktop/windows/query_panel.h"
#include "foundation/report.h"
#include "platform/windows/panes.h"
#include "platform/windows/twips.h"
#include "startup/state.h"
#include "startup/workstation.h"

namespace {

/// A window that another program started stands a little inside the usual place.
constexpr int inset = 250;

}  // namespace

void Folfound::layOutPanels() {
    m_query = new QueryPanel(m_context);
    m_information = new InformationPanel(m_context);
    m_desk = new DeskPanel(m_context);
    m_detail = new DetailPanel(m_context);

    m_left = new Panes("PanelLeft", Qt::Vertical);
    m_left->add(m_query);
    m_left->add(m_information);
    m_right = new Panes("PanelRight", Qt::Vertical);
    m_right->add(m_desk);
    m_right->add(m_detail);
    m_panes = new Panes("PanelDesktop", Qt::Horizontal);
    m_panes->add(m_left);
    m_panes->add(m_right);
    setCentralWidget(m_panes);
    for (const Panes* panes : {m_panes, m_left, m_right})
        connect(panes, &QSplitter::splitterMoved, this, [this] { m_panesMoved = true; });
}

void Folfound::placeWindow() {
    ScreenLayout& was = glb_ScreenLayout;
    if (glb_FolfoundSettings.maximised && was.Left == 0 && was.Top == 0) {
        // It never had another place than the whole screen: what comes up in its middle belongs there.
        was.Left = std::max(0, was.CentreX - was.Width / 2);
        was.Top = std::max(0, was.CentreY - was.Height / 2);
    }
    const int in = glb_strSwitch.isEmpty() ? 0 : inset;
    setPlace(QRect(was.Left, was.Top, was.Width, was.Height).adjusted(in, in, -in, -in));
}

void Folfound::applyShares() {
    const ScreenLayout& was = glb_ScreenLayout;
    m_panes->setShare(0, was.Pane1);
    m_left->setShare(0, was.Pane2);
    ShowDetailPanel(!glb_UserDeskSettings.simpledesktop);
}

void Folfound::ShowDetailPanel(bool show) {
    glb_UserDeskSettings.simpledesktop = !show;
    m_detail->setVisible(show);
    if (!show) return;
    if (m_detail->hasTabs())
        m_right->setShare(1, glb_ScreenLayout.Pane5);
    else
        m_right->setTwips(1, twips::fromPixels(m_detail->sizeHint().height()));
}

void Folfound::keepLayout() {
    FolfoundSettings& settings = glb_FolfoundSettings;
    settings.tray = m_desk->trays().current();
    if (glb_strSwitch.isEmpty()) settings.maximised = isMaximized();
    attempt("subSaveFormSettings:", [] { subSaveFormSettings(); });
    if (!glb_strSwitch.isEmpty()) return;

    ScreenLayout& layout = glb_ScreenLayout;
    if (m_hadPlace) {
        const QRect place = normalPlace();
        layout.Left = place.x(), layout.Top = place.y();
        layout.Width = place.width(), layout.Height = place.height();
    }
    layout.Pane1 = m_panes->share(0);
    layout.Pane2 = m_left->share(0);
    layout.Pane4 = m_right->share(0);
    // A panel that isn't there comes back as it was.
    if (m_detail->hasTabs() && m_detail->isVisibleTo(this)) layout.Pane5 = m_right->share(1);
    SaveScreenLayout();
}

void Folfound::moveEvent(QMoveEvent* event) {
    Form::moveEvent(event);
    noticePlace();
}

void Folfound::resizeEvent(QResizeEvent* event) {
    Form::resizeEvent(event);
    // Some desktops give a new window its size in several steps.
    if (!m_panesMoved) applyShares();
    noticePlace();
}

void Folfound::changeEvent(QEvent* event) {
    Form::changeEvent(event);
    if (event->type() == QEvent::WindowStateChange) noticePlace();
}

void Folfound::noticePlace() {
    if (isMinimized() || !isVisible()) return;
    if (!isMaximized()) m_hadPlace = true;
    const QPoint centre = place().center();
    glb_ScreenLayout.CentreX = centre.x();
    glb_ScreenLayout.CentreY = centre.y();
}
