#pragma once

#include <functional>

#include "workflow/actions.h"

class Form;

/// What the pages of the workflow window share. The window owns all of it.
struct NoteContext {
    Form& window;
    const WorkflowNote& note;  ///< the one that is shown
    /// Runs one command at a time, reports its failure, and sets the buttons anew.
    std::function<void(const std::function<void()>& command)> run;
    /// Shows what an action has led to and carries out its effects; after one that wasn't stored, the note as
    /// it is now.
    std::function<void(const workflow::Stored& result)> take;
    std::function<void()> setButtons;
    /// The status line and the progress bar; a maximum of 0 hides the bar.
    std::function<void(const QString& message, int progress, int maximum)> showProgress;
};
