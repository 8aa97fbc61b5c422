#pragma once

#include <functional>

#include "desktop/desk_rows.h"
#include "desktop/outline.h"

/// Loads a tray of documents (0 to 3): in the order of their numbers, below each document what the ticks of
/// the Subitems menu ask for. Rows come some hundred at a time, and window events run in between; glb_blnBusy
/// is set meanwhile.
///
///     grid.clearRows();
///     const GridPause pause(grid);
///     LoadDesktop(glb_IntCurrentDesktop, columns, outlines, subitems, [&](const QList<TrayRow>& rows) { ...
///     });
///
/// A long tray is asked about first, and glbInterrupt makes the load ask whether to stop. The status line
/// shows how far it is; before the window has one, the please-wait window does. A document that its register
/// doesn't have any more leaves the tray; one whose register can't be read stays there unseen.
///
/// False when the person cancelled: there are no rows then.
bool LoadDesktop(int desk, const DeskColumns& columns, const Outlines& outlines, const Subitems& subitems,
                 const std::function<void(const QList<TrayRow>&)>& add);
