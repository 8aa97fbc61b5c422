#pragma once

#include <functional>

#include "desktop/outline.h"

/// Loads a tray of documents (0 to 3) in the order of their numbers, and below each document what the
/// Subitems menu asks for. Rows come some hundred at a time, and window events run in between:
///
///     grid.clearRows();
///     const GridPause pause(grid);
///     LoadDesktop(desk, columns, outlines, subitems, [&](const QList<TrayRow>& rows) { ... });
///
/// A long tray is asked about first, and glbInterrupt makes the load ask whether to stop. The status line
/// shows how far it is; as long as there is none, the please-wait window does. glb_blnBusy is set meanwhile:
/// whoever finds it set must not start another load.
///
/// Documents that their registers don't have any more leave the tray, see replaceGone(). One whose register
/// can't be read stays there, unseen.
///
/// False when the person cancelled, and nothing was loaded.
bool LoadDesktop(int desk, const DeskColumns& columns, const Outlines& outlines, const Subitems& subitems,
                 const std::function<void(const QList<TrayRow>&)>& add);

/// Takes documents off a tray that their registers don't have any more. People keep the drawings of a job
/// there: where a colleague has replaced one, the revision that is in force now takes its place, unticked,
/// since nobody has chosen that one yet. Whoever had ticked the other one is told. Gives those that have
/// come, by the order of what is gone.
QList<std::optional<DocKey>> replaceGone(int desk, const QList<DocKey>& gone);
