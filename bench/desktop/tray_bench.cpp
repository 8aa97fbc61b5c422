#include "bench.h"
#include "desktop/full_tray.h"

BENCH("Desktop: loading a tray of 25,000 documents into rows, against the bare join", 3) {
    const FullTray tray;
    qsizetype ours = 0, bare = 0;
    const double ratio = bench::ratio(
        [&] {
            ours = 0;
            tray.load([&](const QList<TrayRow>& rows) { ours += rows.size(); });
        },
        [&] {
            QStringList rows;
            bare = tray.read([&](const Bare& row) {
                QString texts;
                for (int column = 0; column < 15; ++column) texts += row.text(column) + '\t';
                rows.append(texts);
            });
        });
    if (ours != FullTray::documents || bare != ours) throw std::runtime_error("documents were lost");
    return ratio;
}
