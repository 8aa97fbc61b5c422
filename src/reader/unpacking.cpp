#include "reader/unpacking.h"

#include <string_view>

Unpacking::Unpacking(const Patience& patience) : Pipeline("unpacking", nullptr), m_patience(patience) {
    inflateInit(&m_stream);
}

Unpacking::~Unpacking() {
    inflateEnd(&m_stream);
}

void Unpacking::write(const unsigned char* bytes, size_t size) {
    m_stream.next_in = const_cast<unsigned char*>(bytes);
    m_stream.avail_in = uInt(size);
    while (m_state == Z_OK && !m_patience.ended()) {
        m_stream.next_out = m_room.data();
        m_stream.avail_out = uInt(m_room.size());
        m_state = inflate(&m_stream, Z_NO_FLUSH);
        constexpr int atItsEnd = 128;
        if (m_state == Z_OK) m_blockEnded = m_stream.data_type & atItsEnd;
    }
    if (m_state == Z_BUF_ERROR) m_state = Z_OK;  // it waits for more
}

bool Unpacking::failed() {
    if (m_state != Z_OK) return m_state != Z_STREAM_END;
    // Some programs end between two blocks, and never say that it was the last one.
    if (m_stream.total_in == 0 || m_blockEnded || m_patience.ended()) return false;
    // Some programs leave out the sum. It is asked for only when all the rest is there.
    constexpr std::array<unsigned char, 4> sum{};
    write(sum.data(), sum.size());
    return !m_stream.msg || std::string_view(m_stream.msg) != "incorrect data check";
}
