#pragma once

namespace waits {

/// The pointer shows that the program is busy, for as long as this lives.
class Busy {
public:
    Busy();
    ~Busy();
    Busy(const Busy&) = delete;
    Busy& operator=(const Busy&) = delete;
};

/// The ordinary pointer, whatever it was before: people are asked something, or work in another window.
class Idle {
public:
    Idle();
    ~Idle();
    Idle(const Idle&) = delete;
    Idle& operator=(const Idle&) = delete;

private:
    bool m_wasBusy;
};

}  // namespace waits
