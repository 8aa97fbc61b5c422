#pragma once

inline bool glb_blnWorkFlowOpen = false;  ///< the workflow window is loaded
