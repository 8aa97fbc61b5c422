#pragma once

#include "foundation/status_line.h"
#include "lifecycle/create/register_document.h"
#include "program/life/step.h"

namespace life {

[[nodiscard]] inline Outcome outcomeOf(bool done) {
    return done ? Outcome::Done : Outcome::Refused;
}

/// Followed by the number.
inline const QString titleOfNew = "Drawing ";

/// Where people keep the documents of the job.
inline constexpr qint16 jobTray = 0;

/// "BR-1001-A Sht. 01 (ISSUED)"
[[nodiscard]] QString named(const DocRecord& document);

/// What the window for new documents does with a record that a command has prepared.
[[nodiscard]] bool registerPrepared(Step& step, const DocRecord& prepared, const QString& file,
                                    const RegisterOptions& options);

/// A drawing program leaves the parts of a drawing in a file beside it. Gives them as they stand there.
QStringList leavePartsList(Step& step, const QString& base);

struct Silence : StatusLine {
    void show(const QString&) override {}
    void progress(int, const QString&) override {}
};

}  // namespace life
