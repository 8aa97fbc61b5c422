#include <QContextMenuEvent>
#include <QKeyEvent>
#include <QMenu>
#include <QTabBar>

#include "platform/windows/drawing/canvas.h"
#include "platform/windows/drawing/sheet.h"
#include "platform/windows/drawing/tools.h"
#include "platform/windows/drawing_view.h"

using drawing::Sheet;

/// What a person does with the files that are open: looks closer, turns them, goes from one to the next.

void DrawingView::showTools(const QList<Tool>& tools) {
    m_tools->showTools(tools);
}

Entry& DrawingView::tool(Tool tool) const {
    return m_tools->tool(tool);
}

void DrawingView::setLook(const drawing::Look& look) {
    m_look = look;
    for (const Opened& one : m_files) {
        drawing::Look own = look;
        own.background = one.file.background;
        one.sheet->setLook(own);
    }
    tool(Tool::Monochrome).setTicked(look.monochrome);
    tool(Tool::RasterScale).setTicked(look.rasterScale != 0);
}

void DrawingView::setRasterScale(int scale) {
    drawing::Look look = m_look;
    look.rasterScale = scale;
    setLook(look);
}

void DrawingView::setMonochrome(bool on) {
    drawing::Look look = m_look;
    look.monochrome = on;
    setLook(look);
}

int DrawingView::Rotation(const QString& path) const {
    const Sheet* sheet = sheetOf(path);
    return sheet ? sheet->view.placement.rotation() : 0;
}

void DrawingView::setRotation(int degrees, const QString& path) {
    Sheet* sheet = sheetOf(path);
    if (sheet == m_canvas->sheet())
        m_canvas->setRotation(degrees);
    else if (sheet)
        sheet->view.placement.setRotation(degrees % 360, m_canvas->size());
}

void DrawingView::run(const QString& key) {
    constexpr double step = 1.25;
    if (key == "ZOOMIN") m_canvas->zoom(step);
    if (key == "ZOOMOUT") m_canvas->zoom(1 / step);
    if (key == "ZOOMFIT") m_canvas->setFit(Sheet::Fit::Page);
    if (key == "ZOOMWIDTH") m_canvas->setFit(Sheet::Fit::Width);
    if (key == "VIEWROTATE") setRotation(Rotation() + 90);
    if (key == "PREVIOUS") m_canvas->goTo(m_canvas->sheet()->view.page - 1);
    if (key == "NEXT") m_canvas->goTo(m_canvas->sheet()->view.page + 1);
    if (key == "BANDW") setMonochrome(tool(Tool::Monochrome).ticked());
    if (key == "THINLINES") setRasterScale(tool(Tool::RasterScale).ticked() ? 1 : 0);
}

/// From file to file with Ctrl and the keys that go from page to page.
void DrawingView::keyPressEvent(QKeyEvent* event) {
    const int way = event->key() == Qt::Key_PageDown ? 1 : event->key() == Qt::Key_PageUp ? -1 : 0;
    const int count = m_tabs->count();
    if (way == 0 || count < 2 || event->modifiers() != Qt::ControlModifier)
        return QWidget::keyPressEvent(event);
    m_tabs->setCurrentIndex((m_current + way + count) % count);
}

void DrawingView::contextMenuEvent(QContextMenuEvent* event) {
    if (!m_canvas->sheet()) return;
    auto* menu = new QMenu(this);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->setAccessibleName("Drawing Tools");
    m_tools->addTo(*menu);
    menu->exec(event->globalPos());
}
