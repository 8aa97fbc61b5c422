#pragma once

#include <QLocalServer>
#include <functional>

namespace programs {

/// Finds the copy of this program that already works in the same place, for the same user. When there is
/// none, this copy is the one that later ones find; it also takes over from one that ends.
class SingleCopy {
public:
    /// The answer is what a later copy is told, a single line.
    SingleCopy(const QString& place, std::function<QString()> answer);

    [[nodiscard]] bool anotherRuns() const { return m_anotherRuns; }
    /// What the other copy answered; empty when it had nothing to say, or is not this program at all.
    [[nodiscard]] const QString& answerOfOther() const { return m_answerOfOther; }
    [[nodiscard]] const QString& socketName() const { return m_name; }

private:
    void look();
    void answerOthers();

    QString m_name;
    std::function<QString()> m_answer;
    QString m_answerOfOther;
    bool m_anotherRuns = false;
    QLocalServer m_server;
};

}  // namespace programs
