#include "lifecycle/create/counterparts.h"

#include "config/condition.h"
#include "docfiles/known_drawings.h"
#include "docfiles/name_words.h"
#include "docfiles/numbers.h"
#include "docfiles/received_names.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

/// What our drawing came as but for the revision: once we have "A-101_B_Roof", "A-101_Roof" is one of its
/// revisions as well, and "A-101_Cover letter" a document of its own.
std::optional<KnownDrawing> drawingThatCameAs(const DocRecord& incoming) {
    const QString name = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE));
    const QList<Word> words = wordsOf(RemoveExtension(name).toUpper());
    const QString number = joined(words.first(sizeOfNumber(words)));
    // Somebody may have given it another number, because it is another drawing.
    if (number.isEmpty() || !fnSafeTrim(incoming.DWGNO).startsWith(number)) return {};
    const auto commonName = [](const QString& path) {
        return RemoveExtension(nameWithoutRevision(nameBeforeCopying(GetFileNameOfPath(path))));
    };
    const QString common = commonName(name);
    const Condition isNumbered = columnBeginsWith("DWGNO", number);
    QList<TableQuestion> questions;
    for (const char* source : {"ARCH", "MAIN"})
        questions.append({"NEWMAIN", source, "[DWGNO],[SHEETNO],[REVDESCRIPTION],[SEEDFILE]", isNumbered.text,
                          isNumbered.values});
    QHash<QString, KnownDrawing> ours;  // by what they came as
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        const KnownDrawing one{row.text(0).trimmed(), row.text(1).trimmed(),
                               row.text(2).section('~', 0, 0).trimmed()};
        const bool isOther =
            one.number.size() > number.size() && one.number[number.size()].isLetterOrNumber();
        if (!isOther) ours.insert(row.text(3).trimmed(), one);
    });
    for (const auto& [file, drawing] : ours.asKeyValueRange())
        if (values::same(commonName(file), common)) return drawing;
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
    if (!found) {
        auto ours = drawingOfFiles(withoutLegend(number, legend), incoming.SHEETNO);
        if (!ours) ours = drawingThatCameAs(incoming);
        if (ours)
            found =
                FindLatestRevisionDoc(ours->number, ours->sheet,
                                      legendAtEnd(ours->number, ours->legend) > 0 ? ours->legend : QString());
    }
    if (!found) return {};
    const auto latest =
        findDocument(found->document.DWGNO, found->document.SHEETNO, found->document.DBSOURCE);
    // One that has been archived just now must not pass for none at all.
    return latest ? latest : findDocument(found->document.DWGNO, found->document.SHEETNO, "ARCH");
}
