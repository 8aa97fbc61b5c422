#pragma once

/// The check-in window, for the session in the working set and its document glb_SessionDoc. Returns when it
/// is closed. A session that only viewed ends without it. Behind the windows of other programs it takes no
/// keys, and comes to the front when the person goes to Vellumark.
void ShowCheckInWindow(bool behind = false);

extern bool glb_blnFollevelOpen;
