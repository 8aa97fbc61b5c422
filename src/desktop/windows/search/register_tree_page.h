#pragma once

#include <QWidget>

#include "desktop/search/register_tree.h"
#include "desktop/windows/desk_context.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/tree.h"

/// The register trees: which one is shown, the register that it is about, and the tree. A click on a node
/// puts its documents on the tray; a folder's menu files documents in it.
class RegisterTreePage : public QWidget {
    Q_OBJECT

public:
    explicit RegisterTreePage(const DeskContext& context, QWidget* parent = nullptr);

    /// Reads the names of the trees anew. If there is only one, it is shown.
    void LoadTreeNames();
    /// Shows the tree whose name is chosen.
    void LoadRegisterTree();

protected:
    void showEvent(QShowEvent* event) override;

private:
    void addCommands();
    void showFolders();
    /// Shows the values of the next field below a node, or at the top.
    void AddFieldNodes(const QString& parent);
    void open(const QString& node);
    void search(const QString& node);
    void showMenu(const QPoint& place);
    void file(const QList<DocKey>& documents);
    /// The folder that is marked; empty when none is, and in a field tree.
    [[nodiscard]] QString folder() const;

    DeskContext m_context;
    ChoiceBox *m_names, *m_registers;
    Tree* m_nodes;
    RegisterTree m_tree;
    QString m_shown;                        ///< the name of the tree that is shown
    QHash<QString, Condition> m_documents;  ///< of each node of a field tree
};

/// Gives the desktop its "Tree" page.
void addRegisterTrees(const DeskContext& desk);
