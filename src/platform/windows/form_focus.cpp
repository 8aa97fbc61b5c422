#include <QKeyEvent>
#include <QLayout>
#include <QLineEdit>
#include <QTabBar>
#include <QToolBar>

#include "platform/windows/form.h"

/// Which control of a window has the keys, and what they do wherever the focus is.

namespace {

QWidgetList laidOutBy(const QLayout* layout) {
    QWidgetList widgets;
    for (int item = 0; layout && item < layout->count(); ++item) {
        QLayoutItem* one = layout->itemAt(item);
        widgets += one->widget() ? QWidgetList{one->widget()} : laidOutBy(one->layout());
    }
    return widgets;
}

/// Everything in sight inside a widget, each panel followed by its contents. A layout gives the order; panes
/// and a window's bars, which have none of their own, go from top to bottom and from left to right.
QWidgetList inReadingOrder(const QWidget& panel) {
    QWidgetList children = panel.findChildren<QWidget*>(Qt::FindDirectChildrenOnly);
    const QWidgetList laidOut = panel.isWindow() ? QWidgetList() : laidOutBy(panel.layout());
    const auto place = [&](const QWidget* one) {
        return std::tuple(std::size_t(laidOut.indexOf(one)), one->y(), one->x());
    };
    std::stable_sort(children.begin(), children.end(),
                     [&](const QWidget* one, const QWidget* other) { return place(one) < place(other); });
    QWidgetList all;
    for (QWidget* child : std::as_const(children))
        if (child->isVisible() && !child->isWindow()) all << child << inReadingOrder(*child);
    return all;
}

}  // namespace

bool Form::focusNextPrevChild(bool next) {
    QWidgetList controls = inReadingOrder(*this);
    if (!next) std::reverse(controls.begin(), controls.end());
    const qsizetype here = controls.indexOf(focusWidget());
    for (qsizetype step = 1; step <= controls.size(); ++step) {
        QWidget* control = controls.at((here + step) % controls.size());
        if (!(control->focusPolicy() & Qt::TabFocus) || !control->isEnabled() || control->focusProxy())
            continue;
        control->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
        return true;
    }
    return false;
}

void Form::giveFirstFocus() {
    // The first thing to type or choose has the focus, not the tools above it.
    if (focusWidget() || !centralWidget()) return;
    for (QWidget* next = centralWidget(); next != this; next = next->nextInFocusChain()) {
        // One Enter too many for the box before would press them.
        if (qobject_cast<QTabBar*>(next) || qobject_cast<QToolBar*>(next) ||
            qobject_cast<QToolBar*>(next->parentWidget()))
            continue;
        if (!(next->focusPolicy() & Qt::TabFocus) || !next->isEnabledTo(this) || !next->isVisibleTo(this))
            continue;
        if (const auto* text = qobject_cast<QLineEdit*>(next); text && text->isReadOnly()) continue;
        next->setFocus(Qt::OtherFocusReason);
        return;
    }
}

void Form::setDefaultButton(QPushButton* button) {
    if (m_default) m_default->setDefault(false);
    m_default = button;
    if (button) button->setDefault(true);
}

void Form::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (enter && m_default && m_default->isEnabled()) return m_default->click();
    if (event->key() == Qt::Key_Escape && m_cancel && m_cancel->isEnabled()) return m_cancel->click();
    QMainWindow::keyPressEvent(event);
}
