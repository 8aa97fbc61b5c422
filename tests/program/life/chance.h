#pragma once

#include <QString>

namespace life {

/// The random decisions of one step. They depend on the step's seed and on the names of what there is to
/// choose from: a step does the same when steps before it are left out, as long as that still can be done.
class Chance {
public:
    explicit Chance(quint64 seed) : m_state(seed) {}

    quint64 next() {
        m_state += 0x9E3779B97F4A7C15;
        quint64 mixed = m_state;
        mixed = (mixed ^ (mixed >> 30)) * 0xBF58476D1CE4E5B9;
        mixed = (mixed ^ (mixed >> 27)) * 0x94D049BB133111EB;
        return mixed ^ (mixed >> 31);
    }
    int below(int limit) { return int(next() % quint64(limit)); }
    bool oneIn(int times) { return below(times) == 0; }

    /// Nothing from an empty list.
    template <typename List, typename Name>
    const typename List::value_type* among(const List& list, Name nameOf) {
        const quint64 draw = next();
        const typename List::value_type* chosen = nullptr;
        quint64 least = 0;
        for (const auto& one : list)
            if (const quint64 rank = hashOf(draw, nameOf(one)); !chosen || rank < least) {
                chosen = &one;
                least = rank;
            }
        return chosen;
    }
    QString among(const QStringList& list) {
        const QString* one = among(list, [](const QString& text) { return text; });
        return one ? *one : QString();
    }

private:
    static quint64 hashOf(quint64 draw, const QString& name) {
        quint64 hash = 0xCBF29CE484222325 ^ draw;
        for (const char letter : name.toUtf8()) hash = (hash ^ quint8(letter)) * 0x100000001B3;
        return Chance(hash).next();
    }

    quint64 m_state;
};

}  // namespace life
