#include "platform/windows/drawing/tools.h"

#include <QLabel>
#include <QSpinBox>

namespace {

using Tool = DrawingView::Tool;

struct Button {
    Tool tool;
    const char* key;
    const char* caption;
    const char* shortcut = "";
    ToolItem::Kind kind = ToolItem::Kind::Button;
    bool newGroup = false;
};

constexpr auto twoState = ToolItem::Kind::TwoState;
constexpr Button buttons[] = {
    {Tool::ZoomOut, "ZOOMOUT", "Zoom Out", "Ctrl+-"},
    {Tool::ZoomIn, "ZOOMIN", "Zoom In", "Ctrl++"},
    {Tool::Fit, "ZOOMFIT", "Whole Page", "Ctrl+0"},
    {Tool::PageWidth, "ZOOMWIDTH", "Page Width", "Ctrl+2"},
    {Tool::Rotate, "VIEWROTATE", "Rotate", "Ctrl+Shift+R"},
    {Tool::Pages, "PREVIOUS", "Previous Page", "Page Up", ToolItem::Kind::Button, true},
    {Tool::Pages, "NEXT", "Next Page", "Page Down"},
    {Tool::Monochrome, "BANDW", "Black and White", "Ctrl+B", twoState, true},
    {Tool::RasterScale, "THINLINES", "Keep Thin Lines Dark", "Ctrl+L", twoState},
    {Tool::Markups, "MARKUPS", "Show Markups", "", twoState, true},
    {Tool::DrawMarkups, "DRAWMARKUPS", "Draw Markups", "", twoState},
};

QString lineBefore(const Button& button) {
    return QStringLiteral("BEFORE") + QLatin1String(button.key);
}

/// The view itself knows no markups.
bool isForOthers(Tool tool) {
    return tool == Tool::Markups || tool == Tool::DrawMarkups;
}

}  // namespace

DrawingTools::DrawingTools(QWidget* parent)
    : ToolBar("DrawingTools", parent), m_page(new QSpinBox), m_count(new QLabel) {
    setAccessibleName("Drawing Tools");
    for (const Button& button : buttons) {
        if (button.newGroup) add({.key = lineBefore(button), .kind = ToolItem::Kind::Line});
        if (button.key == QLatin1String("NEXT")) addPageBox();
        const QString caption = QLatin1String(button.caption), shortcut = QLatin1String(button.shortcut);
        Entry& entry = add({QLatin1String(button.key), caption, button.kind});
        if (shortcut.isEmpty()) continue;
        entry.setToolTip(QStringLiteral("%1 (%2)").arg(caption, shortcut));
        // The page itself takes the keys of the pages: elsewhere in the window they belong to others.
        if (button.tool != Tool::Pages) entry.setShortcut(shortcut);
    }
    tool(Tool::ZoomIn).action()->setShortcuts({Qt::CTRL | Qt::Key_Plus, Qt::CTRL | Qt::Key_Equal});
    showTools({Tool::ZoomOut, Tool::ZoomIn, Tool::Fit, Tool::PageWidth, Tool::Rotate, Tool::Pages,
               Tool::Monochrome, Tool::RasterScale});
    setPages(0, 0, false);
}

void DrawingTools::addPageBox() {
    m_page->setObjectName("DrawingPage");
    m_page->setAccessibleName("Page");
    m_page->setButtonSymbols(QSpinBox::NoButtons);
    m_page->setKeyboardTracking(false);
    m_page->setAlignment(Qt::AlignRight);
    m_count->setObjectName("DrawingPages");
    addPanel("PAGE", m_page);
    addPanel("COUNT", m_count);
    connect(m_page, &QSpinBox::valueChanged, this, [this](int page) { Q_EMIT pageTyped(page - 1); });
}

void DrawingTools::showTools(const QList<Tool>& tools) {
    bool any = false;  // so far, and in this group
    bool group = false;
    Entry* line = nullptr;
    for (const Button& button : buttons) {
        if (button.newGroup) {
            line = &(*this)[lineBefore(button)];
            line->setVisible(false);
            any = any || group;
            group = false;
        }
        const bool shown = tools.contains(button.tool);
        Entry& entry = (*this)[QLatin1String(button.key)];
        if (isForOthers(button.tool))
            entry.setVisible(shown);
        else if (!shown)
            removeAction(entry.action());
        group = group || shown;
        if (line && shown && any) line->setVisible(true);
    }
    for (const char* key : {"PAGE", "COUNT"}) (*this)[key].setVisible(tools.contains(Tool::Pages));
}

Entry& DrawingTools::tool(Tool tool) const {
    const auto* found = std::find_if(std::begin(buttons), std::end(buttons),
                                     [tool](const Button& button) { return button.tool == tool; });
    return (*this)[QLatin1String(found->key)];
}

void DrawingTools::setPages(int page, int pages, bool raster) {
    const QSignalBlocker quiet(m_page);
    m_page->setSpecialValueText(pages > 0 ? QString() : QStringLiteral(" "));
    m_page->setRange(std::min(pages, 1), pages);
    m_page->setValue(page + 1);
    m_count->setText(pages > 0 ? QStringLiteral(" / %1 ").arg(pages) : QStringLiteral(" / "));
    for (const Tool one : {Tool::ZoomOut, Tool::ZoomIn, Tool::Fit, Tool::PageWidth, Tool::Rotate})
        tool(one).setEnabled(pages > 0);
    tool(Tool::RasterScale).setEnabled(raster);
    (*this)["PREVIOUS"].setEnabled(page > 0);
    (*this)["NEXT"].setEnabled(page + 1 < pages);
    (*this)["PAGE"].setEnabled(pages > 1);
}

void DrawingTools::addTo(QMenu& menu) const {
    for (const Button& button : buttons) {
        if (button.newGroup) menu.addSeparator();
        menu.addAction((*this)[QLatin1String(button.key)].action());
    }
}
