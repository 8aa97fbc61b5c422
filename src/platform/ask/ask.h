#pragma once

#include <QString>
#include <QStringList>
#include <optional>

/// Everything that a person is told or asked. Rules may ask too: the windows answer with boxes, a test
/// answers by script.
namespace ask {

/// The title of a box that names no other.
inline const QString productName = QStringLiteral("Vellumark");

enum class Icon { None, Critical, Question, Exclamation, Information };
enum class Buttons { Ok, OkCancel, AbortRetryIgnore, YesNoCancel, YesNo, RetryCancel };
enum class Answer { Ok, Cancel, Abort, Retry, Ignore, Yes, No };

struct Message {
    QString text{};
    Icon icon = Icon::None;
    Buttons buttons = Buttons::Ok;
    QString title = productName;
    int defaultButton = 1;
};

struct Input {
    QString text{};
    QString title = productName;
    QString value{};
};

struct FileChoice {
    enum class Kind { Open, OpenSeveral, Save, Folder };
    Kind kind = Kind::Open;
    QString title{};
    /// Paths here are system paths, with backslashes.
    QString folder{};
    QString file{};
    /// "Text Files|*.TXT|All Files|*.*"
    QString filter{};
    QString extension{};
};

class Person {
public:
    virtual ~Person() = default;
    virtual Answer message(const Message& message) = 0;
    /// Nothing when the question was cancelled.
    virtual std::optional<QString> input(const Input& input) = 0;
    /// No paths when the choice was cancelled.
    virtual QStringList files(const FileChoice& choice) = 0;
};

/// Who answers. Without anyone, messages go to the error output and every question is cancelled.
void answeredBy(Person* person);

Answer message(const Message& message);
inline Answer message(const QString& text, Icon icon = Icon::None, const QString& title = productName) {
    return message(Message{text, icon, Buttons::Ok, title, 1});
}
[[nodiscard]] inline bool confirmed(const QString& text, Icon icon = Icon::Question,
                                    const QString& title = productName, int defaultButton = 1) {
    return message(Message{text, icon, Buttons::YesNo, title, defaultButton}) == Answer::Yes;
}
[[nodiscard]] std::optional<QString> input(const Input& input);
/// How many boxes the person has seen so far. He may have left one open for hours.
[[nodiscard]] int boxesShown();
[[nodiscard]] QStringList files(const FileChoice& choice);

}  // namespace ask
