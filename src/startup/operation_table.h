#pragma once

#include "register/document_state.h"
#include "register/trustees.h"
#include "startup/operations.h"

/// The table of who may do what to which document, and in which state. `objectionTo` goes through it.
namespace operations {

enum Register { Main = 1, Archive = 2, Scans = 4, All = 7 };

constexpr Statuses issued = Status::Issued | Status::IssuedUnderChange;

/// What the row of a document has to show, beyond its status.
enum Condition {
    Free = 0x01,
    FreeToOpen = 0x02,  ///< see isFreeToOpen
    NotOffline = 0x04,
    AtHand = 0x08,  ///< neither offline nor on a removable medium
    NotCopiedOut = 0x10,
    NoWorkflow = 0x20,  ///< of another program
    HasFile = 0x40,
    NotTakenAlong = 0x80  ///< from another data set: nobody looks here for what is asked of a server
};

struct Row {
    Operation operation;
    QList<bool Rights::*> own;               ///< the rights that the person needs by himself, all of them
    bool TrusteeRights::*trustee = nullptr;  ///< the right that the document's trustees must give him
    int registers = All;
    Statuses exceptIn{};  ///< the statuses that don't allow it
    int conditions = 0;
    /// What depends on the person and the status together. Gives what stands against it.
    QString (*person)(const Rights& rights, const DocRecord& document) = nullptr;
    /// What its other revisions say. Reads the register.
    QString (*revisions)(const DocRecord& document) = nullptr;
    /// Objections in words of their own; "%1" is the document, "%2" its workflow.
    QList<std::pair<Objection::Kind, QString>> words{};
};

/// For a state that has no words of its own.
inline const QString wrongState = QStringLiteral("You can't do this to a document in this state");

[[nodiscard]] const Row& rowOf(Operation operation);

}  // namespace operations
