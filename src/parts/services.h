#pragma once

#include "parts/part.h"
#include "register/doc_record.h"

/// What parts need of the subsystems above them, through provided<>(). Each call returns when its window has
/// been closed.

class PartPropertiesWindow {
public:
    virtual ~PartPropertiesWindow() = default;
    /// Shows a part, which may not be in the catalogue yet, with partProperties(), and saves it with
    /// subSavePartProperties(). It must be usable in front of a modal window.
    virtual void show(const PartRec& part) = 0;
};

class PartDetailRegistration {
public:
    virtual ~PartDetailRegistration() = default;
    /// Registers a new document that details a part, starting from this record.
    virtual void registerDetail(const DocRecord& document) = 0;
};
