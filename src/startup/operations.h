#pragma once

#include <QList>
#include <functional>

#include "register/document_state.h"
#include "startup/rights.h"

/// Who may do what to which document, and in which state: the one table that every command asks. A rule
/// begins with it, whatever way leads there (a menu, a key, a drop, a batch, a start switch):
///     if (refused(objectionTo(Operation::Release, document))) return false;
/// What a command does on its way is not asked again: a re-issue archives the old revision, an import takes
/// the folders along. Reading the table may read trustees, so inside a transaction it is too late for it.
enum class Operation {
    View,            ///< its file: look at it, copy, compare, plot or send it
    Edit,            ///< open its file for editing
    Change,          ///< its properties, its owner, its mark for publishing, what is filed in its folder
    MoveFiles,       ///< to another project, or back to their place
    TakeOffline,     ///< put its files on a medium
    CopyOut,         ///< take a copy along, to work on it elsewhere
    BringToMain,     ///< from the scanned documents
    ReplaceFile,     ///< by one from outside
    CollectFile,     ///< the same from its properties
    Supersede,       ///< by a revision from outside
    RenewReport,     ///< by a later print of the same report
    Archive,         ///< from its properties
    ArchiveInBatch,  ///< from the batch window
    Recycle,
    Approve,
    Sign,  ///< an issue note about it, which nobody may edit from then on
    AttachToIssueNote,
    Issue,
    TakeIssued,    ///< a draft in force, because its sender has issued it
    Release,       ///< make the next revision of an issued document
    DeleteChange,  ///< drop that revision again
    EditPartsList,
    ChoosePart,  ///< that the document details
    AlterTrustees,
    AskToRegister,  ///< an application, with the back office
    AskToPublish    ///< or to take it off again
};

/// What stands against an operation.
struct Objection {
    enum Kind {
        Person,     ///< the rights of the person logged on, or the document's trustees
        Register,   ///< it isn't in the register for it
        State,      ///< its status
        Workflow,   ///< signatures are awaited
        InUse,      ///< somebody works on it
        NotAtHand,  ///< its files lie elsewhere
        CopiedOut,  ///< somebody has taken a copy along
        NoFile,
        OtherRevision  ///< its predecessor or its successor needs it where it is
    };
    Kind kind = Person;
    QString text;  ///< for the person
};

/// All of them, in the order above.
[[nodiscard]] QList<Objection> objectionsTo(Operation operation, const DocRecord& document);
/// The first one's text; empty when there is none.
[[nodiscard]] QString objectionTo(Operation operation, const DocRecord& document);
/// The same for one kind, whatever else stands against it.
[[nodiscard]] QString objectionTo(Operation operation, const DocRecord& document, Objection::Kind kind);

/// Only what other revisions of its sheet say against it. Whoever stores something that depends on them asks
/// again once nobody else can change them (docfiles/numbering.h).
[[nodiscard]] QString objectionOfRevisions(Operation operation, const DocRecord& document);
/// Why a document can't leave the main register: a revision is under way that is to replace it.
[[nodiscard]] QString objectionOfItsChange(const DocRecord& document);

/// Tells an objection, of this table or another. True when there was one.
[[nodiscard]] bool refused(const QString& objection);

/// For a command that asks the person before it begins:
///     if (!permitted(Operation::Archive, document, [] { return ask::confirmed("Archive it ?"); })) return;
/// A question may wait for hours. Meanwhile his rights may be taken away, the document's next revision be
/// made, or a colleague check in what nobody has looked at, so these are looked at again once he has said
/// Yes. What else has changed by then is noticed when the document is stored.
[[nodiscard]] bool permitted(Operation operation, const DocRecord& document,
                             const std::function<bool()>& wanted);

/// For the last step of what can't be undone: a Failure if the person has lost the right since. He may have
/// been asked to close a program that has the file, and have taken hours over that.
[[nodiscard]] std::function<void()> rightKept(Operation operation, const DocRecord& document);

/// Whether the desktop shows the command to a person with these rights, and enables it for a document. That
/// is decided without reading anything, so it can be asked at every selection; the rule has the last word.
[[nodiscard]] bool isShown(Operation operation, const Rights& rights);
[[nodiscard]] bool isOffered(Operation operation, const Rights& rights, const DocRecord& document);
