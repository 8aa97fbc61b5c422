#pragma once

#include "foundation/doc_key.h"
#include "register/doc_record.h"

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
/// The same for a revision that has come in force after the one before it was archived by hand.
void itemsFollowFromArchive(const DocRecord& inForce);
/// A drawing that is gone has none: the next one of its number must not inherit them. Those of a revision go
/// back to the one before, if the archive has that.
void itemsLeave(const DocRecord& deleted);
