#pragma once

#include <QStringList>

#include "register/doc_record.h"

/// What the detail panel asks of the subsystems above it, through provided<>(). Unless it says otherwise, a
/// call returns when the window that it opened has been closed.

class NoteOpener {
public:
    virtual ~NoteOpener() = default;
    /// Shows the workflow window on the note that an entry of a document's history names.
    virtual void openNote(const QString& id) = 0;
};

class TransmittalOpener {
public:
    virtual ~TransmittalOpener() = default;
    /// Shows the communications centre on a stored transmittal, and returns at once.
    virtual void openTransmittal(const QString& id) = 0;
};

class DistributionSender {
public:
    virtual ~DistributionSender() = default;
    /// Puts the document on a new transmittal to the recipients, of whom there is at least one and none
    /// twice, and shows the communications centre on it.
    virtual void sendDistribution(const DocRecord& document, const QStringList& recipients) = 0;
};
