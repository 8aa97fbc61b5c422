#pragma once

#include <QByteArray>
#include <string>
#include <string_view>

struct sqlite3;

/// How a database file compares texts: without regard to letter case, in any alphabet.
namespace database::file {

/// The name under which the files know this order. It is our own on purpose: a program that doesn't know the
/// order refuses to touch such a column, where one with another idea of it would spoil the index.
inline constexpr char collation[] = "VELLUMARK";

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
