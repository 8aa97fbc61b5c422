#pragma once

#include <functional>

#include "docfiles/numbering.h"
#include "lifecycle/create/predecessor.h"

class QWidget;

struct NewDocumentOptions {
    NumberFor numberingRule = NumberFor::Document;
    std::optional<Predecessor> predecessor;
    Original original{};
    NumberFrom numberFrom = NumberFrom::Person;  ///< for a record that has its number
    std::function<QString()> nextNumber{};       ///< see RegisterOptions
    /// What belongs to the registration: whoever opens the document at once may work on it for hours.
    std::function<void(const DocRecord& registered)> follow{};
    /// After "Register and Open", for a caller that has more to do before startWork().
    std::function<void(const DocRecord& registered)> open{};
};

/// The one way in for a new document: gets a number for a record that has none, and lets the user complete
/// and register it while the owner's window waits. Gives the registered document; nothing when it was
/// abandoned. After "Register and Open" it also waits for the edit session.
std::optional<DocRecord> CreateNewDoc(const DocRecord& prepared, QWidget* owner,
                                      const NewDocumentOptions& options = {});

/// Opens a new document for editing, and waits for the end of that.
void startWork(DocRecord document, QWidget* owner);
