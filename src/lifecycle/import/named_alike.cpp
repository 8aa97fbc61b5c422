#include "lifecycle/import/named_alike.h"

#include <algorithm>

#include "config/condition.h"
#include "docfiles/application_papers.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "lifecycle/import/counterparts.h"
#include "lifecycle/import/name_likeness.h"
#include "lifecycle/import/other_accents.h"
#include "lifecycle/import/similar_drawings.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/access_rights.h"

QString mayBeRevisionOf(const DocRecord& ours) {
    return "May be a revision of " + sheetName(ours);
}

namespace {

/// We may have "A-101 Sheet 2" as sheet 02 of A-101, or under a number of its own.
bool isOtherSheet(const KnownDrawing& ours, const QString& sheet) {
    const QStringList forms = formsOfSheet(sheet);
    return !sheet.isEmpty() && !forms.contains(ours.sheet) && !forms.contains(sheetIn(ours.number + '.'));
}

Likeness likenessByName(const DocRecord& incoming) {
    const QString sheet = sheetIn(incoming.SEEDFILE);
    DocRecord asSheet = incoming;
    if (!sheet.isEmpty()) {
        asSheet.SHEETNO = sheet;
        asSheet.SEEDFILE = nameWithoutRevision(GetFileNameOfPath(incoming.SEEDFILE));
    }
    QMap<QString, KnownDrawing> alike = drawingsWithCode(asSheet, {"MAIN"});
    if (alike.isEmpty() && !sheet.isEmpty()) alike = drawingsWithCode(incoming, {"MAIN"});
    const QString title = titleIn(incoming.SEEDFILE);
    alike.removeIf([&](const auto& ours) { return areOthers(title, ours.key()); });
    // Several reports may have the code of one job, and a copy with remarks that of its drawing.
    const QStringList words = title.split(' ');
    const auto likeness = [&](const QString& other) {
        const QStringList its = other.split(' ');
        const auto shared =
            std::ranges::count_if(its, [&](const QString& word) { return words.contains(word); });
        return std::pair(2 * shared - its.size(), std::ranges::mismatch(title, other).in1 - title.begin());
    };
    const QStringList titles = alike.keys();
    const auto likest = alike.isEmpty()
                            ? drawingLike(incoming)
                            : std::optional(alike[*std::ranges::max_element(titles, {}, likeness)]);
    if (likest && isOtherSheet(*likest, sheet)) return {};
    const auto ours = likest ? findDocument(likest->number, likest->sheet, "MAIN") : std::nullopt;
    if (ours) {
        const bool isKnown = mayKnowOf(*ours) && !isOfOtherSubmission(*ours, incoming);
        return isKnown ? Likeness{mayBeRevisionOf(*ours), *ours} : Likeness();
    }
    // A side file or a person has given it a number that its name doesn't tell. HQ-10-04 doesn't follow
    // HQ-10-03.
    const QString drawing = withoutLegend(incoming.DWGNO, incoming.REVDESCRIPTION);
    DocRecord named = incoming;
    named.SEEDFILE = drawing + GetExtension(incoming.SEEDFILE);
    if (codeOf(incoming).isEmpty() && named.SEEDFILE != incoming.SEEDFILE && !drawing.isEmpty() &&
        !drawing.back().isDigit())
        return likenessByName(named);
    DocRecord latin = incoming;
    latin.DWGNO = withLatinTwins(incoming.DWGNO);
    latin.SEEDFILE = withLatinTwins(incoming.SEEDFILE);
    Likeness told = latin.DWGNO == incoming.DWGNO ? Likeness() : likenessByName(latin);
    if (!told.text.isEmpty()) told.text += ", whose number has other letters that look the same";
    return told;
}

/// Where a delivery has brought the revision before under that name, and somebody here has given it a number
/// of our own.
Likeness likenessToReceived(const DocRecord& incoming) {
    constexpr int shortest = 4, most = 1000, mostAlike = 20;
    const auto nameOf = [](const QString& file) {
        return RemoveExtension(nameWithoutRevision(nameBeforeCopying(file)));
    };
    const QString file = nameOnArrival(incoming.SEEDFILE), name = nameOf(file);
    // Each supplier has a "Datasheet", and only one an A-101.
    const qsizetype shared = std::ranges::mismatch(file, name).in1 - file.begin();
    if ((name == RemoveExtension(file) && codeIn(file).isEmpty()) || shared < shortest) return {};
    QList<DocRecord> named;
    quietly([&] {
        const BorrowedTable receipts("INTRANSENTRIES", "CRVDB");
        const Condition begins = columnBeginsWith("origfile", file.left(shared));
        auto row = receipts->read("SELECT [Dwgno],[Sheetno],[Revd],[origfile] FROM " + receipts.quoted() +
                                      " WHERE " + begins.text + " ORDER BY [ID] DESC",
                                  begins.values);
        for (int rows = 0; rows < most && named.size() < mostAlike && row.next(); ++rows)
            if (values::same(nameOf(row.text(3).trimmed()), name))
                named.append({.DWGNO = row.text(0), .REVDESCRIPTION = row.text(2), .SHEETNO = row.text(1)});
    });
    const QString project = fnSafeTrim(incoming.PROJECT);  // each house has a roof
    for (const DocRecord& received : std::as_const(named))
        if (const auto ours = latestRevisionOf(received);
            ours && isInRegister(*ours, u"MAIN") && mayKnowOf(*ours) &&
            !isOfOtherSubmission(*ours, incoming) &&
            (project.isEmpty() || values::same(fnSafeTrim(ours->PROJECT), project)))
            return {mayBeRevisionOf(*ours), *ours};
    return {};
}

}  // namespace

Likeness likenessToOurs(const DocRecord& incoming, bool hasTypedNumber) {
    const Likeness named = likenessByName(incoming);
    return named.text.isEmpty() && !hasTypedNumber ? likenessToReceived(incoming) : named;
}

std::optional<DocRecord> namedAlikeIn(const DocKey& folder, const QString& file) {
    const auto nameOf = [](const QString& path) {
        return withoutAccents(nameWithoutRevision(nameOnArrival(path)));
    };
    QStringList numbers;
    for (const DocKey& filed : ReturnFolderSubEntries(folder)) numbers += filed.DWGNO;
    const QString name = nameOf(file);
    QList<DocKey> ofItsType, others;
    rowsOf(BorrowedTable("NEWMAIN", "MAIN"), "[DWGNO],[SHEETNO],[SEEDFILE]", "DWGNO", numbers,
           [&](const database::Reader& row) {
               const QString theirs = nameOf(row.text(2));
               if (RemoveExtension(theirs) == RemoveExtension(name))
                   (theirs == name ? ofItsType : others).append({row.text(0), row.text(1), "MAIN"});
           });
    if (ofItsType.isEmpty() && others.isEmpty()) return {};
    const auto application = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE);
    const auto isExample = [&](const DocRecord& one) {
        return application && isOfOtherSubmission(one, *application);
    };
    const auto latest = [](const DocKey& one) { return std::pair(one.DWGNO.size(), one.DWGNO); };
    for (QList<DocKey>* alike : {&ofItsType, &others}) {
        std::ranges::sort(*alike, std::greater(), latest);
        for (const auto& document : findDocuments(*alike))
            if (document && mayKnowOf(*document) && !isExample(*document)) return document;
    }
    return {};
}
