#pragma once

#include <optional>

#include "foundation/doc_key.h"
#include "register/doc_record.h"
#include "startup/log_on.h"

/// What the start needs of the subsystems above this one. The program fills in those that there are; what
/// only prepares for a subsystem that isn't there does nothing, and what a person asked for is told to be
/// missing.

/// The desktop window.
class Desktop {
public:
    virtual ~Desktop() = default;
    /// Brings the window up and returns. A building-control reference shows its documents.
    virtual void show(const QString& reference) = 0;
    [[nodiscard]] virtual bool isOpen() const = 0;
};

/// Work on a document's file in another program.
class EditSessions {
public:
    struct Pending {
        DocKey document;
        QString user;
        QString mode;  ///< EDIT or VIEW
    };

    virtual ~EditSessions() = default;
    /// The session that was never ended. Without one, working files that are left over are offered for
    /// rescue; when they were rescued, the program ends.
    [[nodiscard]] virtual std::optional<Pending> ReadRecoverInfo() = 0;
    virtual void BackupOrphanFiles() = 0;
    virtual void ResolveLinkRequest() = 0;
    /// False when the document was refused, or the person cancelled.
    virtual bool OpenDocNow(DocRecord& document) = 0;
};

/// The drawings of modelled parts; reached through provided<>().
class DraftSheets {
public:
    virtual ~DraftSheets() = default;
    /// Makes the record that of the document's draft sheet, which is registered if need be. False when there
    /// is none.
    [[nodiscard]] virtual bool CreateDraftSheet(DocRecord& document) = 0;
};

/// How documents come into the registers, and back into them.
class LifeCycle {
public:
    virtual ~LifeCycle() = default;
    /// The check-in window for glb_SessionDoc. Returns when it is closed.
    virtual void ShowCheckInWindow() = 0;
    /// Ends a session in which the document was only looked at.
    virtual void endViewSession(DocRecord& document) = 0;
    /// Returns when the window is closed.
    virtual void RunNewDocumentWindow() = 0;
};

/// The drawing viewer's preferences.
class ViewerPreferences {
public:
    virtual ~ViewerPreferences() = default;
    virtual void ReadFromRegistry() = 0;
    virtual void SaveToRegistry() = 0;

    int SnapTypeTolerance = 0;
    int PrintPortion = 0;
};

/// How this workstation talks to the mail system.
class MailClient {
public:
    virtual ~MailClient() = default;
    virtual void LoadMailClientSettings() = 0;
};

/// Electronic submissions.
class Submissions {
public:
    virtual ~Submissions() = default;
    virtual void LoadGeneralSettings() = 0;
    virtual void CreatePublishTagTable(const QString& name) = 0;
};

struct Subsystems {
    LogOnWindow& logOn;
    Desktop* desktop = nullptr;
    EditSessions* sessions = nullptr;
    LifeCycle* lifeCycle = nullptr;
    ViewerPreferences* viewer = nullptr;
    Submissions* submissions = nullptr;
    MailClient* mail = nullptr;
};
