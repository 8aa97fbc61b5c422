#include "lifecycle/create/counterparts.h"

#include <QRegularExpression>

#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

/// The latest revision of the drawing whose files are named as those of this number, when neither has the
/// other's: a number may have signs that no file name can. What we send out as "J-100_01_B" is J/100/B here.
std::optional<RevisionFound> FindDrawingByName(const QString& number, const QString& legend,
                                               const QString& sheet) {
    static const QRegularExpression signs(R"([-\\/.+:*?"<>|])");
    const auto nameOf = [](const QString& whole, const QString& ending) {
        return MakeRealFileName(withoutLegend(whole, ending), {}, {}, {});
    };
    const QString name = nameOf(number, legend), drawing = withoutLegend(number, legend);
    if (drawing.isEmpty()) return {};
    const QStringList sheets = formsOfSheet(fnSafeTrim(sheet));
    database::Values asked{QString(drawing).replace(signs, "_") + glb_strWildcard};
    for (const QString& form : sheets) asked += form;
    for (const char* source : {"MAIN", "ARCH"}) {
        const BorrowedTable documents("NEWMAIN", source);
        const QString table = documents.quoted();
        // The numbers alone are read from their index, however many there are.
        auto row = documents->read("SELECT [DWGNO],[SHEETNO],[REVDESCRIPTION] FROM " + table +
                                       " WHERE [DWGNO] IN (SELECT [DWGNO] FROM " + table +
                                       " WHERE [DWGNO] LIKE ?) AND [SHEETNO] IN (" +
                                       QStringList(sheets.size(), "?").join(',') + ')',
                                   asked);
        while (row.next()) {
            const QString ours = row.text(0).trimmed(), own = row.text(2).section('~', 0, 0).trimmed();
            if (values::same(nameOf(ours, own), name))
                return FindLatestRevisionDoc(ours, row.text(1), legendAtEnd(ours, own) > 0 ? own : QString());
        }
    }
    return {};
}

}  // namespace

std::optional<DocRecord> sameRevisionOf(const DocRecord& incoming, const DocRecord& latest) {
    const QString legend = fnSafeTrim(incoming.REVDESCRIPTION), number = fnSafeTrim(latest.DWGNO);
    if (legend.isEmpty()) return {};
    if (values::same(fnSafeTrim(latest.REVDESCRIPTION), legend)) return latest;
    const QString ours = numberAt(number, latest.REVDESCRIPTION, legend);
    // That has been looked for. A file's name is read in capitals, and the databases tell Ü from ü.
    if (ours == fnSafeTrim(incoming.DWGNO)) return {};
    const auto found = findDocument(ours, latest.SHEETNO, "MAIN");
    return found ? found : findDocument(ours, latest.SHEETNO, "ARCH");
}

bool isEarlier(const DocRecord& incoming, const DocRecord& registered) {
    return RevisionOrder(registered.DRAWINGREGISTER)
               .legends(fnSafeTrim(incoming.REVDESCRIPTION), fnSafeTrim(registered.REVDESCRIPTION)) < 0;
}

std::optional<DocRecord> latestRevisionOf(const DocRecord& incoming) {
    // Only a number that ends in its legend has relatives: "PUMP2" at revision A is no revision of "PUMP1".
    const auto endsInLegend = [](const QString& number, const QString& legend) {
        return number.endsWith(legend, Qt::CaseInsensitive);
    };
    const QString number = fnSafeTrim(incoming.DWGNO), legend = fnSafeTrim(incoming.REVDESCRIPTION);
    auto found =
        FindLatestRevisionDoc(number, incoming.SHEETNO, endsInLegend(number, legend) ? legend : QString());
    if (found && !endsInLegend(found->document.DWGNO, found->legend.section('~', 0, 0).trimmed()))
        found = FindLatestRevisionDoc(number, incoming.SHEETNO, {});
    // A number without a legend gets one with its second revision (numberAt).
    if (!found && !legend.isEmpty() && number.endsWith('/' + legend, Qt::CaseInsensitive))
        found = FindLatestRevisionDoc(number.chopped(legend.size() + 1), incoming.SHEETNO, {});
    if (!found)
        found =
            FindDrawingByName(number, endsInLegend(number, legend) ? legend : QString(), incoming.SHEETNO);
    if (!found) return {};
    const auto latest =
        findDocument(found->document.DWGNO, found->document.SHEETNO, found->document.DBSOURCE);
    // One that has been archived just now must not pass for none at all.
    return latest ? latest : findDocument(found->document.DWGNO, found->document.SHEETNO, "ARCH");
}
