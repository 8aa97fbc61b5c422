#pragma once

#include <QAbstractTableModel>
#include <memory>
#include <vector>

#include "platform/windows/grid/row.h"
#include "platform/windows/pictures.h"

/// The rows and columns of a grid. It holds every row by its position; views see those that are shown, so a
/// closed outline row hides what belongs to it from the screen and from a screen reader alike.
class GridModel : public QAbstractTableModel {
    Q_OBJECT

public:
    enum class Kind { Text, Date, Boolean, Money };

    struct Column {
        QString key;
        QString heading;
        QString toolTip;
        QIcon headingPicture;
        PictureList pictures;
        Qt::Alignment alignment = Qt::AlignLeft | Qt::AlignVCenter;
        Kind kind = Kind::Text;
        bool hidden = false;
        bool wraps = false;
    };
    using Rows = std::vector<std::unique_ptr<GridRow>>;

    using QAbstractTableModel::QAbstractTableModel;

    [[nodiscard]] int count() const { return static_cast<int>(m_rows.size()); }
    [[nodiscard]] GridRow& row(int position) { return *m_rows[static_cast<std::size_t>(position)]; }
    [[nodiscard]] const GridRow& row(int position) const {
        return *m_rows[static_cast<std::size_t>(position)];
    }
    [[nodiscard]] Column& column(int column) { return m_columns[static_cast<std::size_t>(column)]; }
    [[nodiscard]] const Column& column(int column) const {
        return m_columns[static_cast<std::size_t>(column)];
    }

    void insert(int at, Rows rows);
    void remove(int first, int count);
    void setColumns(int count);
    void sort(int column, Qt::SortOrder order) override;

    void setLevel(int position, int level);
    void setOpen(int position, bool open);
    void openToLevel(int level);
    /// Whether any row belongs to another.
    [[nodiscard]] bool hasOutline() const;

    /// From a shown row's index to its position and back; an invalid index for a row that isn't shown.
    [[nodiscard]] int positionOf(const QModelIndex& index) const;
    [[nodiscard]] QModelIndex indexOf(int position, int column) const;
    [[nodiscard]] const GridRow& shownRow(int shown) const {
        return m_hiding ? *m_shown[static_cast<std::size_t>(shown)] : row(shown);
    }

    [[nodiscard]] GridTick tick(const GridRow& row, int column) const;
    void setTick(int position, int column, GridTick tick);
    /// The text as the screen shows it: money with its sign, nothing where a picture stands for a number.
    [[nodiscard]] QString shownText(const GridRow& row, int column) const;
    /// The number in the column's list of the picture that the text stands for; 0 when it stands for none.
    [[nodiscard]] int listedPicture(const GridRow& row, int column) const;
    [[nodiscard]] QIcon picture(const GridRow& row, int column) const;
    [[nodiscard]] QString pictureName(const GridRow& row, int column) const;

    [[nodiscard]] int rowCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] int columnCount(const QModelIndex& parent = {}) const override;
    [[nodiscard]] QVariant data(const QModelIndex& index, int role) const override;
    [[nodiscard]] QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    [[nodiscard]] Qt::ItemFlags flags(const QModelIndex& index) const override;

    int outlineColumn = 0;

private:
    /// Works out who belongs to whom.
    void settle() const;
    /// Brings what views see in line with which rows are open.
    void showAndHide();
    void hideUnwanted();
    void showWanted();
    [[nodiscard]] int changesInSight() const;

    Rows m_rows;
    std::vector<Column> m_columns;
    std::vector<GridRow*> m_shown;  ///< used only while something is hidden
    bool m_hiding = false;          ///< some row is closed, and others below it are out of sight
    mutable bool m_settled = true;
    mutable bool m_outline = false;
};
