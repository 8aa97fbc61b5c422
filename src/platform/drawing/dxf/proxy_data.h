#pragma once

#include <QByteArrayView>
#include <QtEndian>
#include <bit>
#include <utility>

#include "platform/drawing/dxf/geometry.h"

/// What the drawing commands of foreign entities are stored with: bytes, packed bits, and places in space.
namespace drawing::dxf::proxy {

/// A command asks for more than there is, or for something unknown.
struct Unreadable {};

struct Vector {
    double x = 0, y = 0, z = 0;

    Vector operator*(double times) const { return {x * times, y * times, z * times}; }
    Vector operator+(const Vector& v) const { return {x + v.x, y + v.y, z + v.z}; }
    [[nodiscard]] Vector cross(const Vector& v) const {
        return {y * v.z - z * v.y, z * v.x - x * v.z, x * v.y - y * v.x};
    }
    [[nodiscard]] Vector unit() const { return *this * (1 / std::sqrt(x * x + y * y + z * z)); }
    [[nodiscard]] QPointF flat() const { return {x, y}; }
    /// The x axis of the plane that faces this way.
    [[nodiscard]] Vector across() const {
        constexpr double steep = 1.0 / 64;
        return (std::abs(x) < steep && std::abs(y) < steep ? Vector{0, 1, 0} : Vector{0, 0, 1})
            .cross(*this)
            .unit();
    }
};

/// Axes and an origin in space.
struct Frame {
    Vector x{1, 0, 0}, y{0, 1, 0}, z{0, 0, 1}, origin{};

    [[nodiscard]] Vector along(const Vector& v) const { return x * v.x + y * v.y + z * v.z; }
    [[nodiscard]] Vector at(const Vector& v) const { return along(v) + origin; }
    [[nodiscard]] Frame after(const Frame& first) const {
        return {along(first.x), along(first.y), along(first.z), at(first.origin)};
    }
    [[nodiscard]] Affine fromAbove() const { return {x.x, x.y, y.x, y.y, origin.x, origin.y}; }
};

class Bytes {
public:
    explicit Bytes(QByteArrayView bytes) : m_left(bytes) {}

    [[nodiscard]] qsizetype left() const { return m_left.size(); }
    QByteArrayView take(qint64 count) {
        if (count < 0 || count > left()) throw Unreadable();
        return std::exchange(m_left, m_left.sliced(count)).first(count);
    }
    qint32 whole() { return qFromLittleEndian<qint32>(take(4).data()); }
    double real() { return qFromLittleEndian<double>(take(8).data()); }
    Vector vector() { return {real(), real(), real()}; }
    Vector normal() {
        const Vector read = vector();
        return read.x == 0 && read.y == 0 && read.z == 0 ? Vector{0, 0, 1} : read.unit();
    }
    /// Up to a letter that is zero; it is filled up to a multiple of four bytes.
    QByteArrayView text(qsizetype letter) {
        const QByteArrayView all = m_left;
        qsizetype size = 0;
        while (take(letter) != QByteArrayView("\0\0", letter)) size += letter;
        take(qMin(left(), (4 - (size + letter) % 4) % 4));
        return all.first(size);
    }

private:
    QByteArrayView m_left;
};

/// Numbers that are packed bit by bit: two bits say how each is stored.
class Bits {
public:
    explicit Bits(QByteArrayView bytes) : m_bytes(bytes) {}

    quint64 whole(int bytes) {
        const uint form = bits(2);
        return form == 0 ? plain(bytes) : form == 1 ? plain(1) : form == 2 ? 0 : 256;
    }
    double real() {
        const uint form = bits(2);
        return form == 0 ? plainReal() : form == 1 ? 1 : 0;
    }
    double plainReal() { return std::bit_cast<double>(plain(8)); }
    /// Only the bytes that differ from those of another number are stored.
    double realNear(double other) {
        const uint form = bits(2);
        if (form == 3) return plainReal();
        auto number = std::bit_cast<quint64>(other);
        if (form == 2) number = (number & ~0xFFFF00000000ull) | plain(2) << 32;
        if (form != 0) number = (number & ~0xFFFFFFFFull) | plain(4);
        return std::bit_cast<double>(number);
    }

private:
    uint bits(int count) {
        if (m_at + count > m_bytes.size() * 8) throw Unreadable();
        uint number = 0;
        for (; count > 0; --count, ++m_at)
            number = number << 1 | (uchar(m_bytes[m_at / 8]) >> (7 - m_at % 8) & 1u);
        return number;
    }
    quint64 plain(int bytes) {
        quint64 number = 0;
        for (int n = 0; n < bytes; ++n) number |= quint64(bits(8)) << 8 * n;
        return number;
    }

    QByteArrayView m_bytes;
    qsizetype m_at = 0;
};

}  // namespace drawing::dxf::proxy
