#pragma once

#include "docfiles/numbering.h"

/// Asks for the number of a new document or part where the site has no numbering program.
class NumberingForm : public NumberingWindow {
public:
    std::optional<ChosenNumber> ask(const DocRecord& record, NumberFor kind) override;
};
