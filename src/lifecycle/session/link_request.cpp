#include "config/condition.h"
#include "docfiles/local_files.h"
#include "docfiles/services.h"
#include "foundation/db_access.h"
#include "foundation/provided.h"
#include "foundation/text.h"
#include "lifecycle/session/open_document.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "startup/state.h"

namespace {

QList<DocRecord> sheetsWhere(const Condition& condition) {
    QList<DocRecord> sheets;
    const BorrowedTable documents("NEWMAIN", "CRVDB");
    auto row =
        documents->read("SELECT [DWGNO],[SHEETNO],[TITLE],[PROJECT],[ISSUE] FROM " + documents.quoted() +
                            " WHERE " + condition.text + " ORDER BY [SHEETNO],[DWGNO]",
                        condition.values);
    while (row.next()) sheets.append(documentOf(row, "MAIN"));
    return sheets;
}

/// The sheets of that number, else of all numbers that begin so; only those that the person may know of.
QList<DocRecord> matchesOf(const QString& number) {
    if (number.trimmed().isEmpty()) return {};
    QList<DocRecord> sheets = sheetsWhere(columnIs("DWGNO", number));
    if (sheets.isEmpty()) sheets = sheetsWhere(columnBeginsWith("DWGNO", number));
    sheets.removeIf([](const DocRecord& sheet) { return !mayKnowOf(sheet); });
    return sheets;
}

}  // namespace

void ResolveLinkRequest() {
    const QString request = localFile("VMLINK.REQ");
    if (!files::exists(request)) return;
    const QList<DocRecord> matches = matchesOf(files::readLines(request).value(0));
    if (matches.isEmpty()) {
        ask::message("A link matching that description could not be found");
    } else if (matches.size() == 1) {
        (void)OpenDocByKey(GetDocKey(matches.first()));
    } else if (auto* windows = provided<SessionWindows>()) {
        while (const auto chosen = windows->chooseLink(matches))
            if (OpenDocByKey(*chosen) != LinkOpened::Cancelled) return;
    }
}
