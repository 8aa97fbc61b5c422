#include "docfiles/session/open_mode.h"

#include "docfiles/owners.h"
#include "docfiles/session/edit_session.h"
#include "foundation/file_helpers.h"
#include "platform/files/files.h"
#include "startup/access_rights.h"
#include "startup/state.h"

bool checkMayView(const DocRecord& document) {
    if (glb_blnSecViewDoc && GetDocRights(document, fnSafeTrim(glb_strUserName)).View &&
        maySeeStatus(document.ISSUE))
        return true;
    ask::message("Your security do not allow view access", ask::Icon::Exclamation);
    return false;
}

OpenMode DecideOpenMode(const DocRecord& document) {
    bool viewOnly = false, cancelled = false;
    const auto unless = [&](bool against, const QString& text, const QString& title = ask::productName) {
        if (against) (ask::confirmed(text, ask::Icon::Question, title) ? viewOnly : cancelled) = true;
    };
    const QString proceed = "\r\n Would you like to proceed ";
    const QString issue = fnSafeTrim(document.ISSUE).toUpper(), file = fnSafeTrim(document.DWGFILE);

    unless(issue.startsWith("ISSUED") || issue == "ARCHIVED",
           "Document Is Issued, Session Is View Only," + proceed, "Issued Document");
    unless(issue == "IN-WORKFLOW",
           "The Document is locked awaiting sign-off in a workflow.\r\nOpen View Only ?",
           "Locked in Workflow");
    unless(!isFree(document), "Document Is in use by " + document.USE.trimmed() + proceed, "Document In Use");
    unless(values::same(fnSafeTrim(document.ONLINE), u"OFFLINE"),
           "Document Is currentley offline, Session is view only " + proceed);
    unless(values::same(fnSafeTrim(document.DBSOURCE), u"SCAN"),
           "Document Is in the scanned database, Session is view only " + proceed);
    unless(!glb_blnSecEditDoc || !GetDocRights(document, fnSafeTrim(glb_strUserName)).Edit,
           "Your security rights only allow view access, Session is view only " + proceed);
    cancelled |= !checkMayView(document);
    unless(fnFileExists(file) && files::readOnly(file),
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
        if (path.size() <= 2) return {};
        const QString withoutDrive = path.mid(2);
        for (const QString& drive : {glb_strLocalPath.trimmed().left(1), glb_strRemDrive.trimmed().left(1)})
            if (!drive.isEmpty() && fnFileExists(drive + ':' + withoutDrive))
                return drive + ':' + withoutDrive;
        path = ask::input({"Enter path to find file", "Vellumark Removable Drive", withoutDrive})
                   .value_or(QString())
                   .trimmed();
        if (path.isEmpty()) return {};
    }
    return path;
}

bool isOnRemovableMedium(const DocRecord& document) {
    const QString where = fnSafeTrim(document.ONLINE).toUpper();
    return where == "REMOVABLE" || where == "REMOVEABLE";
}
