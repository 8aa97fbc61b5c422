#pragma once

#include <QByteArray>
#include <string>
#include <string_view>

struct sqlite3;

/// How a database file compares texts: without regard to letter case, in any alphabet.
namespace database::file {

/// The engine's own order, so that every other program can use the files. It knows the letters A to Z alone:
/// searches find the others by LIKE, which is ours.
inline constexpr char collation[] = "NOCASE";

/// The order that the files of earlier versions name.
[[nodiscard]] int compare(std::string_view one, std::string_view other);

/// A pattern of LIKE: % and the data set's wildcard stand for many characters, _ for one.
class Pattern {
public:
    Pattern(std::string_view pattern, char32_t wildcard, char32_t escape);
    [[nodiscard]] bool fits(std::string_view text) const;

private:
    static constexpr char32_t many = 0x110000, one = 0x110001;  // no character has these numbers
    std::u32string m_signs;
};

/// Teaches an open file the order and LIKE. The wildcard is read anew by each comparison.
void addTextRules(sqlite3* database, const char32_t* wildcard);

}  // namespace database::file
