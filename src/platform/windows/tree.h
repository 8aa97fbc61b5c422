#pragma once

#include <QHash>
#include <QTreeWidget>

/// What a tree node is made of. The key names it among all nodes of its tree, letter case included.
struct TreeNode {
    QString key;
    QString text;
    QString picture{};
    QString openPicture{};  ///< shown while the node is open; the same picture when empty
    QString tag{};
    bool more = false;  ///< can be opened although nothing lies below it yet: who listens reads it then
};

/// A tree whose nodes are known by key.
class Tree : public QTreeWidget {
    Q_OBJECT

public:
    explicit Tree(const QString& name, QWidget* parent = nullptr);

    /// Adds a node as the last child of another, or at the top level when that key is empty. A Failure when
    /// the parent is missing or the key is taken.
    void add(const QString& parentKey, const TreeNode& node);
    /// Takes a node and all below it out; nothing happens when it is not there.
    void remove(const QString& key);
    void clearNodes();

    [[nodiscard]] bool has(const QString& key) const { return m_items.contains(key); }
    [[nodiscard]] QString text(const QString& key) const;
    [[nodiscard]] QString tag(const QString& key) const;
    /// A node that turns out to hold nothing can't be opened any more.
    void setMore(const QString& key, bool more);
    [[nodiscard]] QStringList childrenOf(const QString& key) const;
    /// The texts from the top node down to this one.
    [[nodiscard]] QStringList path(const QString& key) const;

    /// Empty when no node is current.
    [[nodiscard]] QString current() const;
    void setCurrent(const QString& key);
    void setOpen(const QString& key, bool open);
    /// Scrolls until a node is in sight with what lies below it, as far as there is room.
    void showBranch(const QString& key);
    /// The node at a place of the tree's own, empty when there is none.
    [[nodiscard]] QString nodeAt(const QPoint& place) const;

Q_SIGNALS:
    /// Clicked with the left button, or chosen with Enter.
    void nodeClicked(const QString& key);
    void nodeOpened(const QString& key);
    /// The right button or the menu key, with the place on the screen for a menu.
    void menuWanted(const QString& key, const QPoint& screenPlace);

protected:
    void mouseMoveEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    [[nodiscard]] QTreeWidgetItem* item(const QString& key) const;
    static void showPicture(QTreeWidgetItem* item);
    static void showSign(QTreeWidgetItem* item, bool more);
    void forget(QTreeWidgetItem* item);

    QHash<QString, QTreeWidgetItem*> m_items;
};
