#pragma once

/// The check-in window, for the session in the working set and its document glb_SessionDoc. Returns when it
/// is closed. A session that only viewed ends without it.
void ShowCheckInWindow();

extern bool glb_blnFollevelOpen;
