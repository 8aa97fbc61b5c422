#include "register/state.h"

DocRecord glb_CurrentDoc;
DocRecord glb_SessionDoc;
