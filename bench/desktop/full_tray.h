#pragma once

#include "desktop/tray_loader.h"
#include "platform/database/register.h"
#include "support/data_set.h"

/// A tray of 25,000 documents out of a register of 100,000, twice: in a data set of ours, and in two
/// databases as the bare library would have them, one attached to the other.
class FullTray {
public:
    static constexpr int documents = 25'000;

    FullTray();
    ~FullTray();
    FullTray(const FullTray&) = delete;
    FullTray& operator=(const FullTray&) = delete;

    /// Loads the tray as the desktop does.
    void load(const std::function<void(const QList<TrayRow>&)>& add, const Subitems& subitems = {}) const;
    /// One statement that joins the same rows and reads the same columns. Gives the number of rows.
    int read(const std::function<void(const Bare&)>& add) const;

private:
    TestDataSet m_data;

public:
    const DeskColumns columns = LoadTitleGridKeys("DRAW", "DRAWING");

private:
    QTemporaryDir m_folder;
    sqlite3* m_bare = nullptr;
};
