#include "platform/database/file/text.h"

#include <sqlite3.h>

#include <QChar>
#include <array>
#include <cstring>
#include <memory>

using namespace database;

namespace {

constexpr std::array<unsigned char, 128> smallLetters = [] {
    std::array<unsigned char, 128> result{};
    for (unsigned c = 0; c < 128; ++c) result[c] = (unsigned char)(c >= 'A' && c <= 'Z' ? c + 32 : c);
    return result;
}();

bool continues(char byte) {
    return (byte & 0xC0) == 0x80;
}

/// The character at a place, letter case taken off, and the place after it.
char32_t folded(std::string_view text, size_t& at) {
    const auto first = (unsigned char)text[at++];
    if (first < 0x80) return smallLetters[first];
    char32_t letter = first < 0xE0 ? first & 0x1F : first < 0xF0 ? first & 0x0F : first & 0x07;
    while (at < text.size() && continues(text[at])) letter = (letter << 6) | (text[at++] & 0x3F);
    return QChar::toCaseFolded(letter);
}

/// How many bytes at the start are the same, in whole characters.
size_t commonStart(std::string_view one, std::string_view other) {
    const size_t length = std::min(one.size(), other.size());
    size_t at = 0;
    while (at + 8 <= length && std::memcmp(one.data() + at, other.data() + at, 8) == 0) at += 8;
    while (at > 0 && at < length && (continues(one[at]) || continues(other[at]))) --at;
    return at;
}

/// The next place at which a text can go on with a sign of a pattern: most texts don't have it at all.
size_t next(std::string_view text, size_t at, char32_t sign) {
    if (sign >= 0x80) return at;
    const char small = char(sign), capital = char(sign >= 'a' && sign <= 'z' ? sign - 32 : sign);
    size_t found = std::min(text.find(small, at), text.size());
    const auto look = [&](char byte) { found = std::min(text.substr(0, found).find(byte, at), found); };
    look(capital);
    // The long s and the sign of the kelvin are the same letters to us.
    if (sign == 's') look('\xC5');
    if (sign == 'k') look('\xE2');
    return found;
}

std::string_view bytes(sqlite3_value* value) {
    const auto* text = reinterpret_cast<const char*>(sqlite3_value_text(value));
    return text ? std::string_view(text, size_t(sqlite3_value_bytes(value))) : std::string_view();
}

void likeFunction(sqlite3_context* context, int count, sqlite3_value** values) {
    if (sqlite3_value_type(values[0]) == SQLITE_NULL || sqlite3_value_type(values[1]) == SQLITE_NULL) return;
    // The engine keeps the pattern from row to row, as long as it is the same.
    auto* pattern = static_cast<file::Pattern*>(sqlite3_get_auxdata(context, 0));
    std::unique_ptr<file::Pattern> made;
    if (!pattern) {
        size_t at = 0;
        const std::string_view escape = count > 2 ? bytes(values[2]) : std::string_view();
        made = std::make_unique<file::Pattern>(bytes(values[0]),
                                               *static_cast<const char32_t*>(sqlite3_user_data(context)),
                                               escape.empty() ? 0 : folded(escape, at));
        pattern = made.get();
    }
    sqlite3_result_int(context, pattern->fits(bytes(values[1])));
    if (made)
        sqlite3_set_auxdata(context, 0, made.release(),
                            [](void* kept) { delete static_cast<file::Pattern*>(kept); });
}

}  // namespace

int file::compare(std::string_view one, std::string_view other) {
    size_t here = commonStart(one, other), there = here;
    while (here < one.size() && there < other.size()) {
        const char32_t a = folded(one, here), b = folded(other, there);
        if (a != b) return a < b ? -1 : 1;
    }
    return int(here < one.size()) - int(there < other.size());
}

file::Pattern::Pattern(std::string_view pattern, char32_t wildcard, char32_t escape) {
    for (size_t at = 0; at < pattern.size();) {
        char32_t sign = folded(pattern, at);
        if (escape && sign == escape && at < pattern.size())
            sign = folded(pattern, at);
        else if (sign == U'%' || sign == wildcard)
            sign = many;
        else if (sign == U'_')
            sign = one;
        m_signs += sign;
    }
}

bool file::Pattern::fits(std::string_view text) const {
    constexpr size_t none = std::string_view::npos;
    size_t at = 0, sign = 0;
    // Where to go on when what follows the last "many" does not fit here: one character further.
    size_t retryText = none, retrySign = 0;
    while (at < text.size()) {
        if (sign < m_signs.size() && m_signs[sign] == many) {
            if (++sign == m_signs.size()) return true;
            retrySign = sign;
            retryText = at = next(text, at, m_signs[sign]);
            continue;
        }
        const char32_t letter = folded(text, at);
        if (sign < m_signs.size() && (m_signs[sign] == letter || m_signs[sign] == one)) {
            ++sign;
        } else {
            if (retryText == none) return false;
            (void)folded(text, retryText);
            sign = retrySign;
            retryText = at = next(text, retryText, m_signs[sign]);
        }
    }
    return m_signs.find_first_not_of(many, sign) == none;
}

void file::addTextRules(sqlite3* database, const char32_t* wildcard) {
    const auto order = [](void*, int oneSize, const void* one, int otherSize, const void* other) {
        return compare({static_cast<const char*>(one), size_t(oneSize)},
                       {static_cast<const char*>(other), size_t(otherSize)});
    };
    sqlite3_create_collation_v2(database, "VELLUMARK", SQLITE_UTF8, nullptr, order, nullptr);
    for (const int arguments : {2, 3})
        sqlite3_create_function_v2(database, "like", arguments, SQLITE_UTF8 | SQLITE_DETERMINISTIC,
                                   const_cast<char32_t*>(wildcard), likeFunction, nullptr, nullptr, nullptr);
}
