#pragma once

#include <QObject>
#include <memory>

#include "platform/ask/ask.h"

/// The windows' answer to everything that is told or asked: boxes in front of the window that the user works
/// in. As long as there is one, no box of the program, nor of the toolkit, takes a bare letter for its
/// button.
///     Boxes boxes;
///     ask::answeredBy(&boxes);
class Boxes : public ask::Person {
public:
    Boxes();
    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override;
    QStringList files(const ask::FileChoice& choice) override;

private:
    std::unique_ptr<QObject> m_letters;
};
