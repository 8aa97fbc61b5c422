#pragma once

#include <optional>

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

/// A question about many things at once, answered in a list.
class TickedList {
public:
    struct Question {
        QString title, text;
        QString headings;         ///< as a grid takes them
        QList<QStringList> rows;  ///< none of them empty
    };
    virtual ~TickedList() = default;
    /// The places of the rows that the person has ticked; to begin with all are. Nothing when he cancels.
    [[nodiscard]] virtual std::optional<QList<qsizetype>> choose(const Question& question) = 0;
};

class PartDetailRegistration {
public:
    virtual ~PartDetailRegistration() = default;
    /// Registers a new document that details a part, starting from this record.
    virtual void registerDetail(const DocRecord& document) = 0;
};
