#pragma once

#include <QColor>

#include "desktop/columns.h"
#include "register/doc_record.h"

/// One row of the desktop's list, ready for the grid.
struct TrayRow {
    DocKey document;
    QString texts;            ///< as Grid::addRow() takes them, the tick in its column among them
    int level = 0;            ///< 0 for what lies in the tray; deeper rows belong to the one above
    QColor back{};            ///< none for what lies in the tray
    bool folder = false;      ///< holds other documents: the outline column shows the picture OPEN
    bool underlined = false;  ///< the register has its number and sheet more than once
    bool greyed = false;      ///< not for the program that started this one; the text is glb_lngGrey
    bool operator==(const TrayRow&) const = default;
};

/// A document that the list asked its register for.
struct ListedDocument {
    enum State {
        Found,
        Missing,  ///< the register was read and doesn't have it, or the person may not see it
        Unread    ///< the register couldn't be read: nothing is known
    };
    State state = Unread;
    DocRecord record{};  ///< what the columns need of it
    int matches = 0;     ///< rows that the register has for it
};

/// Reads documents of any registers as the columns need them, a few statements for all. One without a
/// register is looked for in each. A register that can't be read is reported once.
[[nodiscard]] QList<ListedDocument> ReadRdbForGrid(const QList<DocKey>& documents,
                                                   const DeskColumns& columns);

/// The rows of documents that were found.
struct RowWanted {
    const ListedDocument* document = nullptr;
    int level = 0;
    QColor back{};
    bool ticked = false;
};
[[nodiscard]] QList<TrayRow> deskRows(const QList<RowWanted>& wanted, const DeskColumns& columns);

/// The row of one document, as it is now.
[[nodiscard]] TrayRow deskRow(const DocRecord& document, const DeskColumns& columns, bool ticked);
