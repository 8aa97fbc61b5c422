#pragma once

#include <QHash>
#include <QWidget>

#include "desktop/columns.h"
#include "desktop/outline.h"
#include "desktop/windows/desk_context.h"
#include "desktop/windows/desk_grid.h"
#include "platform/windows/tab_strip.h"
#include "register/desk_list.h"

class Banner;
class QDropEvent;

/// A desk whose rows are no documents: the parts (4) or the equipment items (5). The subsystem that knows
/// them provides it.
class OtherDesk {
public:
    virtual ~OtherDesk() = default;
    /// Gives the list its columns, with the tick box in the second one, and its rows.
    virtual void load(Grid& grid) = 0;
    virtual void select(const Grid& grid, int row) = 0;
    virtual void saveTick(const Grid& grid, int row, bool ticked) = 0;
    /// The menu entry that a double-click stands for.
    [[nodiscard]] virtual QString openCommand() const = 0;
    /// How people fill the list, told while it is empty.
    [[nodiscard]] virtual QString hint() const = 0;
};

/// The middle of the desktop: the trays, and the list of the one that is shown. Selecting a row, ticking it
/// and clicking it are three things.
class DeskPanel : public QWidget, public DeskList {
    Q_OBJECT

public:
    explicit DeskPanel(const DeskContext& context, QWidget* parent = nullptr);

    /// Shows a tray, with the document that was selected there last.
    void showTray(int tray);
    /// Fills the list anew from the table of the tray that is shown. No document is current afterwards.
    void load();
    /// Runs a search and, when it has changed the tray, loads that and takes the keyboard. The current
    /// document stays current if it still lies there.
    void fill(const std::function<bool()>& search);

    // For work in other subsystems, which changes documents that are shown here.
    void refresh(const DocRecord& document, const DocKey& before = {}) override;
    void takeOut(const DocKey& document) override;

    /// Selects a document's row as a click would. False when the list doesn't show it.
    bool selectRowOf(const DocKey& document, CurrentDocument::By by = CurrentDocument::By::Person);
    /// Opens out the current row with the documents of one kind that belong to it.
    void openOut(Subitem kind);
    /// Shows all documents of the list as their registers have them now. The current one stays current, as
    /// long as it is there.
    void RefreshDeskEntries();

    /// Offers the trays that fit the situation.
    void showState(const desk::Situation& now);

    /// What can be shown below the documents; subsystems add theirs.
    [[nodiscard]] Outlines& outlines() { return m_outlines; }
    void provide(int tray, OtherDesk& desk) { m_others.insert(tray, &desk); }

    [[nodiscard]] DeskGrid& grid() { return *m_grid; }
    [[nodiscard]] TabStrip& trays() { return *m_trays; }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void listen();
    void useColumns();

    void loadAndReturnTo(const DocKey& document);
    /// Runs a search for the tray that is shown: nobody goes to another one before it has ended.
    [[nodiscard]] bool changesTray(const std::function<bool()>& search);

    // What people do with a row.
    void select(int row, CurrentDocument::By by = CurrentDocument::By::Person);
    void selectIfOther(int row);
    void tick(int row);
    void open(int row);
    void mouseDown(QMouseEvent& event, bool& refuse);
    void keyDown(const QKeyEvent& event, bool& refuse);
    void showMenu(int row, int column, QPoint place);

    // What people do with the whole list.
    void addCommands();
    void showTicks();
    void showTicks(int first, int last);
    void keepTicksInSight(int closed);
    void tellOfHiddenTicks() const;
    [[nodiscard]] QList<DocKey> RefreshDeskEntries(DeskRows& rows, int first, int last);
    void removeCurrent();
    void takeRowsOut(const DocKey& document, int deepest);
    void takeOut(int row);
    void leaveRow();
    void AddDocToDeskTray(const DocRecord& document, int tray);
    [[nodiscard]] int trayUnder(const QDropEvent& event) const;

    [[nodiscard]] OtherDesk* otherDesk() const;

    DeskContext m_context;
    DeskColumns m_columns;
    Outlines m_outlines;
    Banner* m_banner;
    TabStrip* m_trays;
    DeskGrid* m_grid;
    QHash<int, OtherDesk*> m_others;
    QHash<int, DocKey> m_last;  ///< by tray, what was selected there last
    int m_place = 0;            ///< the row from which the arrow keys go on when none is marked
    Provided<DeskList> m_provided{*this};
};
