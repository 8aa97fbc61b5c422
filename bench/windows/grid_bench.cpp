#include <QCoreApplication>
#include <QScrollBar>
#include <QStandardItemModel>
#include <QTableView>

#include "bench.h"
#include "platform/windows/grid.h"

namespace {

constexpr int columns = 10;

const QStringList& cells(int rows) {
    static QStringList texts;
    while (texts.size() < static_cast<qsizetype>(rows) * columns) {
        const qsizetype row = texts.size() / columns;
        for (const char* text : {"MAIN", "P-%1", "01", "General arrangement of pump house %1", "C", "ISSUED",
                                 "PROJECT %1", "ENGINEER", "14-03-2004", ".DWG"})
            texts.append(QString(text).replace("%1", QString::number(row)));
    }
    return texts;
}

/// A bare item model under a table view of the toolkit.
struct BareTable {
    explicit BareTable(int rows) {
        view.resize(900, 600);
        view.setModel(&model);
        view.show();
        const QStringList& texts = cells(rows);
        for (int row = 0; row < rows; ++row) {
            QList<QStandardItem*> items;
            for (int column = 0; column < columns; ++column)
                items.append(new QStandardItem(texts[row * columns + column]));
            model.appendRow(items);
        }
        QCoreApplication::processEvents();
    }
    QStandardItemModel model;
    QTableView view;
};

/// The grid, filled as a loader fills it: row by row, with a colour here and there.
struct FilledGrid {
    explicit FilledGrid(int rows) {
        grid.resize(900, 600);
        grid.setFormatText("Data|Doc No|Sht|Title|Rev|Status|Project|Drawn By|Date|Ext");
        grid.show();
        const QStringList& texts = cells(rows);
        for (int row = 0; row < rows; ++row) {
            const int number = grid.addRow(texts.mid(row * columns, columns).join(u'\t'));
            if (row % 10 == 0) grid.setBackColour(number, QColor(210, 235, 255));
        }
        QCoreApplication::processEvents();
    }
    Grid grid{"Titlegrid"};
};

void scroll(QAbstractScrollArea& list) {
    QScrollBar& bar = *list.verticalScrollBar();
    for (int step = 0; step < 200; ++step) {
        bar.setValue(bar.maximum() / 200 * step + step % 7);
        QCoreApplication::processEvents();
    }
}

}  // namespace

BENCH("Grid: filling 25,000 rows of ten columns, against a bare table", 2) {
    cells(25'000);
    return bench::ratio([] { FilledGrid(25'000); }, [] { BareTable(25'000); });
}

BENCH("Grid: scrolling through 100,000 rows, against a bare table", 1.5) {
    FilledGrid ours(100'000);
    BareTable bare(100'000);
    return bench::ratio([&] { scroll(ours.grid); }, [&] { scroll(bare.view); });
}

BENCH("Grid: sorting 100,000 rows, against a bare table", 1.5) {
    FilledGrid ours(100'000);
    BareTable bare(100'000);
    int turn = 0;
    return bench::ratio([&] { ours.grid.sort(++turn % 2 ? 3 : 1); },
                        [&] { bare.model.sort(turn % 2 ? 1 : 3); });
}
