#pragma once

#include <QList>

#include "platform/ask/ask.h"

/// Answers questions by script and keeps what was asked, word for word:
///     ScriptedPerson person;
///     person.answers = {ask::Answer::Yes};
class ScriptedPerson : public ask::Person {
public:
    ScriptedPerson() { ask::answeredBy(this); }
    ~ScriptedPerson() override { ask::answeredBy(nullptr); }

    ask::Answer message(const ask::Message& message) override {
        messages.append(message);
        if (message.buttons == ask::Buttons::Ok) return ask::Answer::Ok;
        return answers.isEmpty() ? ask::Answer::Cancel : answers.takeFirst();
    }
    std::optional<QString> input(const ask::Input& input) override {
        inputs.append(input);
        return texts.isEmpty() ? std::nullopt : std::optional(texts.takeFirst());
    }
    QStringList files(const ask::FileChoice& choice) override {
        choices.append(choice);
        return chosen.isEmpty() ? QStringList() : chosen.takeFirst();
    }

    QList<ask::Answer> answers;  ///< to questions with a choice, in order
    QStringList texts;
    QList<QStringList> chosen;

    QList<ask::Message> messages;
    QList<ask::Input> inputs;
    QList<ask::FileChoice> choices;
};
