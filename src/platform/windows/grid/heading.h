#pragma once

#include <QHeaderView>

#include "platform/windows/grid/model.h"

/// The heading row of a grid.
class GridHeading : public QHeaderView {
    Q_OBJECT

public:
    GridHeading(GridModel& model, QWidget* parent);

Q_SIGNALS:
    void resizedByUser(int column);

protected:
    void paintEvent(QPaintEvent* event) override;
    void paintSection(QPainter* painter, const QRect& area, int column) const override;
    [[nodiscard]] QSize sectionSizeFromContents(int column) const override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    [[nodiscard]] QColor ground() const;

    GridModel& m_model;
    bool m_pressed = false;
    int m_resized = -1;
};
