#pragma once

/// What the finds by number do while the desk of equipment items is shown (see foundation/provided.h).
class ItemFinder {
public:
    virtual ~ItemFinder() = default;
    /// Asks for a number, and says whether the desk has changed.
    virtual bool quickFind() = 0;
};
