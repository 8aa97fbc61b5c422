#pragma once

#include <QStyledItemDelegate>

#include "platform/windows/grid/layout.h"
#include "platform/windows/grid/model.h"

class Grid;

/// Paints the cells of a grid and makes their editors.
class GridDelegate : public QStyledItemDelegate {
    Q_OBJECT

public:
    GridDelegate(Grid& grid, GridModel& model, GridLayout& layout);

    void paint(QPainter* painter, const QStyleOptionViewItem& option,
               const QModelIndex& index) const override;
    /// The part of a row beyond the last column.
    void paintRest(QPainter& painter, const QRect& area, int shownRow) const;
    bool helpEvent(QHelpEvent* event, QAbstractItemView* view, const QStyleOptionViewItem& option,
                   const QModelIndex& index) override;

    QWidget* createEditor(QWidget* parent, const QStyleOptionViewItem& option,
                          const QModelIndex& index) const override;
    void setEditorData(QWidget* editor, const QModelIndex& index) const override;
    void setModelData(QWidget* editor, QAbstractItemModel* model, const QModelIndex& index) const override;
    void updateEditorGeometry(QWidget* editor, const QStyleOptionViewItem& option,
                              const QModelIndex& index) const override;
    /// Ticks are the grid's own business: it asks first whether the cell may be changed.
    bool editorEvent(QEvent*, QAbstractItemModel*, const QStyleOptionViewItem&, const QModelIndex&) override {
        return false;
    }

    /// The keys of an editor.
    bool eventFilter(QObject* editor, QEvent* event) override;

    bool hasBackground = false;
    int lineAfter = -1;  ///< the column
    int dropRow = -1;    ///< the shown row that something is dragged over

private:
    /// Paints what lies under a cell's content, and gives its colour.
    QColor paintGround(QPainter& painter, const QRect& area, QRgb back, bool chosen,
                       const QPalette& theme) const;
    void paintBranches(QPainter& painter, const QRect& cell, const GridRow& row, const QColor& colour) const;
    void paintDropMark(QPainter& painter, const QRect& area) const;
    void paintText(QPainter& painter, const QRect& place, const GridRow& row, int column,
                   const GridLook& look, const QColor& ink) const;

    Grid& m_grid;
    GridModel& m_model;
    GridLayout& m_layout;
};
