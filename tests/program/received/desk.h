#pragma once

#include "platform/ask/ask.h"
#include "program/received/meant.h"

namespace received {

/// Reads what he is told, and agrees.
class Person : public ask::Person {
public:
    Person() { ask::answeredBy(this); }
    ~Person() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        told += message.text.simplified();
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok : ask::Answer::Yes;
    }
    std::optional<QString> input(const ask::Input&) override { return {}; }
    QStringList files(const ask::FileChoice&) override { return {}; }

    QStringList told;
};

/// What somebody at the office knows, and has before him.
struct Desk {
    Person person;
    life::Chance chance;
    Meant meant{};
    QStringList arrived{};  ///< today
    QString project{};      ///< of today's
    Outcome outcome{};

    void tell(const QString& text) { outcome.told += text; }
    void blame(const QString& fault) {
        if (outcome.fault.isEmpty()) outcome.fault = fault;
    }
};

}  // namespace received
