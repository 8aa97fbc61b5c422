#pragma once

#include <QWidget>

#include "desktop/windows/desk_context.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tree.h"

class CriteriaPage;

/// The upper left of the desktop: the search tree, and the places of the drawing view, the criteria and the
/// register tree.
class QueryPanel : public QWidget, public desk::QueryTabs {
    Q_OBJECT

public:
    explicit QueryPanel(const DeskContext& context, QWidget* parent = nullptr);

    /// Gives a tab its page. Those without one are not offered.
    void setPage(Tab tab, QWidget* page) { m_tabs->setPage(tab, page); }
    /// The page of the Query tab, which follows the desk that is shown.
    void setCriteria(CriteriaPage* page);
    [[nodiscard]] CriteriaPage& criteria() { return *m_criteria; }
    /// Offers the tabs that fit the situation, and leaves one that doesn't.
    void showState(const desk::Situation& now);

    [[nodiscard]] Tree& tree() { return *m_tree; }
    [[nodiscard]] TabStrip& tabs() { return *m_tabs; }

private:
    TabStrip* m_tabs;
    int m_chosen = Search;  ///< by the person; shown again as soon as it fits
    Tree* m_tree;
    CriteriaPage* m_criteria = nullptr;
};
