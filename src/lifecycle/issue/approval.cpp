#include "lifecycle/issue/approval.h"

#include "config/state.h"
#include "docfiles/numbering.h"
#include "foundation/file_helpers.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/add_to_desk.h"
#include "register/desk_list.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

const QString unable = QStringLiteral("Unable to Approve");

std::optional<ask::Message> objectionTo(const DocRecord& document, const std::optional<QString>& level) {
    const auto box = [](const QString& text, Icon icon, const QString& title) {
        return ask::Message{text, icon, ask::Buttons::Ok, title};
    };
    static const QStringList notApproved = {"", "No", "Not Approved"};
    const QList<Objection> against = objectionsTo(Operation::Approve, document);
    const auto first = [&](bool person) -> std::optional<ask::Message> {
        for (const auto& [kind, text] : against)
            if ((kind == Objection::Person) == person)
                return box(text, Icon::Exclamation, person ? unable : "Warning !!!");
        return {};
    };
    if (const auto refusal = first(true)) return refusal;
    if (!notApproved.contains(fnSafeTrim(document.APPROVED), Qt::CaseInsensitive))
        return box("Unable to approve drawing because it is already approved", Icon::Critical, unable);
    if (const auto refusal = first(false)) return refusal;
    if (!level)
        return box("Unable to approve because there is no Approval type register definition",
                   Icon::Exclamation, ask::productName);
    if (level->isEmpty() && glb_ServerSettings.ApprovalRequiresChange)
        return box(
            "Unable to approve drawing because it was not\r\nCreated from a register with approval enabled",
            Icon::Exclamation, unable);
    if (RevisionOrder(document.DRAWINGREGISTER).goesOnFrom(*level, document.REVDESCRIPTION))
        return box(sheetName(document) + " is beyond " + *level + ", the level that an approval gives",
                   Icon::Exclamation, unable);
    return {};
}

bool store(DocRecord& document, const DocRecord& approved) {
    const DocKey from = GetDocKey(document), to = GetDocKey(approved);
    const bool renumbered = !values::same(from.DWGNO, to.DWGNO);
    const auto work = [&] {
        const auto number = lockRevisions(approved);
        // The main register comes last: until it has the new number, approving again finishes the work.
        JointTransaction whole(
            {.before = renumbered ? partsDatabase() + QStringList{"ARCH", "SCAN"} : QStringList(),
             .made = to});
        const DocRecord stored = require(changeDocument(document, approved, {"ISSUE", "USE"}));
        if (renumbered) relationsFollow(from, to);
        transmittalsFollow(document, stored);
        if (approved.REVDESCRIPTION != document.REVDESCRIPTION) {
            addRevisionStep(document, stored, approved.APPROVED);
            recipientsWaitAgain(stored);
        }
        whole.commit();
        document = stored;
    };
    if (!attempt("The document has not been approved\r\n", work, Icon::Exclamation, unable)) return false;
    if (renumbered) {
        itemsFollow(from, to);
        leaveOldNumber(from, to);
    }
    return true;
}

bool applyForApproval(DocRecord& document, const QString& level) {
    DocRecord applying = document;
    applying.APPROVED = "Applying for approval [" + level + "]";
    if (!store(document, applying)) return false;
    RefreshDesktopRow(document);
    const DocKey key = GetDocKey(document);
    ask::message(key.DWGNO + " Sht " + key.SHEETNO + " Application for approval enabled", Icon::Information);
    return true;
}

DocRecord approvedAt(const DocRecord& document, const QString& level) {
    const DocKey old = GetDocKey(document);
    DocRecord approved = document;
    approved.REVDESCRIPTION = level;
    // A number that doesn't tell the revision stays.
    if (const qsizetype legend = legendAtEnd(old.DWGNO, document.REVDESCRIPTION); legend > 0)
        approved.DWGNO = old.DWGNO.chopped(legend) + level;
    return approved;
}

/// False when it was refused or broken off.
bool askForNote(const DocRecord& document, DocRecord& approved) {
    if (refused(objectionToNumber(approved.DWGNO, document.SHEETNO, GetDocKey(document)))) return false;
    approved.APPROVED = askApprovalNote("Approving Drawing");
    return !approved.APPROVED.isEmpty();
}

bool approveNow(DocRecord& document, const DocRecord& approved) {
    const DocKey old = GetDocKey(document);
    if (!store(document, approved)) return false;
    if (GetDocKey(document) != old) attempt({}, [&] { replaceOnDesk(old, document); });
    RefreshDesktopRow(document, old);
    return true;
}

}  // namespace

std::optional<QString> approvalLevelOf(const QString& drawingRegister) {
    const QString file =
        glb_strCentralPath.trimmed() + "\\REGS\\" + files::cleanName(fnSafeTrim(drawingRegister) + ".RSF");
    if (!fnFileExists(file)) return {};
    const QStringList lines = files::readLines(file);
    const qsizetype marker = lines.lastIndexOf("..Approved Section..");
    return marker < 0 ? QString() : lines.value(marker + 1).trimmed();
}

bool approveDocument(DocRecord& document) {
    const auto level = approvalLevelOf(document.DRAWINGREGISTER);
    if (const auto objection = objectionTo(document, level)) {
        ask::message(*objection);
        return false;
    }
    const bool now = !glb_ServerSettings.ApprovalRequiresChange;
    DocRecord approved = approvedAt(document, level.value());
    const auto confirmed = [&] {
        const DocKey key = GetDocKey(document);
        return ask::confirmed("Are you sure you wish to Approve \r\nDwgno " + key.DWGNO + " Sheet No. " +
                                  key.SHEETNO + "\r\nTo approved level " + *level + "\r\n",
                              Icon::Question, "Confirm Approval") &&
               (!now || askForNote(document, approved));
    };
    if (level->isEmpty() || !permitted(Operation::Approve, document, confirmed)) return false;
    return now ? approveNow(document, approved) : applyForApproval(document, *level);
}
