#pragma once

/// What the desktop window tells the rest of the program about itself.

extern bool glb_blnDesktopOpen;  ///< the window is up; start-up waits on it
extern bool glb_blnClosing;      ///< the person is leaving, or being asked whether to
extern bool glb_blnBusy;         ///< a list is being loaded
extern bool glb_blnMailWaiting;  ///< the last mail poll found a message for the user
extern bool glbInterrupt;        ///< the person asked a long load to stop
/// The person was asked just now whether a long list shall be cut, and wants it whole: its load asks no more.
extern bool glb_blnWholeList;
