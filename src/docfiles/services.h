#pragma once

#include <functional>
#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"

/// What work on documents' files needs of the subsystems above it (see foundation/provided.h).

/// The workflow's share of a title file.
class TitleFileSignOffs {
public:
    virtual ~TitleFileSignOffs() = default;
    /// Key and value lines, which follow the revision block. The first issue is the one whose last history
    /// row comes from revision "0".
    [[nodiscard]] virtual QStringList AddWorkFlowToDat(const DocRecord& document, bool firstIssue) = 0;
};

/// The issue notes that nobody has signed yet.
class UnsignedNotes {
public:
    virtual ~UnsignedNotes() = default;
    /// Takes a document that is gone off them: they would hold the next one of its number, and wait for
    /// whoever began this one. One that named no other document goes, too, unless somebody has written a
    /// reason into it. Off those that are being signed it is taken if they name others.
    virtual void leave(const DocKey& key) = 0;
};

/// The public web site, which the submission server keeps.
class WebSite {
public:
    virtual ~WebSite() = default;
    /// Takes a document off the site that is about to be deleted, since nobody could do so afterwards. To be
    /// called once it is gone; empty when it belongs to no application.
    [[nodiscard]] virtual std::function<void()> withdrawalOf(const DocRecord& document) = 0;
};

/// The large viewer.
class FullView {
public:
    virtual ~FullView() = default;
    virtual void subLoadFullView(const DocRecord& document, bool clearFirst = true, bool second = false) = 0;
};

/// The windows around an edit session.
class SessionWindows {
public:
    virtual ~SessionWindows() = default;
    /// Why the document is edited; empty when the person doesn't say, or there is no desktop to ask from.
    [[nodiscard]] virtual QString askDevelopmentNote() = 0;
    virtual void showBanner() = 0;
    virtual void closeBanner() = 0;
    /// The check-in window for the session in the working set and glb_SessionDoc. Returns when it is closed.
    /// Behind the other programs' windows when the person may be typing there: it comes to the front with
    /// Vellumark.
    virtual void checkIn(bool behind) = 0;
    virtual void copyToClipboard(const QString& text) = 0;
    /// The program that started this one has its document: closes the windows that keep this one running.
    virtual void leave() = 0;
    /// One of several sheets that a link may mean; nothing when the person cancels.
    [[nodiscard]] virtual std::optional<DocKey> chooseLink(const QList<DocRecord>& matches) = 0;
};
