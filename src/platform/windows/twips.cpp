// The windows of the platform are a library of their own, on top of the rules.
#include "platform/windows/twips.h"
