#pragma once

#include "desktop/windows/desk_panel.h"

class Folfound;

/// Parts on the desktop window: their desk, their tab of the information panel, and their commands. It goes
/// with the window.
class DesktopParts : public QObject, public OtherDesk {
public:
    explicit DesktopParts(Folfound& desktop);

    void load(Grid& grid) override;
    void select(const Grid& grid, int row) override;
    void saveTick(const Grid& grid, int row, bool ticked) override;
    [[nodiscard]] QString openCommand() const override;
    [[nodiscard]] QString hint() const override {
        return "To list parts here, open the Query tab, fill in what you know and press Search.";
    }

    void partSaved(const QString& partNo);

private:
    void addTools();
    void choosePart(const DocRecord& document);
    void createDetail();
    /// Shows a part's row as it is now, at the end of the list if it is new. Gives the row, or noRow.
    int refreshRow(const QString& partNo);

    Folfound& m_desktop;
};
