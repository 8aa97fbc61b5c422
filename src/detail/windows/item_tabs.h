#pragma once

#include "foundation/doc_key.h"

class Grid;
class QWidget;

/// What the equipment register shows in the detail panel. Its two tabs are there only when this is provided.
class ItemTabs {
public:
    struct Item {
        QString number, description;
    };

    virtual ~ItemTabs() = default;
    [[nodiscard]] virtual Item currentItem() const = 0;

    // Each gives an emptied grid its headings and rows.
    virtual void LoadItemHistory(Grid& grid) = 0;
    virtual void LoadDrawingItems(Grid& grid, const DocKey& drawing) = 0;
    virtual void LoadScheduleGrid(Grid& grid) = 0;

    /// The fields in which a schedule is edited, hidden at first. The inspection tab owns them.
    [[nodiscard]] virtual QWidget* makeScheduleFrame() = 0;
    /// A button of the two tabs' tool bars (ITEMADD, NEWSCHED, ...), with the grid of its tab. What it
    /// changes it shows there itself.
    virtual void run(const QString& key, Grid& grid) = 0;
};
