#pragma once

#include "startup/operations.h"
#include "support/shared_state.h"

using Change = SharedState::Change;

/// A change, and what was pressed before it.
struct Deed {
    QString pressed;
    Change change;
};

/// Whether a change shows that somebody did the operation. Each one has to have such a trace.
inline bool shows(Operation operation, const Deed& deed) {
    const auto& [pressed, change] = deed;
    const auto in = [&](const char* table) { return change.where.endsWith(QLatin1String(table)); };
    const auto became = [&](const char* field, const char* value) {
        return in(".NEWMAIN") && !change.isNew() && change.field(field) == QLatin1String(value) &&
               change.was(field) != change.field(field);
    };
    const auto altered = [&](const char* field) {
        return in(".NEWMAIN") && !change.isNew() && !change.isGone() &&
               change.was(field) != change.field(field);
    };
    const auto fileMatches = [&](const char* pattern) {
        return QRegularExpression(pattern).match(change.where).hasMatch();
    };
    switch (operation) {
        case Operation::View:
            return in(".LOGTBL") && change.field("OPERATION") == u"VIEW Access";
        case Operation::Edit:
            return in(".LOGTBL") && change.field("OPERATION") == u"EDIT Access";
        case Operation::Change:
            return altered("TITLE");
        case Operation::MoveFiles:
            return altered("PROJECT");
        case Operation::TakeOffline:
            return became("ONLINE", "OFFLINE");
        case Operation::CopyOut:
            return became("ONLINE", "REMOTE");
        case Operation::BringToMain:
            return change.where == u"SCANDB.NEWMAIN" && change.isGone();
        case Operation::RenewReport:
            return in(".NEWMAIN") && !change.isNew() && change.field("SHEETNO") == u"92";
        case Operation::ReplaceFile:
        case Operation::CollectFile:
            return !change.isNew() && !change.isGone() && fileMatches("^Projects/.*_01_.*TXT$");
        case Operation::Supersede:
            return pressed.contains("Collect New Revision") && in("ARCHDB.NEWMAIN") && change.isNew();
        case Operation::Archive:
            return pressed.contains("Properties") && in("ARCHDB.NEWMAIN") && change.isNew();
        case Operation::ArchiveInBatch:
            return pressed.contains("Batch Operations") && in("ARCHDB.NEWMAIN") && change.isNew();
        case Operation::Recycle:
            return change.isNew() && fileMatches("^Recycle/");
        case Operation::Approve:
            return altered("APPROVED");
        case Operation::Sign:
            return in(".WORKFLOWENTRIES") && change.field("SIGNED") == u"Yes";
        case Operation::AttachToIssueNote:
            return in(".WORKFLOWDOCS") && change.field("TYPE") == u"ISN";
        case Operation::Issue:
            // The next revision may be under way already.
            return (became("ISSUE", "ISSUED") || became("ISSUE", "ISSUED_")) &&
                   !change.was("ISSUE").startsWith("ISSUED");
        case Operation::TakeIssued:
            return pressed.contains("Import") && became("ISSUE", "ISSUED");
        case Operation::Release:
            return became("ISSUE", "ISSUED_") && change.was("ISSUE") == u"ISSUED";
        case Operation::DeleteChange:
            return became("ISSUE", "ISSUED") && change.was("ISSUE") == u"ISSUED_";
        case Operation::EditPartsList:
            return in(".PARTSLISTBL");
        case Operation::ChoosePart:
            return altered("PARTNO");
        case Operation::AlterTrustees:
            return in(".SECURITYTBL");
        case Operation::AskToRegister:
            return in(".TASKLIST") || in(".TASKDOC");
        case Operation::AskToPublish:
            return in(".PublishRequest");
    }
    return false;
}
