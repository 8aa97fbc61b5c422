#pragma once

#include "platform/values/failure.h"

/// What a person has entered and can put right. Its text is a whole sentence that says how, so attempt()
/// shows it without the name of the step that has failed.
class WrongEntry : public Failure {
public:
    using Failure::Failure;

    /// For a text that is no date.
    static WrongEntry ofDate(const QString& typed, const QString& label) {
        return WrongEntry('"' + typed.trimmed() + "\" can't be read as a date for \"" + label +
                          "\".\r\nWrite it like 05-Mar-2004");
    }
};
