#pragma once

#include <QElapsedTimer>
#include <QPersistentModelIndex>
#include <QPointer>
#include <QTableView>
#include <functional>
#include <memory>
#include <optional>

#include "platform/windows/grid/cells.h"
#include "platform/windows/pictures.h"

class GridDelegate;
class GridHeading;
class GridLayout;
class GridModel;
class GridRow;

/// The list and the property sheet of every window: rows of texts under one heading row.
///
///     auto* grid = new Grid("grdSearchResults");
///     grid->setFormatText("<Doc No|<Sht|<Title|>Size|");
///     grid->addRow("A-100\t01\tGround floor\t12");
///     connect(grid, &Grid::cellDoubleClicked, ...);
///
/// Rows and columns. The heading is row 0 and the data begins at row 1, so rowCount() is 1 when only the
/// heading is left. A grid without a heading (setHeadingRow(false): property sheets, criteria) begins its
/// data at row 0. Columns begin at 0. noRow, -1, is the current row when there is none. Rows inside a closed
/// outline row keep their numbers.
///
/// Signals tell what the user does. Nothing that code does to a grid raises one; code that moves the current
/// row and wants it taken up calls its own handler.
///
/// Everything is read from the grid's own rows, never from what is on the screen: reading, finding and
/// sorting are quick in lists of 100,000 rows. Painting waits for the event loop, so a load paints once; a
/// load that lets events run in between holds a GridPause.
class Grid : public QTableView {
    Q_OBJECT
    Q_PROPERTY(QString tag READ tag WRITE setTag)
    Q_PROPERTY(QString formatText READ formatText WRITE setFormatText)
    Q_PROPERTY(int rowCount READ rowCount WRITE setRowCount)
    Q_PROPERTY(int columnCount READ columnCount WRITE setColumnCount)
    Q_PROPERTY(int currentRow READ currentRow WRITE setCurrentRow)
    Q_PROPERTY(int currentColumn READ currentColumn)
    Q_PROPERTY(bool editable READ isEditable WRITE setEditable)

public:
    static constexpr int noRow = -1;

    /// Text as it stands; dates and numbers of money sort by value, money is shown with its sign. A Boolean
    /// column shows a tick box for each cell: "True", "-1", "1" and "Yes" are ticked.
    enum class Type { Text, Date, Boolean, Money };

    /// How the user came to another row: by a click, with cellClicked to follow; by the right button, with
    /// menuWanted to follow; or by a key. A list that takes a row up in cellClicked does so here for the
    /// other two, so that what a menu or a command acts on is always the row that is marked.
    enum class By { Click, Menu, Key };

    explicit Grid(const QString& name, QWidget* parent = nullptr);
    ~Grid() override;

    // --- shape

    /// The headings, parted by "|" or a tab; "<", "^" or ">" in front aligns the column. An empty last entry
    /// still makes a column. The grid then has just these columns; keys, types, pictures and widths stay. In
    /// a grid without a heading the text only aligns columns and adds those that are missing.
    void setFormatText(const QString& format);
    [[nodiscard]] QString formatText() const;
    void setHeadingRow(bool shown);
    [[nodiscard]] bool hasHeadingRow() const { return m_firstRow == 1; }
    /// 1 below a heading, otherwise 0.
    [[nodiscard]] int firstRow() const { return m_firstRow; }
    [[nodiscard]] int lastRow() const { return rowCount() - 1; }
    [[nodiscard]] int rowCount() const;
    /// Takes rows off the end or adds empty ones. 1 keeps only the heading; 0 takes that away too.
    void setRowCount(int rows);
    /// Takes away all data; the heading stays.
    void clearRows();
    [[nodiscard]] int columnCount() const;
    void setColumnCount(int columns);
    [[nodiscard]] QString tag() const { return m_tag; }
    void setTag(const QString& tag) { m_tag = tag; }

    // --- columns

