#pragma once

#include <QStringList>
#include <memory>
#include <vector>

namespace mu {
class Parser;
}

/// An arithmetic expression over named numbers, parsed once and worked out for many rows:
///     Formula price("NOFF * USER1");
///     price.set(price.variables().indexOf("NOFF"), 3);
class Formula {
public:
    /// A text that is no expression is a Failure.
    explicit Formula(const QString& expression);
    ~Formula();
    Formula(const Formula&) = delete;
    Formula& operator=(const Formula&) = delete;

    [[nodiscard]] const QStringList& variables() const { return m_names; }
    void set(qsizetype variable, double value) { m_values.at(size_t(variable)) = value; }
    /// Not finite after a division by zero.
    [[nodiscard]] double value() const;

private:
    std::unique_ptr<mu::Parser> m_parser;
    QStringList m_names;
    std::vector<double> m_values;
};
