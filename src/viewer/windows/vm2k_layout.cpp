// The menus and panels of the large viewer's window, and what follows its view.

#include <QLabel>
#include <QShortcut>

#include "desktop/windows/folfound.h"
#include "foundation/user.h"
#include "platform/windows/grid.h"
#include "platform/windows/panes.h"
#include "platform/windows/progress_panel.h"
#include "viewer/windows/document_view.h"
#include "viewer/windows/measure_tools.h"
#include "viewer/windows/vm2k_view.h"

void Vm2kView::addMenus() {
    Menus& all = menus();
    all.add({"mnuOptions",
             "&Options",
             "",
             {{"mnuOptInfo", "Document Info"},
              MenuItem::line,
              {"mnuOptionsSaveToVector", "&Save To Vector File"},
              {"mnuOptionsSaveToImage", "Save To &Image File"},
              MenuItem::line,
              {"mnuoptclose", "Cl&ose"}}});
    all.add({"mnuEdit",
             "&Edit",
             "",
             {{"mnuEditTypexLayer", "Set to Digital Mask Layer"},
              {"mnuEditNormalLayer", "Set to Normal Layer"},
              {"mnuCopyMetafile", "Copy &Metafile", "Ctrl+C"},
              {"mnuCopyBitMap", "Copy &Bit Map"}}});
    all.add({"mnuView",
             "&View",
             "",
             {{"mnuViewFolder", "Folder Documents"}, MenuItem::line, {"mnuViewCompare", "Compare"}}});
    all.add({"mnuCalc", "Calc", "", {{"mnuCalcVolume", "Measure Volume"}}});
    all["mnuOptInfo"].setTwoState(true);
    connect(&all, &Menus::clicked, this, &Vm2kView::run);
}

void Vm2kView::addPanels() {
    for (QWidget* panel : std::initializer_list<QWidget*>{m_legend, m_notice, m_measuring})
        m_view->addPanel(panel);
    connect(m_notice, &QLabel::linkActivated, this, [this] {
        m_notShown.clear();
        m_notice->hide();
    });
    m_info->setAccessibleName("Document Info");
    m_info->setHeadingRow(false);
    m_info->setColumnCount(2);
    m_info->setStretchColumn(1);
    m_panes->add(m_view);
    m_panes->add(m_info);
    setCentralWidget(m_panes);

    m_status->add("ACTIONLAB").setText("Action");
    m_status->add("ACTION");
    m_status->add("MESSAGELAB").setText("Info");
    m_status->add("MESSAGE", {}, true);
    m_status->add("SIZELAB").setText("Size");
    m_status->add("SIZE", "Est. Physical Size X,Y in mm");
    m_progress->setToolTip("Click to stop");
    m_progress->setFixedWidth(160);
    m_progress->hide();
    m_status->addWidget(m_progress);
    connect(m_progress, &ProgressPanel::clicked, this, &Vm2kView::stopComparing);
    new QShortcut(Qt::Key_Escape, m_progress, [this] { stopComparing(); });  // while the bar is shown
    m_status->add("COMPLETELAB").setText("Complete");
    m_status->add("COMPLETE");
    setStatusBar(m_status);
}

void Vm2kView::followView() {
    connect(m_view, &DrawingView::FileOpened, this, &Vm2kView::FileOpened);
    connect(m_view, &DrawingView::FileClosing, this, &Vm2kView::FileClosing);
    connect(m_view, &DrawingView::LoadFinished, this, &Vm2kView::LoadFinished);
    connect(m_view, &DrawingView::Progress, this, [this](int percent) {
        if (percent % 5 == 0) tell(QString(" %1% Loading").arg(percent));
    });
    connect(m_view, &DrawingView::ActiveFileChanged, this, [this] {
        const clsRxViewSettings* settings = currentSettings();
        m_measuring->setSettings(settings ? settings->values : clsRxViewSettings::Values());
        subArrangeView();
    });
    connect(&m_view->canvas(), &DrawingCanvas::moved, this, [this] {
        keepRotation();
        showState();
    });
    connect(m_view, &DocumentView::marked, this, [] {
        if (auto* desktop = Form::loaded<Folfound>()) desktop->context().document.lookAgain();
    });
    connect(m_measuring, &MeasureTools::told, this, &Vm2kView::tell);
    connect(m_measuring, &MeasureTools::changed, this, [this](clsRxViewSettings::Values values) {
        clsRxViewSettings* settings = currentSettings();
        if (!settings) return;
        values.Rotation = settings->values.Rotation;
        settings->values = values;
        settings->Save();
    });
}
