#pragma once

#include "desktop/windows/desk_context.h"
#include "platform/windows/tree.h"

/// The tree of searches that need one click: what concerns the person, projects, registers, his saved
/// searches and the last days. Its last branch is the current document's, with what belongs to it.
class SearchTree : public Tree {
    Q_OBJECT

public:
    explicit SearchTree(const DeskContext& context, QWidget* parent = nullptr);

private:
    using Action = std::function<void()>;
    void TreeInit();
    void addPersonal();
    void addProjects();
    void addRegisters();
    void addSavedSearches();
    void addTimeSearches();
    /// Adds the node of a search, which is run when people choose it.
    void addSearch(const QString& parent, const TreeNode& node, std::function<bool()> search);
    void showDocument();
    void choose(const QString& node);

    DeskContext m_context;
    QHash<QString, Action> m_actions;  ///< by node; the others only hold their branch together
};
