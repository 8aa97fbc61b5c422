#include "lifecycle/create/counterparts.h"

#include <QRegularExpression>

#include "config/state.h"
#include "desktop/search/condition.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

/// How the files of all revisions of a drawing are named, up to their sheets.
QString nameOfFiles(const QString& number, const QString& legend) {
    return MakeRealFileName(withoutLegend(number, legend), {}, {}, {}).chopped(1);
}

/// Where files are called by counters, a drawing's number has to tell.
Condition mayBeNamed(const QString& name, const QString& drawing) {
    static const QRegularExpression signs(R"([-\\/.+:*?"<>|])");
    if (glb_ServerSettings.RealNames)
        return columnBeginsWith("DRGNO", name) || columnBeginsWith("DWGNO", drawing);
    return {"[DWGNO] LIKE ?", {QString(drawing).replace(signs, "_") + glb_strWildcard}};
}

/// The latest revision of the drawing whose files are named as those of this number, when neither has the
/// other's: a number may have signs that no file name can. What we send out as "J-100_01_B" is J/100/B here.
std::optional<RevisionFound> FindDrawingByName(const QString& number, const QString& legend,
                                               const QString& sheet) {
    const QString drawing = withoutLegend(number, legend), name = nameOfFiles(number, legend);
    if (drawing.isEmpty()) return {};
    const Condition wanted =
        mayBeNamed(name, drawing) && columnIsOneOf("SHEETNO", formsOfSheet(fnSafeTrim(sheet)));
    for (const char* source : {"MAIN", "ARCH"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read(
            "SELECT [DWGNO],[SHEETNO],[REVDESCRIPTION] FROM " + documents.quoted() + " WHERE " + wanted.text,
            wanted.values);
        while (row.next()) {
            const QString ours = row.text(0).trimmed(), own = row.text(2).section('~', 0, 0).trimmed();
            if (values::same(nameOfFiles(ours, own), name))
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
