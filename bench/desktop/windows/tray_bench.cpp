#include <malloc.h>

#include <QCoreApplication>

#include "bench.h"
#include "desktop/full_tray.h"
#include "desktop/windows/app_icons.h"
#include "desktop/windows/desk_grid.h"

namespace {

/// The desktop's list, filled as the desk panel does it.
struct List {
    explicit List(const FullTray& tray, const Subitems& subitems = {}) {
        grid.resize(900, 600);
        grid.setColumns(tray.columns, LoadAppsIconsAll());
        grid.show();
        tray.load([&](const QList<TrayRow>& rows) { grid.add(rows); }, subitems);
        grid.openToLevel(1);
        grid.fit();
        QCoreApplication::processEvents();
        if (grid.rowCount() <= FullTray::documents) throw std::runtime_error("documents were lost");
    }
    DeskGrid grid;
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
