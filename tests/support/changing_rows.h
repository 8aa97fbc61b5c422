#pragma once

#include <functional>
#include <string>

/// Rows that change between any two reads of them. Whoever may write to a database can do that, by a trigger
/// also within a transaction of the program.
namespace changing_rows {

/// Runs a statement where the rows are about to be read.
using Run = std::function<void(const std::string& statement)>;

/// Called before each SELECT on a database file.
inline std::function<void(const std::string& select, const Run& run)> beforeRead;

}  // namespace changing_rows
