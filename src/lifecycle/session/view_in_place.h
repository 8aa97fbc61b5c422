#pragma once

#include <functional>
#include <optional>

#include "platform/programs/command.h"
#include "register/doc_record.h"

/// A document's own file is shown in another program, where it lies.
struct OutsideViewer {
    QString name;
    programs::Command command;
};
/// The file of one that is in force is read-only from then on, or a copy is shown.
/// Nothing, and the person has been told, when the document may not be seen or no program shows it.
[[nodiscard]] std::optional<OutsideViewer> outsideViewerOf(const DocRecord& document);

/// Starts the viewer. The document's file is read-only until the last viewer that this program has started
/// for it ends; atEnd is let go of with the viewer.
void viewInPlace(const DocRecord& document, const OutsideViewer& viewer,
                 const std::function<void()>& atEnd = {});

/// At the end of the program: the viewers run on, and their files become writable.
void leaveViewers();
/// At its start: the same for the files that a killed program was viewing.
void endInterruptedViews();
