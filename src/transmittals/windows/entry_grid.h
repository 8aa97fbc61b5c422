#pragma once

#include <QHash>

#include "platform/windows/grid.h"

class FrmTrans;
class OutboundTransmittal;

/// The documents of the transmittal that is being edited, one a row, with their pop-up menus.
class EntryGrid : public Grid {
public:
    enum Column {
        Id,
        Number,
        Sheet,
        Source,
        Rev,
        Title,
        Copies,
        Doctype,
        Comment,
        Actioned,
        Format,
        Method,
        Compress
    };

    EntryGrid(FrmTrans& centre, OutboundTransmittal& transmittal);

    void showEntries();
    /// Whether the person may know of all its documents. A colleague may have sent others, too.
    [[nodiscard]] bool showsAll() const;
    /// Asks first.
    void subRemoveTransEntry();

private:
    void lookUpNew();
    /// Of the current row; -1 when there is none or the transmittal is locked.
    [[nodiscard]] int editableEntry() const;
    void addMenus();
    void showMenu(int row, int column, QPoint place);
    void askForValue();
    void addApplicant();
    void takeEdit(int row, int column);

    FrmTrans& m_centre;
    OutboundTransmittal& m_transmittal;
    QHash<QString, bool> m_known;  ///< the documents that have been shown, and whether he may know of them
};
