#include "config/interface_layout.h"

#include "foundation/db_access.h"

std::optional<InterfaceLayout> readInterfaceLayout(const QString& name) {
    const BorrowedTable layouts("INTERFACE", "CRVDB");
    auto row = layouts->read("SELECT * FROM " + layouts.quoted() + " WHERE [NAME] = ?", {name});
    if (!row.next()) return {};
    InterfaceLayout layout{row.text(u"Style").trimmed(), {}, {}};
    for (int i = 0; i <= 9; ++i) {
        const QString number = QString::number(i);
        layout.keys.append(row.text(QString("Col" + number)).trimmed());
        layout.headings.append(row.text(QString("Collabel" + number)).trimmed());
    }
    return layout;
}

QList<LayoutColumn> documentColumns(const std::optional<InterfaceLayout>& layout) {
    QList<LayoutColumn> columns(10);
    for (int i = 1; layout && i <= 9; ++i) {
        if (layout->headings[i] == "NONE") return columns.first(i - 1);
        columns[i - 1] = {layout->keys[i], layout->headings[i]};
    }
    return columns;
}
