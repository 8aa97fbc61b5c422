#pragma once

#include "foundation/doc_key.h"

/// What the life cycle needs of the equipment register (see foundation/provided.h).
class PlacedItems {
public:
    virtual ~PlacedItems() = default;
    /// Puts the items of one drawing on another. Failures are thrown.
    virtual void move(const DocKey& from, const DocKey& to) = 0;
};

/// Once a drawing has got another number, or a new revision has taken its place, its equipment items go
/// along. A failure is reported, and they then stay where they are.
void itemsFollow(const DocKey& from, const DocKey& to);
/// A drawing that is gone has none: the next one of its number must not inherit them.
void itemsLeave(const DocKey& deleted);
