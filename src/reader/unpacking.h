#pragma once

#include <zlib.h>

#include <array>
#include <ctime>
#include <qpdf/Pipeline.hh>

/// What takes longer is given up: somebody waits for the next picture.
class Patience {
public:
    explicit Patience(double seconds = 1) : m_end(std::clock() + std::clock_t(seconds * CLOCKS_PER_SEC)) {}
    [[nodiscard]] bool ended() const { return std::clock() > m_end; }

private:
    const std::clock_t m_end;
};

/// Unpacks what is written to it, and compares it with the sum at its end: most damage shows only there.
class Unpacking : public Pipeline {
public:
    explicit Unpacking(const Patience& patience);
    Unpacking(const Unpacking&) = delete;
    Unpacking& operator=(const Unpacking&) = delete;
    ~Unpacking() override;

    void write(const unsigned char* bytes, size_t size) override;
    void finish() override {}
    /// Once all is written.
    [[nodiscard]] bool failed();

private:
    const Patience& m_patience;
    z_stream m_stream{};
    int m_state = Z_OK;
    bool m_blockEnded = false;
    std::array<unsigned char, 1 << 16> m_room;
};
