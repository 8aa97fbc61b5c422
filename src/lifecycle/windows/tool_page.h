#pragma once

#include "platform/windows/tool_bar.h"

class Banner;
class Form;
class QVBoxLayout;
class StatusPanel;

/// The frame that the windows of revisions, properties and batches share.

/// Puts a tool bar at the top of a window, with the given caption beside each picture.
ToolBar* addCaptionedTools(Form& window, const QString& name, const std::vector<ToolItem>& items);

/// Gives a window a page under a banner, and returns the page's rows.
QVBoxLayout* addBannerPage(Form& window, Banner* banner);

/// Gives a window a status bar of one panel.
StatusPanel* addMessagePanel(Form& window);

/// Escape presses that button.
void leaveByEscape(Form& window, Entry& button);

/// Asks before a window is closed on what has been entered but not stored.
[[nodiscard]] bool mayDiscardEntries();
