#pragma once

#include <QString>
#include <optional>

class QWidget;

struct Question {
    QString message, title;
    QString answer{};  ///< what is there to begin with
    int limit = 0;     ///< the answer must have fewer characters; 0: any answer will do
    /// Leaves out line ends, commas, semicolons and quotes, for answers that go into files of lines.
    bool filtered = false;
    QString allowed{};                                 ///< those of them that this answer takes all the same
    QString withoutAnswer = QStringLiteral("Cancel");  ///< what the other button is called
};

/// Asks for a text in a window of its own. Nothing when that is cancelled; an empty answer is an answer.
[[nodiscard]] std::optional<QString> AskQuestion(QWidget* owner, const Question& question);
