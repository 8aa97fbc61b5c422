#pragma once

#include "platform/ask/ask.h"

/// The windows' answer to everything that is told or asked: boxes in front of the window that the user works
/// in.
///     Boxes boxes;
///     ask::answeredBy(&boxes);
class Boxes : public ask::Person {
public:
    ask::Answer message(const ask::Message& message) override;
    std::optional<QString> input(const ask::Input& input) override;
    QStringList files(const ask::FileChoice& choice) override;
};
