#pragma once

#include <QByteArray>
#include <string_view>

struct sqlite3;

/// How a database file compares texts: without regard to letter case, in any alphabet.
namespace database::file {

/// The name under which the files know this order. It is our own on purpose: a program that doesn't know the
/// order refuses to touch such a column, where one with another idea of it would spoil the index.
inline constexpr char collation[] = "VELLUMARK";

[[nodiscard]] int compare(std::string_view one, std::string_view other);
/// A text against a LIKE pattern: % and the data set's wildcard stand for many characters, _ for one.
[[nodiscard]] bool like(std::string_view text, std::string_view pattern, char32_t wildcard, char32_t escape);

/// Teaches an open file the order and LIKE. The wildcard is read anew by each comparison.
void addTextRules(sqlite3* database, const char32_t* wildcard);

}  // namespace database::file
