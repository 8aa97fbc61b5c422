#pragma once

/// The windows of the large viewer, as far as they are open (see foundation/provided.h).
class ViewerWindows {
public:
    virtual ~ViewerWindows() = default;
    /// Closes every file in them. The windows stay.
    virtual void empty() = 0;
};
