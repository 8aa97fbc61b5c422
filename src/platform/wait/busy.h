#pragma once

namespace waits {

/// The pointer shows that the program is busy, for as long as this lives. End it before asking anybody.
class Busy {
public:
    Busy();
    ~Busy();
    Busy(const Busy&) = delete;
    Busy& operator=(const Busy&) = delete;
};

}  // namespace waits