    [[nodiscard]] QString columnKey(int column) const;
    void setColumnKey(int column, const QString& key);
    /// The first column of that very key; -1 when there is none.
    [[nodiscard]] int columnOf(const QString& key) const;
    void setColumnAlignment(int column, Qt::Alignment alignment);
    /// What the pointer tells over a cell that has nothing else to tell.
    void setColumnToolTip(int column, const QString& text);
    void setColumnType(int column, Type type);
    /// A cell whose text is 0 shows the first picture of the list, 1 the second, and so on.
    void setColumnPictures(int column, const PictureList& pictures);
    /// Makes the columns as wide as their contents and a little more.
    void fitColumns(int first = 0, int last = -1, int more = 0);
    /// This column takes the width that the others leave, also when the window is resized; -1 for none.
    void setStretchColumn(int column);
    void setColumnHidden(int column, bool hidden);
    /// A line between this column and the next.
    void setColumnLine(int column);

    // --- rows

    /// Adds a row of tab-separated texts at the end, or as row number `row`; gives its number.
    int addRow(const QString& texts, int row = noRow);
    /// The same with each cell by itself: a tab in a value moves nothing to the next column.
    int addRow(const QStringList& cells, int row = noRow);
    void addRows(const QStringList& rows);
    void removeRow(int row);
    /// New texts for a row that otherwise stays as it is: open or closed, current, its colours.
    void setRowText(int row, const QString& texts);
    void setRowText(int row, const QStringList& cells);
    void setRowHeight(int row, int height);
    [[nodiscard]] int rowHeight(int row) const;
    void setMinimumRowHeight(int height);
    /// Wraps the texts of a column and makes each row high enough for them, also when texts or widths change.
    void fitRows(int column);

    /// A row belongs to the nearest row above it of a lower level, which the user can then open and close.
    /// Levels may be skipped.
    void setRowOutlineLevel(int row, int level);
    [[nodiscard]] int rowOutlineLevel(int row) const;
    void setRowOpen(int row, bool open);
    [[nodiscard]] bool isRowOpen(int row) const;
    void openAllRows();
    /// Opens the rows below this level and closes those at and above it.
    void openToLevel(int level);

    // --- cells

    [[nodiscard]] QString text(int row, int column) const;
    void setText(int row, int column, const QString& text);
    /// The first row from `from` on whose cell is exactly this text; noRow when there is none.
    [[nodiscard]] int findRow(int column, QStringView text, int from = 0,
                              Qt::CaseSensitivity letters = Qt::CaseSensitive) const;

    /// Colours show a state that code keeps elsewhere. White paper and black ink are the theme's own, and
    /// where a text would be hard to read on its cell, the grid shows it darker or lighter. No colour: as the
    /// row, or as the theme.
    void setBackColour(GridCells cells, const QColor& colour);
    [[nodiscard]] QColor backColour(int row, int column) const;
    void setTextColour(GridCells cells, const QColor& colour);
    void setBold(GridCells cells, bool bold);
    void setUnderline(GridCells cells, bool underline);
    /// The picture of that key, beside the text or alone in a cell without one; also in the heading.
    void setPicture(int row, int column, const QString& key, Qt::Alignment alignment = Qt::AlignCenter);
    void setPicture(int row, int column, const QIcon& picture, Qt::Alignment alignment = Qt::AlignCenter);
    /// In a Boolean column the tick is the cell's text, "True" or "False"; elsewhere it stands beside the
    /// text.
    void setTick(int row, int column, GridTick tick);
    [[nodiscard]] GridTick tick(int row, int column) const;
    [[nodiscard]] bool isTicked(int row, int column) const { return tick(row, column) == GridTick::Ticked; }
    /// A picture behind all rows; an empty one for none.
    void setBackground(const QPixmap& picture);
    /// What is told in place of the rows while there are none.
    void setHint(const QString& hint);

    // --- current row and selection

    [[nodiscard]] int currentRow() const;
    [[nodiscard]] int currentColumn() const;
    void setCurrentRow(int row) { setCurrentCell(row, -1); }
    /// A column of -1 stays in the current one, or begins in the first that shows a text.
    void setCurrentCell(int row, int column);
    /// For lists in which several rows can be chosen at once.
    void setSeveralRows(bool several);
    /// In grid order.
    [[nodiscard]] QList<int> selectedRows() const;
    [[nodiscard]] bool isRowSelected(int row) const;

    // --- sorting

    /// A click on a heading sorts, a second one turns the order round. Not for rows that other lists run
    /// along.
    void setSortable(bool sortable);
    /// By the column's type; numbers within texts by value. Rows stay below the row that they belong to.
    void sort(int column, Qt::SortOrder order = Qt::AscendingOrder);

    // --- editing

