#pragma once

#include <QString>
#include <stdexcept>

/// What a step throws when it could not do its work. The number is the one that callers tell failures
/// apart by; the description is the text that people read.
class Failure : public std::runtime_error {
public:
    explicit Failure(const QString& description, int number = 0)
        : std::runtime_error(description.toStdString()), m_number(number), m_description(description) {}

    [[nodiscard]] int number() const { return m_number; }
    [[nodiscard]] const QString& description() const { return m_description; }

private:
    int m_number;
    QString m_description;
};

namespace failures {
// Numbers that callers test for. The names say when they come.
inline constexpr int invalidArgument = 5;
inline constexpr int overflow = 6;
inline constexpr int subscript = 9;
inline constexpr int typeMismatch = 13;
inline constexpr int fileNotFound = 53;
inline constexpr int device = 57;  ///< reading or writing failed, or what was written did not read back
inline constexpr int diskFull = 61;
inline constexpr int pastEnd = 62;           ///< reading on after the last value of a file
inline constexpr int permissionDenied = 70;  ///< also a file that another program holds
inline constexpr int pathNotFound = 76;
}  // namespace failures
