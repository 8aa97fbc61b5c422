#include "platform/windows/tool_bar.h"

#include <QKeyEvent>
#include <QToolButton>

#include "platform/windows/pictures.h"

ToolBar::ToolBar(const QString& name, QWidget* parent) : QToolBar(parent) {
    setObjectName(name);
    setMovable(false);
    setFocusPolicy(Qt::TabFocus);
    toggleViewAction()->setVisible(false);
    if (auto* more = findChild<QToolButton*>("qt_toolbar_ext_button")) more->setAccessibleName("More");
}

void ToolBar::addAll(const std::vector<ToolItem>& items) {
    for (const ToolItem& item : items) add(item);
}

Entry& ToolBar::add(const ToolItem& item) {
    auto* button = new Entry(item.key, item.caption.isEmpty() ? item.toolTip : item.caption, this);
    if (!item.key.isEmpty()) m_buttons.add(button);
    if (item.kind == ToolItem::Kind::Line) {
        button->action()->setSeparator(true);
        addAction(button->action());
        return *button;
    }
    button->setToolTip(item.toolTip);
    button->setPicture(item.picture.isEmpty() ? item.key : item.picture);
    if (item.kind == ToolItem::Kind::TwoState) button->setTwoState(true);
    connect(button, &Entry::clicked, this, [this, button] { Q_EMIT clicked(button->key()); });
    addAction(button->action());

    auto* widget = qobject_cast<QToolButton*>(widgetForAction(button->action()));
    widget->setObjectName(item.key);
    widget->setAccessibleName(item.caption.isEmpty() ? item.toolTip : item.caption);
    if (!item.caption.isEmpty()) widget->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    widget->installEventFilter(this);
    return *button;
}

Entry& ToolBar::addPanel(const QString& key, QWidget* panel) {
    auto* holder = new Entry(key, QString(), this);
    m_buttons.add(holder);
    // The toolkit ties a widget in a bar to an action of its own; the holder's states go through to that one.
    QAction* inBar = addWidget(panel);
    connect(holder->action(), &QAction::changed, inBar, [holder, inBar] {
        inBar->setVisible(holder->visible());
        inBar->setEnabled(holder->enabled());
    });
    return *holder;
}

Entry& ToolBar::addEntry(const QString& buttonKey, const QString& key, const QString& caption) {
    QAction* action = m_buttons.at(buttonKey).action();
    auto* widget = qobject_cast<QToolButton*>(widgetForAction(action));
    if (!action->menu()) {
        action->setMenu(new QMenu(this));
        widget->setPopupMode(QToolButton::MenuButtonPopup);
    }
    auto* entry = new Entry(key, caption, action->menu());
    m_below.add(entry);
    action->menu()->addAction(entry->action());
    connect(entry, &Entry::clicked, this, [this, buttonKey, key] { Q_EMIT entryClicked(buttonKey, key); });
    return *entry;
}

void ToolBar::clearEntries(const QString& buttonKey) {
    QMenu* menu = m_buttons.at(buttonKey).action()->menu();
    if (!menu) return;
    for (const Entry* entry : menu->findChildren<Entry*>(Qt::FindDirectChildrenOnly))
        m_below.remove(entry->key());
}

QList<QWidget*> ToolBar::reachable() const {
    QList<QWidget*> found;
    for (QAction* action : actions())
        if (auto* button = qobject_cast<QToolButton*>(widgetForAction(action)))
            if (button->isVisible() && button->isEnabled()) found.append(button);
    return found;
}

void ToolBar::focusInEvent(QFocusEvent* event) {
    const QList<QWidget*> buttons = reachable();
    if (buttons.isEmpty()) {
        // Nor may another bar without a usable button hand the focus back.
        setFocusPolicy(Qt::NoFocus);
        focusNextPrevChild(event->reason() != Qt::BacktabFocusReason);
        setFocusPolicy(Qt::TabFocus);
        return;
    }
    buttons.constFirst()->setFocus(event->reason());
}

bool ToolBar::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::KeyPress) return QToolBar::eventFilter(watched, event);
    auto* button = qobject_cast<QToolButton*>(watched);
    const QList<QWidget*> buttons = reachable();
    const auto here = buttons.indexOf(button);
    const auto to = [&](qsizetype index) {
        buttons.at((index + buttons.size()) % buttons.size())->setFocus(Qt::TabFocusReason);
        return true;
    };
    switch (static_cast<QKeyEvent*>(event)->key()) {
        case Qt::Key_Right:
            return to(here + 1);
        case Qt::Key_Left:
            return to(here - 1);
        case Qt::Key_Home:
            return to(0);
        case Qt::Key_End:
            return to(buttons.size() - 1);
        case Qt::Key_Down:
            if (!button->menu()) break;
            button->showMenu();
            return true;
        case Qt::Key_Return:
        case Qt::Key_Enter:
            button->click();
            return true;
        case Qt::Key_Backtab:
            // The bar itself stands before its buttons in the order and would hand the focus back to them.
            setFocusPolicy(Qt::NoFocus);
            focusNextPrevChild(false);
            setFocusPolicy(Qt::TabFocus);
            return true;
        default:
            break;
    }
    return QToolBar::eventFilter(watched, event);
}
