#pragma once

#include <QString>
#include <random>

/// Chance that falls the same way every time for the same seed.
class Dice {
public:
    explicit Dice(quint32 seed) : m_engine(seed) {}

    /// A whole number from first to last, both included.
    [[nodiscard]] int pick(int first, int last) {
        return first + int(m_engine() % quint32(last - first + 1));
    }
    [[nodiscard]] double between(double low, double high) {
        return low + (high - low) * double(m_engine() % 10001u) / 10000.0;
    }
    [[nodiscard]] bool chance(int percent) { return pick(1, 100) <= percent; }
    template <typename List>
    [[nodiscard]] const auto& one(const List& list) {
        return *std::next(std::begin(list), pick(0, int(std::size(list)) - 1));
    }

private:
    std::mt19937 m_engine;
};

/// The same number for the same text on every machine.
[[nodiscard]] inline quint32 seedOf(QStringView text) {
    quint32 seed = 2166136261u;
    for (const QChar letter : text) seed = (seed ^ letter.unicode()) * 16777619u;
    return seed;
}