    /// Whether the user may start an edit: double-click, F2, Enter or typing. Code always may.
    void setEditable(bool editable) { m_editable = editable; }
    [[nodiscard]] bool isEditable() const { return m_editable; }
    /// Starts editing the current cell. False when it was refused.
    bool editCell();
    /// Takes over what is being typed, as leaving the cell does. Toolbar commands call it first.
    void commitEdit();
    /// The same before a button acts. False when the entry has just been refused: the person has yet to see
    /// what was put back.
    [[nodiscard]] bool finishEdit();
    /// What the edited cell would hold if the edit ended now; nothing without an edit, or if that changed
    /// nothing.
    [[nodiscard]] std::optional<QString> typedText() const;
    /// What the edit being prepared offers: only these entries; behind an empty one also any other text;
    /// without any, free text. Holds for one edit.
    [[nodiscard]] QStringList comboList() const { return m_comboList; }
    void setComboList(const QStringList& entries) { m_comboList = entries; }
    /// The same for fixed entries, parted by "|".
    void setComboList(const QString& list) {
        m_comboList = list.isEmpty() ? QStringList() : list.split(u'|');
    }
    /// Opens the list of an edit that has begun and also takes other text. The others open by themselves.
    /// Typing goes into the cell all the same.
    void openComboList();
    /// The edit being prepared picks a date from a calendar at the cell, written as 05-Mar-2004. People who
    /// type there begin another edit.
    void setDateList() { m_dateList = true; }
    [[nodiscard]] bool isPickingDate() const { return m_dateList; }
    /// Whether Enter begins something, such as a search, where the grid is used.
    [[nodiscard]] bool actsOnEnter() const;

    // --- places

    /// Where a cell is on the screen, for what opens beside it.
    [[nodiscard]] QRect cellPlace(int row, int column) const;
    /// The row under a point of the grid; noRow beside all rows.
    [[nodiscard]] int rowAt(QPoint place) const;

    // --- dragging

    /// Called from beforeMouseDown: moving the mouse with the button down drags the current row.
    void startRowDrag() { m_dragArmed = true; }
    /// The grid that a row is being dragged from; none when the drag brings something else.
    [[nodiscard]] static Grid* draggedFrom(const QDropEvent* event);

    /// What is on the screen, open rows and shown columns only.
    [[nodiscard]] GridContent content() const;

Q_SIGNALS:
    /// Before the grid acts on a mouse button; `refuse` makes it ignore the button.
    void beforeMouseDown(QMouseEvent* event, bool& refuse);
    /// Before the grid acts on a key; event->text() is the character typed. `refuse` makes the grid ignore
    /// the key: to be set for letters that are commands, or the grid goes to the next row that begins with
    /// them.
    void keyDown(QKeyEvent* event, bool& refuse);
    /// The left button, or the space bar.
    void cellClicked(int row, int column);
    /// A double-click, or Enter where there is nothing to edit.
    void cellDoubleClicked(int row, int column);
    /// The right button, or the menu key, at a place on the screen.
    void menuWanted(int row, int column, QPoint place);
    /// The user is on another row. While a key is held down, only the row it stops at is told.
    void currentRowChanged(int row, Grid::By by);

    /// An edit is about to start: the place to set its list.
    void beforeEdit(int row, int column, bool& refuse);
    /// The editor is about to open.
    void startEdit(int row, int column, bool& refuse);
    /// What stands in the editor has changed by a key.
    void typing(int row, int column);
    /// Follows every edit that was not refused, also one that changed nothing.
    void afterEdit(int row, int column);
    /// After that, when the user ended the edit with Enter.
    void entered(int row, int column);

    void rowOpened(int row, bool open);
    void columnResized(int column);

