#include "docfiles/owners.h"

#include "foundation/db_access.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "register/document_state.h"

QString GetDocOwner(const QString& number, const QString& sheet) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read(
        "SELECT [CHECKED] FROM " + documents.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ?",
        {number, sheet});
    const QString owner = row.next() ? fnSafeTrim(row.text(0)).toUpper() : QString();
    return owner == "NO" ? QString() : owner;
}

void SetDocOwner(const QString& number, const QString& sheet, const QString& owner) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    documents->execute(
        "UPDATE " + documents.quoted() + " SET [CHECKED] = ? WHERE [DWGNO] = ? AND [SHEETNO] = ?",
        {owner.isEmpty() ? "No" : owner, number, sheet});
}

bool CheckDocOwner(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO), sheet = fnSafeTrim(document.SHEETNO);
    const QString owner = GetDocOwner(number, sheet);
    if (owner.isEmpty() || isOwner(owner, glb_strUserName)) return true;
    ask::message("Document " + number + " sht. " + sheet + "\r\nis checked out to " + owner +
                     "\r\nYou will only have view access",
                 ask::Icon::Information, "Vellumark");
    return false;
}
