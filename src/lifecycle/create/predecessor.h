#pragma once

#include "register/doc_record.h"

/// The revision whose place an imported one takes. Nothing happens to it before the new one is registered.
struct Predecessor {
    enum class Fate { UnderChange, Archived };

    DocRecord document;
    Fate fate = Fate::Archived;
};

/// Whether the user may replace, supersede or archive a document now. When not, the user has been told why.
[[nodiscard]] bool mayBeSuperseded(const DocRecord& document);

/// The same for a predecessor as its register has it at this moment; one that has changed meanwhile may not.
[[nodiscard]] bool isStillReady(const Predecessor& predecessor);

/// Archives or marks the predecessor, and hands its distribution, history and folders on to the registered
/// document. False, and the user has been told, when something of that was not done.
[[nodiscard]] bool handOver(const Predecessor& predecessor, const DocRecord& registered);
