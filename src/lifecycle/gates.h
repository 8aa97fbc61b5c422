#pragma once

#include <QList>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What the life cycle needs of workflows and submissions (see foundation/provided.h). Failures are thrown.

/// Asked only while the site has workflows switched on.
class WorkflowGates {
public:
    virtual ~WorkflowGates() = default;

    struct Hold {
        QString DocId;
        QString waiting;  ///< whose sign-off is awaited; empty when nobody's is
    };
    /// The issue workflow that keeps a document from being issued; nothing when it has been passed, or none
    /// is needed. Starts the document's workflow when it should have one and has none yet.
    [[nodiscard]] virtual std::optional<Hold> holdOnIssue(const DocRecord& document) = 0;
    /// Shows the workflow window on one workflow document and returns when it is closed.
    virtual void showWorkflow(const QString& docId) = 0;

    struct Note {
        QString DocId, Type;  ///< ISN, ECR or ECN
        bool Complete = false;
        QString ComApply;
        QString waiting;  ///< as above
    };
    /// The workflow documents that name a document, in the order of their numbers; of issue notes only those
    /// that sign it.
    [[nodiscard]] virtual QList<Note> notesOf(const DocRecord& document) = 0;

    /// Why properties that lead to other signatures can't be given to the document now; empty when they can.
    [[nodiscard]] virtual QString objectionToNewPath(const DocRecord& document, const DocRecord& wanted) = 0;
};

/// The same, asked only when it may matter.
[[nodiscard]] QString objectionToNewWorkflow(const DocRecord& document, const DocRecord& wanted);

class Publishing {
public:
    virtual ~Publishing() = default;
    /// Whether somebody has allowed that for one of the documents.
    [[nodiscard]] virtual bool isPublishable(const QList<DocKey>& documents) = 0;
    /// Whether one of them may be on the web site, also if nobody allows that any more.
    [[nodiscard]] virtual bool mayBePublic(const QList<DocKey>& documents) = 0;
    /// The document's own back-office reference, else that of the application with which this is done, else
    /// that of a related document; empty without any. What is to be taken off the web site may belong to an
    /// archived application.
    [[nodiscard]] virtual QString backOfficeId(const DocRecord& document, bool unpublish,
                                               const QString& application) = 0;
    /// Adds or replaces the document's request, without a submission id. False when the person wants to keep
    /// the earlier one.
    virtual bool AddPublishRequest(const DocRecord& document, const QString& backOfficeId,
                                   bool unpublish) = 0;
    /// The same for a request. Where it isn't clear the person is asked, and means none if there is nothing.
    [[nodiscard]] virtual std::optional<QString> referenceFor(const DocRecord& document, bool unpublish,
                                                              const QString& application) = 0;
    /// Nothing publishes it any more until somebody allows that again. What is public stays so.
    virtual void prevent(const DocRecord& document) = 0;
    /// The same for what was asked for already alone. False when nothing waited.
    [[nodiscard]] virtual bool takeBackRequest(const DocRecord& document) = 0;
    virtual void requestsFollow(const DocKey& before, const DocKey& now) = 0;
    /// A revision takes the place of the one before in the folders, which may have been taken off the web
    /// site. So it isn't published with them either, until somebody publishes it.
    virtual void staysOffWebSite(const DocKey& before, const DocKey& next) = 0;
};

/// Asks the submission server to publish a document, or to withdraw it. False when it can't, and the person
/// has been told why, or doesn't want it after all. The reference is that of the application with which this
/// is done; without one, it is looked for.
bool subCreatePublishRequest(const DocRecord& document, bool unpublish, const QString& application = {});

/// What the submission server has still to register is found under its new number, or is the revision that
/// took its place. Reports its own failure.
void requestsFollow(const DocKey& before, const DocKey& now);

/// Asks once whether those of some replaced revisions that were published are to be taken off the web site:
/// people would read two decisions on one application there.
void offerToWithdraw(const QList<DocKey>& replaced);

/// For whoever puts another file into a document. The public may read what was there before. What takes its
/// place is another letter, or the applicant's corrected form, which nobody has looked at yet. Gives what the
/// user must be told.
[[nodiscard]] QString preventPublishing(const DocRecord& document);

/// For whoever stores a document that he has gone on with. What waits to be published is the text as it was:
/// the submission server would take the new one, which may be half written. Gives what the user must be told.
[[nodiscard]] QString takeBackPublishing(const DocRecord& document);

/// Whether papers in an application's folder may be on the web site under its reference, having none of their
/// own.
[[nodiscard]] bool holdsPublicPapers(const DocRecord& application);
/// What somebody who is about to delete an application, or its folder, must be told; else empty.
[[nodiscard]] QString noteOnPapersLeftPublic(const DocRecord& application);
