#pragma once

#include <optional>

#include "platform/programs/command.h"
#include "register/doc_record.h"

/// A document's own file is shown in another program, where it lies.
struct OutsideViewer {
    QString name;
    programs::Command command;
};
/// Nothing, and the person has been told, when the document may not be seen or no program shows it.
[[nodiscard]] std::optional<OutsideViewer> outsideViewerOf(const DocRecord& document);

/// Runs the viewer and waits for its end. The file is read-only meanwhile.
void viewInPlace(const DocRecord& document, const OutsideViewer& viewer);

/// At the start of the program: makes the files writable again that a killed program was viewing.
void endInterruptedViews();
