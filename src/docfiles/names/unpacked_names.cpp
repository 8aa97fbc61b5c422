#include "docfiles/names/unpacked_names.h"

#include <QRegularExpression>
#include <algorithm>

#include "docfiles/known_drawings.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/words.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "platform/values/values.h"
#include "register/revisions.h"

namespace {

/// More than a trade, a day or a revision: "A-101", but also "Plan1".
bool haveFigures(const QList<Word>& words) {
    static const QRegularExpression figure("\\d");
    return std::ranges::any_of(
        words, [](const Word& word) { return word.meaning != Meaning::Day && word.text.contains(figure); });
}

}  // namespace

QString nameOfUnpacked(const QString& archive, const QString& document) {
    const QString outer = RemoveExtension(archive), inner = RemoveExtension(document);
    const auto tellsRevision = [](const QString& name) { return nameWithoutRevision(name) != name; };
    const auto wordsIn = [](const QString& name) {
        return wordsOf(nameBeforeDots(nameWithoutRevision(name)).toUpper());
    };
    const auto drawingOf = [](const ParsedFileName& named) {
        return withoutLegend(named.number, named.revision);
    };
    const ParsedFileName outside = drawingNamed(archive), inside = drawingNamed(document);
    const bool outerTells = tellsRevision(archive), innerTells = tellsRevision(document);
    if (!haveFigures(wordsIn(archive))) {
        static const QRegularExpression onlyRevision("^(Rev|Revision|Index)?$",
                                                     QRegularExpression::CaseInsensitiveOption),
            onlyFigures("^\\d{3,}$");
        // "Plan 1" and "Layout1" are in many archives.
        const bool isNumber = sizeOfNumber(wordsIn(document)) > 0 || drawingOf(inside).contains(onlyFigures);
        const bool isBetter = isNumber || (innerTells && !outerTells);
        if (!isBetter && !drawingOf(outside).contains(onlyRevision)) return outer;
        return outerTells && !innerTells ? inner + '_' + outside.revision : inner;
    }
    if (outerTells != innerTells) return innerTells ? inner : outer;
    if (values::same(drawingOf(outside), drawingOf(inside))) return inner;
    const auto isOurs = [&](const ParsedFileName& named) {
        return drawingOfFiles(drawingOf(named), named.sheet.isEmpty() ? "01" : named.sheet).has_value();
    };
    // "102" may be a job's number or a drawing's, and "TR-012" a delivery's.
    const bool mayBeInner = sizeOfNumber(wordsIn(document)) > 0 && !isOurs(outside),
               isNumber = sizeOfNumber(wordsIn(archive)) > 0;
    return mayBeInner && (!isNumber || isOurs(inside)) ? inner : outer;
}
