#include "config/windows/property_grid.h"

#include <gtest/gtest.h>

#include <QApplication>
#include <QFocusEvent>
#include <QLineEdit>
#include <QTest>

#include "support/scripted_person.h"

namespace {

/// What a person's keys go to: the open cell, or the grid.
void type(PropertyGrid& grid, const QString& text, Qt::Key last) {
    const auto place = [&] {
        for (auto* editor : grid.viewport()->findChildren<QLineEdit*>())
            if (editor->isVisible()) return static_cast<QWidget*>(editor);
        return static_cast<QWidget*>(&grid);
    };
    for (const QChar letter : text) QTest::keyClick(place(), letter.toLatin1());
    QTest::keyClick(place(), last);
    QCoreApplication::processEvents();  // the editor looks at the key first
}

QStringList valuesOf(const PropertyGrid& grid) {
    QStringList values;
    for (const Property& property : grid.properties()) values += property.value;
    return values;
}

}  // namespace

TEST(PropertyGrid, WhoFillsItInByEnterLosesNothing) {
    ScriptedPerson person;
    PropertyGrid grid("GridDetails");
    const PropertySheet sheet{{.key = "TITLE", .label = "Title"},
                              {.key = "DWGNO", .label = "Document No.", .value = "A-1", .locked = true},
                              {.key = "ISSDATE", .label = "Date", .type = "DATE"},
                              {.key = "SIZE", .label = "Size", .length = 4},
                              {.key = "DB", .label = "Register", .value = "MAIN", .locked = true}};
    grid.setProperties(sheet);
    grid.show();
    QFocusEvent byKey(QEvent::FocusIn, Qt::TabFocusReason);
    QApplication::sendEvent(&grid, &byKey);
    type(grid, "At once", Qt::Key_Return);
    EXPECT_EQ(valuesOf(grid).first(), "At once");
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Tab}) {
        grid.setProperties(sheet);
        type(grid, {}, Qt::Key_Home);  // from a label, too
        type(grid, "First name", key);
        type(grid, "5-3-2026", key);
        type(grid, "too long", key);
        EXPECT_EQ(person.messages.size(), 1);
        person.messages.clear();
        type(grid, "A4", key);  // corrected where it was refused
        type(grid, "More words", Qt::Key_Up);
        EXPECT_EQ(valuesOf(grid), QStringList({"First name", "A-1", "5-3-2026", "A4", "MAIN"})) << key;
    }
    // It can still be changed by who goes there.
    grid.setCurrentCell(3, PropertyGrid::Value);
    type(grid, "A3", Qt::Key_Return);
    type(grid, {}, Qt::Key_F2);
    type(grid, "A2", Qt::Key_Return);
    EXPECT_EQ(valuesOf(grid).at(3), "A2");
}

TEST(PropertyGrid, TakesEntriesThatHaveABarAsAWhole) {
    PropertyGrid grid("GridDetails");
    grid.setProperties({{.key = "CUSTOMER", .label = "Client", .choices = [] {
                             return QStringList{"Harbour", "Oakes | Marsh"};
                         }}});
    grid.show();
    grid.setCurrentCell(0, PropertyGrid::Value);
    type(grid, "Oak", Qt::Key_Return);
    EXPECT_EQ(valuesOf(grid), QStringList("Oakes | Marsh"));
}

TEST(PropertyGrid, OutlivesABoxThatTypingBringsUp) {
    PropertyGrid grid("GridDetails");
    grid.setProperties({{.key = "TITLE", .label = "Title"}});
    grid.show();
    grid.setCurrentCell(0, PropertyGrid::Value);
    int boxes = 0;
    QObject::connect(&grid, &Grid::typing, &grid, [&] {
        if (!grid.typedText()) return;
        ++boxes;
        grid.commitEdit();  // as when the box takes the focus
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    });
    QTest::keyClick(&grid, Qt::Key_7);
    QCoreApplication::processEvents();
    EXPECT_EQ(boxes, 1);
    EXPECT_EQ(valuesOf(grid), QStringList("7"));
}
