#pragma once

#include <functional>

#include "foundation/doc_key.h"
#include "register/document_files.h"
#include "startup/operations.h"

/// The revision whose place an imported one takes. Nothing happens to it unless the new one is registered.
struct Predecessor {
    enum class Fate {
        UnderChange,  ///< it stays in force until the new one is issued
        Archived,
        ArchivedWithDrafts,  ///< a draft, and so are those that it was to follow: none of them is in force
        Relieved             ///< it was a change itself, and goes to Recycle: the new one is the change now
    };

    DocRecord document;
    Fate fate = Fate::Archived;
    QString reason =
        QStringLiteral("Collected");      ///< in the successor's history; empty when that comes along
    QString seen = markOfFile(document);  ///< as it was when the person chose that
};

/// The document that a new one is made from, where that doesn't take its place. The new one takes over its
/// trustees.
struct Original {
    DocKey document;          ///< empty for none
    bool makerJoins = false;  ///< for all but a revision: whoever makes it must be able to work on it
    QString legend{};         ///< of the revision before, when only the archive has it
    DocKey protectedSheet{};  ///< whose trustees it takes over, where the document has none
};
/// For a further sheet that comes from elsewhere: one of its drawing that has trustees, if there is any. The
/// first sheet may be open.
[[nodiscard]] DocKey protectedSheetOf(const DocRecord& made);
/// Inside the transaction that adds the new document.
void takeOverTrustees(const Original& original, const DocRecord& made);
/// The same: what is added to a private application is as private, also a letter that begins as a copy of an
/// open one.
void takeOverFromApplication(const DocKey& folder, const DocRecord& made);
/// The same: a revision that only the archive has, as somebody has archived it or deleted the next one, hands
/// on its history and parts list, and to one that is in force what belongs to the drawing. With a
/// predecessor, that does so.
void succeedArchived(const Original& original, const DocRecord& made);
/// What that changes beside the registers, for the transaction. Nobody else waits for who has the parts open.
[[nodiscard]] QStringList databasesToSucceed(const Original& original);

/// Inside the transaction that adds a revision under change, which was made elsewhere: the one that it is to
/// replace stays in force until then, and can't be released again.
void awaitChange(const DocRecord& change);

/// The revision before a new one, wherever it is: its files may still lie beside those of the new one.
[[nodiscard]] std::optional<DocRecord> revisionBefore(const std::optional<Predecessor>& predecessor,
                                                      const Original& original);

/// Whether an issued revision comes after drafts alone. `changed` is what the latest of them was to replace.
[[nodiscard]] bool followsDrafts(const DocRecord& incoming, const std::optional<DocRecord>& changed);

/// What somebody does to a revision that gives way to an imported one. Who may replace a change's file may
/// also put another change in its place.
[[nodiscard]] Operation operationFor(Predecessor::Fate fate);
/// Whether the user may replace, supersede or archive a document now. When not, the user has been told why.
[[nodiscard]] bool mayBeSuperseded(const DocRecord& document, Operation operation = Operation::Supersede);

/// The same for a predecessor as its register has it at this moment; one that has changed meanwhile may not.
[[nodiscard]] bool isStillReady(const Predecessor& predecessor);

/// Only its predecessor gives way to a document that is registered. Why it can't come in force at once:
/// another revision of its sheet is, or a later one was. Asked again when the document is stored.
[[nodiscard]] QString whyItWaits(const DocRecord& registered, const DocKey& predecessor);
/// The user is told that, and that the new one stays a draft.
[[nodiscard]] bool waitsForItsIssue(const DocRecord& registered, const DocKey& predecessor);

/// While its revisions are locked: a Failure when something has come in force meanwhile that keeps an issued
/// one from it.
void requirePlaceInForce(const DocRecord& registered, const DocKey& predecessor = {});

/// What becomes of a document of ours whose file is replaced by one from outside.
struct Replacing {
    bool takesStatus = true;             ///< of what arrives; else it keeps its own
    std::optional<DocRecord> inForce{};  ///< the revision that gives way to it
    QString whyDraft{};                  ///< it stays a draft, though its sender has issued it
};
[[nodiscard]] Replacing replacingBy(const DocRecord& incoming, const DocRecord& target);
/// It comes in force, and the revision that was goes to the archive. `issued` is the draft's row as it is to
/// be. Gives the stored one; else the draft stays what it is, and the user has been told.
[[nodiscard]] std::optional<DocRecord> bringInForce(const DocRecord& inForce, const DocRecord& draft,
                                                    DocRecord issued);

/// Archives the predecessor, drops it, or lets it wait for the successor, which takes over what belongs to
/// the drawing (lifecycle/archive/succession.h). All that is one transaction with the step that adds the
/// successor's rows, which fails by a Failure, and for which the sheet's revisions are locked. On False
/// nothing has happened, and the user has been told.
[[nodiscard]] bool handOver(const Predecessor& predecessor, const DocRecord& successor,
                            const std::function<void()>& add);
