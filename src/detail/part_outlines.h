#pragma once

#include "desktop/outline.h"

/// Lets rows of the desk open out into the documents of their parts, and into those that use their own part.
void addPartOutlines(Outlines& outlines);
