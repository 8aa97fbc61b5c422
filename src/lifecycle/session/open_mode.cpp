#include "lifecycle/session/open_mode.h"

#include "docfiles/owners.h"
#include "docfiles/session/edit_session.h"
#include "foundation/file_helpers.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "startup/operations.h"
#include "startup/state.h"

OpenMode DecideOpenMode(const DocRecord& document) {
    bool viewOnly = false, cancelled = false;
    const auto unless = [&](bool against, const QString& text, const QString& title = ask::productName) {
        if (against) (ask::confirmed(text, ask::Icon::Question, title) ? viewOnly : cancelled) = true;
    };
    const QList<Objection> against = objectionsTo(Operation::Edit, document);
    const auto stands = [&](Objection::Kind kind) {
        return std::ranges::any_of(against, [&](const Objection& one) { return one.kind == kind; });
    };
    const QString proceed = "\r\n Would you like to proceed ", file = fnSafeTrim(document.DWGFILE);

    unless(stands(Objection::State), "Document Is Issued, Session Is View Only," + proceed,
           "Issued Document");
    unless(stands(Objection::Workflow),
           "The Document is locked awaiting sign-off in a workflow.\r\nOpen View Only ?",
           "Locked in Workflow");
    unless(stands(Objection::InUse), "Document Is in use by " + document.USE.trimmed() + proceed,
           "Document In Use");
    unless(stands(Objection::NotAtHand), "Document Is currentley offline, Session is view only " + proceed);
    unless(stands(Objection::Register),
           "Document Is in the scanned database, Session is view only " + proceed);
    unless(stands(Objection::Person),
           "Your security rights only allow view access, Session is view only " + proceed);
    cancelled |= refused(
        objectionTo(Operation::View, document).isEmpty() ? "" : "Your security do not allow view access");
    // Of what is in force it says nothing new: the program has given it that itself.
    unless(!stands(Objection::State) && fnFileExists(file) && files::readOnly(file),
           "The document has a read only attribute, so session is view only" + proceed);
    viewOnly |= !CheckDocOwner(document);
    return cancelled ? OpenMode::Cancelled : viewOnly ? OpenMode::View : OpenMode::Edit;
}

std::optional<QString> LocateDocFile(const DocRecord& document) {
    QString path = fnSafeTrim(document.DWGFILE);
    while (!fnFileExists(path)) {
        if (!isOnRemovableMedium(document)) {
            ask::message("Associated Document File Missing", ask::Icon::Exclamation, "Warning !!!");
            return {};
        }
        if (path.size() <= 2) return {};  // also when the person has cancelled
        const QString withoutDrive = path.at(1) == u':' ? path.mid(2) : path;
        for (const QString& drive : {glb_strLocalPath.trimmed().left(1), glb_strRemDrive.trimmed().left(1)})
            if (!drive.isEmpty() && fnFileExists(drive + ':' + withoutDrive))
                return drive + ':' + withoutDrive;
        path = ask::input({"Enter path to find file", "Vellumark Removable Drive", withoutDrive})
                   .value_or(QString())
                   .trimmed();
    }
    return path;
}
