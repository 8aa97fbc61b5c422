#include "platform/windows/tree.h"

#include <QMouseEvent>

#include "platform/values/failure.h"
#include "platform/windows/pictures.h"

namespace {
enum Role { Key = Qt::UserRole, Tag, Picture, OpenPicture };
}

Tree::Tree(const QString& name, QWidget* parent) : QTreeWidget(parent) {
    setObjectName(name);
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setExpandsOnDoubleClick(true);
    setContextMenuPolicy(Qt::CustomContextMenu);
    connect(this, &QTreeWidget::itemClicked, this,
            [this](QTreeWidgetItem* clicked) { Q_EMIT nodeClicked(clicked->data(0, Key).toString()); });
    connect(this, &QTreeWidget::itemExpanded, this, [this](QTreeWidgetItem* opened) {
        showPicture(opened);
        Q_EMIT nodeOpened(opened->data(0, Key).toString());
    });
    connect(this, &QTreeWidget::itemCollapsed, this,
            [this](QTreeWidgetItem* closed) { showPicture(closed); });
    connect(this, &QWidget::customContextMenuRequested, this, [this](const QPoint& place) {
        Q_EMIT menuWanted(nodeAt(place), viewport()->mapToGlobal(place));
    });
}

void Tree::add(const QString& parentKey, const TreeNode& node) {
    if (has(node.key))
        throw Failure(QStringLiteral("Key is not unique in collection: %1").arg(node.key), 35602);
    QTreeWidgetItem* above = parentKey.isEmpty() ? invisibleRootItem() : item(parentKey);
    auto* made = new QTreeWidgetItem({node.text});
    made->setData(0, Key, node.key);
    made->setData(0, Tag, node.tag);
    made->setData(0, Picture, node.picture);
    made->setData(0, OpenPicture, node.openPicture);
    showPicture(made);
    showSign(made, node.more);
    above->addChild(made);
    m_items.insert(node.key, made);
}

void Tree::remove(const QString& key) {
    QTreeWidgetItem* gone = m_items.value(key);
    if (!gone) return;
    forget(gone);
    delete gone;
}

void Tree::clearNodes() {
    m_items.clear();
    clear();
}

void Tree::forget(QTreeWidgetItem* item) {
    m_items.remove(item->data(0, Key).toString());
    for (int i = 0; i < item->childCount(); ++i) forget(item->child(i));
}

QTreeWidgetItem* Tree::item(const QString& key) const {
    if (QTreeWidgetItem* found = m_items.value(key)) return found;
    throw Failure(QStringLiteral("Element not found: %1").arg(key), 35601);
}

void Tree::showPicture(QTreeWidgetItem* item) {
    const QString open = item->data(0, OpenPicture).toString();
    const QString key = item->isExpanded() && !open.isEmpty() ? open : item->data(0, Picture).toString();
    item->setIcon(0, pictures::icon(key));
}

void Tree::showSign(QTreeWidgetItem* item, bool more) {
    item->setChildIndicatorPolicy(more ? QTreeWidgetItem::ShowIndicator
                                       : QTreeWidgetItem::DontShowIndicatorWhenChildless);
}

void Tree::setMore(const QString& key, bool more) {
    showSign(item(key), more);
}

QString Tree::text(const QString& key) const {
    return item(key)->text(0);
}

QString Tree::tag(const QString& key) const {
    return item(key)->data(0, Tag).toString();
}

QStringList Tree::childrenOf(const QString& key) const {
    const QTreeWidgetItem* above = key.isEmpty() ? invisibleRootItem() : item(key);
    QStringList keys;
    for (int i = 0; i < above->childCount(); ++i) keys.append(above->child(i)->data(0, Key).toString());
    return keys;
}

QStringList Tree::path(const QString& key) const {
    QStringList texts;
    for (const QTreeWidgetItem* step = item(key); step; step = step->parent()) texts.prepend(step->text(0));
    return texts;
}

QString Tree::current() const {
    return currentItem() ? currentItem()->data(0, Key).toString() : QString();
}

void Tree::setCurrent(const QString& key) {
    setCurrentItem(key.isEmpty() ? nullptr : item(key));
}

void Tree::setOpen(const QString& key, bool open) {
    item(key)->setExpanded(open);
}

void Tree::showBranch(const QString& key) {
    QTreeWidgetItem* branch = item(key);
    if (branch->childCount() > 0) scrollToItem(branch->child(branch->childCount() - 1));
    scrollToItem(branch);
}

QString Tree::nodeAt(const QPoint& place) const {
    const QTreeWidgetItem* under = itemAt(place);
    return under ? under->data(0, Key).toString() : QString();
}

/// Drawing the pressed mouse over other nodes marks none of them.
void Tree::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() == Qt::NoButton) QTreeWidget::mouseMoveEvent(event);
}

void Tree::keyPressEvent(QKeyEvent* event) {
    const bool enter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (!enter || !currentItem()) return QTreeWidget::keyPressEvent(event);
    Q_EMIT nodeClicked(current());
}
