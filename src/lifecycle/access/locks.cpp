#include "lifecycle/access/locks.h"

#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/owners.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "register/document_state.h"
#include "register/read.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

bool isSupervisor() {
    if (!glb_blnSecSuper) ask::message("You need to be a supervisor to do this", Icon::Information);
    return glb_blnSecSuper;
}

bool change(const DocRecord& document, QString DocRecord::*field, const QString& value,
            const QStringList& reliedOn = {}) {
    DocRecord wanted = document;
    wanted.*field = value;
    const ChangeResult result = changeDocument(document, wanted, reliedOn);
    if (refused(result.error)) return false;
    RefreshDesktopRow(result.document);
    return true;
}

bool canBeOwned(const DocRecord& document) {
    return glb_ServerSettings.Owners && !GetDocKey(document).DWGNO.isEmpty() &&
           isInRegister(document, u"MAIN");
}

}  // namespace

void clearFileLocks() {
    if (!isSupervisor() || !ask::confirmed("Before Removing Locks You must Ensure\r\nAll users are logged "
                                           "Out of Vellumark\r\nContinue Removing Locks ????\r\n",
                                           Icon::Question, "Warning"))
        return;
    const auto clear = [] {
        Displaymes("Searching For And Removing Locks", "SEARCH");
        const auto close = qScopeGuard([] { Displaymes({}); });
        const BorrowedTable documents("NEWMAIN", "CRVDB");
        documents->execute("UPDATE " + documents.quoted() + " SET [USE] = 'NO' WHERE [USE] <> 'NO'");
    };
    if (attempt("Clear File Locks:", clear))
        ask::message("Document/s unlocked", Icon::Information, "Please Note");
}

void clearRegisterLocks() {
    if (!isSupervisor()) return;
    const QString folder = glb_strCentralPath.trimmed() + "\\REGS";
    const QStringList locks = files::list(folder, "*.LOC");
    QStringList stayed;
    for (const QString& lock : locks)
        if (!quietly([&] { files::remove(folder + '\\' + lock); })) stayed.append(lock);
    const QString count = QString::number(locks.size() - stayed.size()) + " Register/s Unlocked";
    if (stayed.isEmpty())
        ask::message(count, Icon::Information);
    else
        ask::message(count + "\r\nThese locks could not be deleted: " + stayed.join(", "), Icon::Exclamation);
}

void clearLock(const DocRecord& document) {
    if (isSupervisor() &&
        ask::confirmed("You are about to unlock this document\r\nOnly proceed if you are sure the "
                       "document\r\nis not in use.\r\nUnlock file ?",
                       Icon::Question, "Vellumark - Override") &&
        change(document, &DocRecord::USE, "NO", {"USE"}))
        ask::message("Document unlocked", Icon::Information);
}

void makePublic(const DocRecord& document) {
    if (canBeOwned(document) && (glb_blnSecSuper || isOwner(document.CHECKED, glb_strUserName)) &&
        !refused(objectionTo(Operation::Change, document)))
        change(document, &DocRecord::CHECKED, "No");
}

void setOwner(const DocRecord& document) {
    QString chosen;
    const auto choose = [&] {
        const DocKey key = GetDocKey(document);
        if (const QString owner = GetDocOwner(key.DWGNO, key.SHEETNO); !owner.isEmpty()) {
            ask::message("Drawing already owned by " + owner, Icon::Information);
            return false;
        }
        chosen =
            ask::input({"Confirm name of new owner", ask::productName, glb_strUserName.trimmed().toUpper()})
                .value_or(QString())
                .trimmed()
                .toUpper();
        return !chosen.isEmpty();
    };
    if (canBeOwned(document) && permitted(Operation::Change, document, choose))
        change(document, &DocRecord::CHECKED, chosen);
}
