#pragma once

#include <gtest/gtest.h>

#include <QAccessible>
#include <QHeaderView>
#include <QStringList>
#include <QTest>

#include "platform/windows/form_input.h"
#include "platform/windows/grid.h"
#include "support/printing.h"

/// A grid on the screen, worked and read as a person does.
class GridTest : public testing::Test {
protected:
    void SetUp() override {
        FormInput::watch();  // as in every window
        grid.resize(600, 400);
        grid.show();
        grid.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&grid));
        grid.setFocus();
    }

    /// The rows that a screen reader finds, cells parted by "|".
    QStringList seen() {
        QAccessibleInterface* reader = QAccessible::queryAccessibleInterface(&grid);
        QAccessibleTableInterface* table = reader->tableInterface();
        QStringList rows;
        for (int row = 0; row < table->rowCount(); ++row) {
            QStringList cells;
            for (int column = 0; column < table->columnCount(); ++column)
                cells.append(table->cellAt(row, column)->text(QAccessible::Name));
            rows.append(cells.join(u'|'));
        }
        // Without a screen reader on this display nobody tells the interface of changes: the next one is new.
        QAccessible::deleteAccessibleInterface(QAccessible::uniqueId(reader));
        return rows;
    }
    QPoint middleOf(int row, int column) {
        return grid.viewport()->mapFromGlobal(grid.cellPlace(row, column).center());
    }
    void click(int row, int column, Qt::MouseButton button = Qt::LeftButton) {
        QTest::mouseClick(grid.viewport(), button, {}, middleOf(row, column));
    }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { QTest::keyClick(&grid, key, modifiers); }

    Grid grid{"grdTest"};
};
