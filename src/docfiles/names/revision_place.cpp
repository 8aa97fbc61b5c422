#include "docfiles/names/revision_place.h"

#include <QRegularExpression>

#include "docfiles/known_drawings.h"
#include "docfiles/names/registered_numbers.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/numbers.h"
#include "platform/values/values.h"

namespace {

/// "Rev B", "RevB" and "Version 2" are revisions wherever they stand, "Index b" at the end or right behind
/// the number.
std::optional<RevisionPlace> calledRevision(const QList<Word>& words, qsizetype at, qsizetype number) {
    static const QRegularExpression call("^(" + vocabulary::callsOfRevisions() + ")"),
        legend(R"(^([A-Z]{1,2}|[A-Z]?\d{1,2}|0\d\d|\d{1,2}[A-Z])$)");
    const Word &word = words[at], &before = words[at - 1];
    if (word.meaning == Meaning::Revised) return RevisionPlace{at, at + 1, QString(word.text).remove(call)};
    const bool hasPlaceOfIndex = at + 1 == words.size() || (number > 0 && at == number + 1);
    const bool isCalled =
        before.meaning == Meaning::Revision ||
        (before.meaning == Meaning::Version && word.meaning == Meaning::Figures) ||
        (before.meaning == Meaning::Index && hasPlaceOfIndex && word.is({Meaning::Letter, Meaning::Figures}));
    if (isCalled && at > 1 && legend.match(word.text).hasMatch())
        return RevisionPlace{at - 1, at + 1, word.text};
    return {};
}

/// "A-101-P03", "A-101 Plan P03 - S2", "Ground Floor Plan P02" and "J1234 Roof P02". "Pump P02" is another
/// pump than P01.
bool isStage(const QList<Word>& words, qsizetype at, qsizetype number) {
    static const QRegularExpression job("^J\\d{4,}$");
    const Word &word = words[at], &before = words[at - 1];
    const bool isBehindFigures =
        before.text.back().isDigit() &&
        (word.signs != u" " || (before.meaning == Meaning::Code && before.signs == u"-"));
    const bool isOfDrawing = number > 0 || isBehindFigures || (at > 1 && before.isPlan()) ||
                             (at > 1 && job.match(words.first().text).hasMatch());
    return word.meaning == Meaning::Stage && isOfDrawing;
}

/// "A-101 C", "A-101_C_Plan" and "A-101 Plan [C]". "Lot 101 C", "Lot-12 C" and "1234 Lot 12 C" are other lots
/// than B.
bool isLetterOfDrawing(const QList<Word>& words, qsizetype at, qsizetype number) {
    static const QRegularExpression lot(R"(^\p{L}+ |^\p{L}{3,}[-_]\d\d?$|[-_ ]\p{L}{3,} \d\d?$)");
    const Word& word = words[at];
    const bool isLast = at + 1 == words.size();
    if (word.meaning != Meaning::Letter) return false;
    if (isLast && word.isInBrackets()) return number > 0 || words[at - 1].text.back().isDigit();
    return at == number && (word.signs == u" ") == isLast && !lot.match(joined(words.first(at))).hasMatch();
}

/// "5_GR_001_b_F" is revision B, and F, P or V says whether that is final. "A-101-B-F" is revision F of sheet
/// B where we have that.
bool hasStateBehind(const QList<Word>& words, qsizetype at, qsizetype number) {
    static const QRegularExpression state("^[FPV]$");
    const Word &word = words[at], &last = words.last();
    return at == number && at + 2 == words.size() && word.meaning == Meaning::Letter && word.isJoined() &&
           last.isJoined() && state.match(last.text).hasMatch() &&
           !drawingOfFiles(joined(words.first(at)), word.text);
}

/// What stands before that is none: M in "AB1234-M-Plan-P1".
bool endsInLegend(const QList<Word>& words) {
    static const QRegularExpression legend("^([A-Z]|[PCTRV]\\d\\d?)$");
    const Word& last = words.last();
    return last.isJoined() && last.meaning != Meaning::Part && legend.match(last.text).hasMatch();
}

/// "Plan_B" and "Site plan-02" end in a revision. Plan-GF, 1234-A1 and E-02 are drawings: others that are
/// named alike are no revisions of them.
bool hasRevisionLast(const QList<Word>& words) {
    static const QRegularExpression number(R"(^(\p{L}+[-_](?![RV]\d)|\d+[-_])(?![PCT]\d)[A-Z][A-Z\d]$)");
    if (words.size() < 2) return false;
    const Word& last = words.last();
    return last.isJoined() && !last.is({Meaning::Code, Meaning::Part}) &&
           (last.text.size() <= 2 || last.meaning == Meaning::Stage) &&
           !number.match(joined(words)).hasMatch();
}

/// "1234 Plan -2" is below "1234 Plan -1", unless such a file has been taken for a revision before.
bool isFloor(const QList<Word>& words) {
    static const QRegularExpression belowGround("[ _]-\\d$");
    return joined(words).contains(belowGround) && !isOurs(words.first(words.size() - 1));
}

/// "Contract 2_DE" is the German version, unless such a file has been taken for revision DE before.
bool isKnownAsRevision(const QList<Word>& words) {
    if (words.size() < 3 || !words.last().isLanguage() || !words.last().isJoined()) return false;
    const ParsedFileName named = withSheet(words.first(words.size() - 1), words.last().text);
    const auto ours = drawingOfFiles(withoutLegend(named.number, named.revision), named.sheet);
    return ours && values::same(ours->legend, named.revision);
}

}  // namespace

bool isAddition(const QList<Word>& behind) {
    static const QRegularExpression spoken("\\p{L}{3}");
    const Word& first = behind.first();
    return first.is({Meaning::Title, Meaning::Purpose, Meaning::Day, Meaning::Section}) ||
           (first.meaning == Meaning::Other && joined(behind).contains(spoken));
}

std::optional<RevisionPlace> revisionIn(const QList<Word>& words, qsizetype number) {
    const qsizetype last = words.size() - 1;
    for (qsizetype at = last; at > 0; --at) {
        if (const auto called = calledRevision(words, at, number)) return called;
        if (hasStateBehind(words, at, number)) return RevisionPlace{at, last + 1, words[at].text};
        const bool hasSheetBehind = at < last && words[at + 1].meaning == Meaning::Layout;
        const bool isBehind = at >= number && (at == last || hasSheetBehind ||
                                               (isAddition(words.sliced(at + 1)) && !endsInLegend(words)));
        if (isBehind && (isStage(words, at, number) || isLetterOfDrawing(words, at, number)))
            return RevisionPlace{at, at + 1, words[at].text};
    }
    if ((hasRevisionLast(words) && !isFloor(words)) || isKnownAsRevision(words))
        return RevisionPlace{last, last + 1, words[last].text};
    // "1234_101_GF_B_20260328" is the same drawing as "1234_101_GF_B".
    if (last > 0 && words[last].meaning == Meaning::Day && words[last].isJoined() &&
        hasRevisionLast(words.first(last)))
        return RevisionPlace{last - 1, last + 1, words[last - 1].text};
    return {};
}
