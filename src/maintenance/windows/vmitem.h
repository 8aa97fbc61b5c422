#pragma once

#include <QString>
#include <functional>

class QWidget;

/// The window in which one item is looked at, edited and inspected.

extern bool glb_blnVmitemOpen;
extern QString glb_strItemWindowNo;  ///< what stood last in the window's number box

struct ItemWindowRequest {
    /// What the window is opened for decides on which tab it opens, and which of the first three it offers.
    enum class For { Properties, Notes, Editing, NewItem, Inspection };
    /// Whether the caller waits until the window has been closed, and its own window with it.
    enum class Manner { Beside, Waiting, Blocking };

    QString number;
    For purpose = For::Properties;
    Manner manner = Manner::Blocking;
};

/// There is one such window: it takes the place of the one that is open, unless that holds entries which are
/// not saved yet. `changed` is called with an item's number whenever something of it has been stored. A
/// caller that waits learns whether the properties were saved.
bool openItemWindow(QWidget* owner, const ItemWindowRequest& request,
                    const std::function<void(const QString& item)>& changed);
