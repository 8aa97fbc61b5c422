#include "docfiles/reference_check.h"

#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/afterwards.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/links.h"
#include "register/read.h"
#include "register/references.h"
#include "startup/access_rights.h"

bool CheckRefs2k(const DocRecord& document) {
    const QString extension = fnSafeTrim(document.EXT).toUpper();
    if (extension != ".DWG" && extension != ".DGN") return true;
    const DocKey key = GetDocKey(document);
    if (key.DWGNO.isEmpty()) return false;

    bool ok = false;
    const auto check = [&] {
        QList<DocKey> references = links::documents(
            BorrowedTable("REFERENCE", registerKey(key.DBSOURCE)), "[REFDWGNO],[REFSHEETNO],[REFDBSOURCE]",
            "[DWGNO] = ? AND [SHEETNO] = ? ORDER BY [REFDWGNO]", {key.DWGNO, key.SHEETNO});
        bool issued = references.isEmpty(), notIssued = false;
        references.removeIf(isExternal);
        for (DocKey& one : references)
            if (one.DBSOURCE.isEmpty()) one.DBSOURCE = "ARCH";
        const QList<std::optional<DocRecord>> documents = findDocuments(references);
        for (qsizetype at = 0; at < references.size(); ++at) {
            const DocKey& one = references[at];
            const auto& found = documents[at];
            if (!found) continue;
            if (statusOf(*found) == Status::Issued) {
                issued = true;
                continue;
            }
            notIssued = true;
            // It may have been named by a list that came with the drawing.
            const QString name =
                mayKnowOf(*found) ? one.DWGNO + " Sht. " + one.SHEETNO : "that you may not see";
            ask::message("The Document :" + key.DWGNO + " Sht. " + key.SHEETNO +
                             " has a \r\nreference document " + name + "\r\nwhich is not issued ",
                         ask::Icon::Exclamation);
        }
        ok = issued && !notIssued;
    };
    // A list that came with the drawing may name thousands.
    ask::tellTogether(ask::toldBy([&] { attempt("CheckRefs2k:", check, ask::Icon::Critical); }));
    return ok;
}
