#pragma once

#include <functional>

#include "register/doc_record.h"

/// The revision whose place an imported one takes. Nothing happens to it unless the new one is registered.
struct Predecessor {
    enum class Fate { UnderChange, Archived };

    DocRecord document;
    Fate fate = Fate::Archived;
};

/// Whether the user may replace, supersede or archive a document now. When not, the user has been told why.
[[nodiscard]] bool mayBeSuperseded(const DocRecord& document);

/// The same for a predecessor as its register has it at this moment; one that has changed meanwhile may not.
[[nodiscard]] bool isStillReady(const Predecessor& predecessor);

/// Archives or marks the predecessor, and hands its distribution, history and folders on to the successor, in
/// one transaction with the step that adds the successor's rows. That step fails by a Failure. On False
/// neither has happened, and the user has been told.
[[nodiscard]] bool handOver(const Predecessor& predecessor, const DocRecord& successor,
                            const std::function<void()>& add);
