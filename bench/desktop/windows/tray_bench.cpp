#include <malloc.h>

#include <QCoreApplication>

#include "bench.h"
#include "desktop/full_tray.h"
#include "platform/windows/grid.h"

namespace {

/// The desktop's list, filled from the tray.
struct List {
    explicit List(const FullTray& tray) {
        grid.resize(900, 600);
        grid.setFormatText(tray.columns.headings());
        grid.setColumnType(DeskColumns::Select, Grid::Type::Boolean);
        grid.show();
        tray.load([&](const QList<TrayRow>& rows) {
            QStringList texts;
            for (const TrayRow& row : rows) texts.append(row.texts);
            grid.addRows(texts);
        });
        grid.openToLevel(1);
        grid.fitColumns(DeskColumns::Configured);
        QCoreApplication::processEvents();
        if (grid.rowCount() != FullTray::documents + 1) throw std::runtime_error("documents were lost");
    }
    Grid grid{"Titlegrid"};
};

}  // namespace

BENCH("Desktop: loading a tray of 25,000 documents into the list, against the bare join", 3) {
    const FullTray tray;
    return bench::ratio([&] { List{tray}; },
                        [&] {
                            QStringList rows;
                            tray.read([&](const Bare& row) {
                                QString texts;
                                for (int column = 0; column < 15; ++column) texts += row.text(column) + '\t';
                                rows.append(texts);
                            });
                        });
}

#ifdef __GLIBC__
BENCH("Desktop: memory for a tray of 25,000 documents, in parts of 150 MB", 1) {
    const FullTray tray;
    const auto used = [] {
        const auto now = mallinfo2();
        return now.uordblks + now.hblkhd;
    };
    const auto before = used();
    const List list(tray);
    return double(used() - before) / 150e6;
}
#endif
