#include "lifecycle/import/counterparts.h"

#include "docfiles/known_drawings.h"
#include "docfiles/numbers.h"
#include "foundation/text.h"
#include "lifecycle/import/similar_drawings.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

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

bool haveOneNumber(const DocRecord& one, const DocRecord& other) {
    const auto numberOf = [](const DocRecord& document) {
        return withoutLegend(fnSafeTrim(document.DWGNO), fnSafeTrim(document.REVDESCRIPTION));
    };
    return values::same(numberOf(one), numberOf(other));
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
    const auto isArchived = [](const RevisionFound& one) {
        return registerKey(one.document.DBSOURCE) == u"ARCH";
    };
    // Somebody may have archived J-100-A by hand, and the drawing gone on as J-100/B.
    if (!found || isArchived(*found)) {
        auto ours = drawingOfFiles(withoutLegend(number, legend), incoming.SHEETNO);
        if (!ours && !found) ours = drawingNamedAlike(incoming);
        const auto other =
            ours ? FindLatestRevisionDoc(ours->number, ours->sheet,
                                         legendAtEnd(ours->number, ours->legend) > 0 ? ours->legend : "")
                 : std::nullopt;
        if (other && (!found || !isArchived(*other))) found = other;
    }
    if (!found) return {};
    const auto latest =
        findDocument(found->document.DWGNO, found->document.SHEETNO, found->document.DBSOURCE);
    // One that has been archived just now must not pass for none at all.
    return latest ? latest : findDocument(found->document.DWGNO, found->document.SHEETNO, "ARCH");
}
