#pragma once

#include "desktop/search/criteria.h"
#include "desktop/windows/desk_context.h"
#include "platform/windows/grid.h"
#include "platform/windows/tool_bar.h"

/// The criteria of the search by field values, with the tool bar that runs it. A value is typed or picked
/// from its list, and Enter searches.
class CriteriaPage : public QWidget {
    Q_OBJECT

public:
    CriteriaPage(const DeskContext& context, const CriteriaSet& criteria, QWidget* parent = nullptr);

    /// Gives a desk of parts or items its own criteria; every other desk has those that the page was made
    /// with.
    void provide(int desk, const CriteriaSet& criteria) { m_others.insert(desk, criteria); }
    /// Shows the criteria of a desk.
    void follow(int desk);
    /// Shows other criteria. Those that are there already keep their values.
    void hold(const CriteriaSet& criteria);
    /// Takes the keyboard, for the first value.
    void begin();
    /// Presses "Search Main Data".
    void searchMain();

private:
    void listen();
    void addButtons();

    // Editing a value.
    void pick(int row);
    void prepareEdit(int row, int column, bool& refuse);
    void settleEdit(int row);
    void keyDown(const QKeyEvent& event, bool& refuse);

    void SearchToolbarCommand(const QString& button);
    void search();
    void clearDesk();
    void clearValues();
    [[nodiscard]] Criterion criterion(int row) const;

    DeskContext m_context;
    CriteriaSet m_usual, m_set;
    QHash<int, CriteriaSet> m_others;
    Grid* m_grid;
    ToolBar* m_tools;
    bool m_picking = false;  ///< the edit that begins opens the calendar of a date
};

/// Gives the desktop its "Query" page and the commands that begin a search there or in the power search.
void addCriteriaSearch(const DeskContext& desk);
/// Runs the power search while the desktop rests, and shows what it has put there.
void startPowerSearch(const DeskContext& desk);