    /// Files from outside, in their order, on a row or noRow; paths are system paths.
    void filesDropped(const QStringList& paths, int row);
    /// The current row of a grid, perhaps this one, on a row or noRow.
    void rowDropped(Grid* from, int row);

public:
    void keyboardSearch(const QString& typed) override;
    [[nodiscard]] int sizeHintForColumn(int column) const override;

protected:
    /// What has been typed was not taken, and the person has been told.
    void setRefused();
    void closeEditor(QWidget* editor, QAbstractItemDelegate::EndEditHint hint) override;
    [[nodiscard]] QModelIndex moveCursor(CursorAction action, Qt::KeyboardModifiers modifiers) override;
    [[nodiscard]] QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                                       const QEvent* event) const override;
    void paintEvent(QPaintEvent* event) override;
    void scrollContentsBy(int dx, int dy) override;
    void changeEvent(QEvent* event) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void inputMethodEvent(QInputMethodEvent* event) override;
    void keyReleaseEvent(QKeyEvent* event) override;
    void dragEnterEvent(QDragEnterEvent* event) override;
    void dragMoveEvent(QDragMoveEvent* event) override;
    void dragLeaveEvent(QDragLeaveEvent* event) override;
    void dropEvent(QDropEvent* event) override;

private:
    // The rows of the base class are those on the screen, counted otherwise: not for use from outside.
    using QTableView::isRowHidden;
    using QTableView::model;
    using QTableView::selectRow;
    using QTableView::setItemDelegate;
    using QTableView::setModel;
    using QTableView::setRowHidden;
    using QTableView::setSortingEnabled;

    /// Runs what the base class does with the user's event, and tells where the user came from and to.
    void moveByUser(By by, const std::function<void()>& event, bool later = false);
    void tellRow(By by);
    bool beginEdit(QKeyEvent* typed);
    void forgetEdit();
    void editBeside(bool onwards);
    bool openByUser(int row, bool open);
    [[nodiscard]] bool onOpener(QPoint place) const;
    bool outlineKey(const QKeyEvent& event);
    void clickCell(int row, int column);
    void dragRow();
    [[nodiscard]] bool keysHaveNoCell() const;
    [[nodiscard]] int textColumn(int shown) const;
    [[nodiscard]] bool isSearching() const;
    [[nodiscard]] int findShown(const QString& typed, int first, int column) const;
    [[nodiscard]] bool goesOnSearching(const QString& typed) const;
    [[nodiscard]] bool takesDrop(const QDropEvent& event) const;
    void markDrop(int row);
    void headingPressed(int column);
    /// Does something that may hide the current row; then the one it belongs to becomes current.
    template <typename Change>
    void keepCurrent(Change change);
    template <typename Change>
    void changeLook(const GridCells& cells, Change change);
    int insertRow(std::unique_ptr<GridRow> added, int row);
    void tellChanged(int row, int first, int last);
    void applyHeights(int firstShown, int lastShown);
    void fitWrapped();
    void fitWrappedSoon();
    void setUsualHeight();
    [[nodiscard]] bool isCell(int row, int column) const;
    [[nodiscard]] int position(int row) const { return row - m_firstRow; }

    GridModel* m_model;
    std::unique_ptr<GridLayout> m_layout;
    GridDelegate* m_delegate;
    GridHeading* m_heading;
    QString m_tag;
    QString m_format;
    QStringList m_comboList;
    QPixmap m_background;
    QString m_hint;
    QPointer<QWidget> m_editor;
    QPersistentModelIndex m_edited;
    QPersistentModelIndex m_pressedCell;
    QPoint m_pressed;
    QElapsedTimer m_typing;
    QString m_typed;                ///< to find a row by
    QPersistentModelIndex m_found;  ///< the cell that this has led to
    int m_firstRow = 1;
    int m_minimumHeight = 0;
    int m_edits = 0;  ///< edits begun, to see whether a handler began one
    bool m_editable = false;
    bool m_sortable = false;
    bool m_dateList = false;
    bool m_refused = false;  ///< an entry, just now
    bool m_dragArmed = false;
    bool m_buttonTaken = false;  ///< the button that is down is no click on a cell
    bool m_rowUntold = false;    ///< a held key moved on, and currentRowChanged is still to come
    bool m_ownHeights = false;   ///< some row has a height of its own
    bool m_fitting = false;      ///< wrapped rows are about to be fitted
};

/// Holds back painting while it lives, for a load that lets events run.
class GridPause {
public:
    explicit GridPause(Grid& grid) : m_grid(&grid), m_before(grid.updatesEnabled()) {
        grid.setUpdatesEnabled(false);
    }
    ~GridPause() {
        if (m_grid) m_grid->setUpdatesEnabled(m_before);
    }
    GridPause(const GridPause&) = delete;
    GridPause& operator=(const GridPause&) = delete;

private:
    QPointer<Grid> m_grid;
    bool m_before;
};
