#pragma once

#include <QChar>
#include <iterator>

/// The Greek letter or the sign that faces for these have in place of a Latin one.
[[nodiscard]] inline QChar greek(QChar letter) {
    static constexpr char16_t capitals[] = u"ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ",
                              small[] = u"αβχδεφγηιϕκλμνοπθρστυϖωξψζ";
    // That of the diameter stays where it is: other codes lead to it, too.
    static constexpr char16_t signs[] = u"ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅Ø∧∨⇔⇐⇑⇒⇓";
    constexpr char16_t firstSign = 0xA1, own = 0xF000;  // where Windows has the letters of such faces
    static_assert(std::size(signs) == 0xDF - firstSign + 2);
    char16_t c = letter.unicode();
    if (c > own && c <= own + 0xFF) c = char16_t(c - own);
    if (c >= firstSign && c < firstSign + std::size(signs) - 1) return signs[c - firstSign];
    return c >= 'A' && c <= 'Z' ? capitals[c - 'A'] : c >= 'a' && c <= 'z' ? small[c - 'a'] : QChar(c);
}
