#pragma once

#include <QLocalServer>
#include <QLockFile>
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
    /// The computer on which somebody works in this place, or was cut off, when it isn't this one. Homes may
    /// lie on a server.
    [[nodiscard]] const QString& otherComputer() const { return m_otherComputer; }
    /// The place is ours once nobody works there any more.
    void takePlace();

private:
    void look();
    void answerOthers();

    QString m_name;
    std::function<QString()> m_answer;
    QString m_answerOfOther, m_otherComputer;
    bool m_anotherRuns = false;
    QLocalServer m_server;
    std::shared_ptr<QLockFile> m_place;  ///< is free before the server is gone
};

}  // namespace programs
