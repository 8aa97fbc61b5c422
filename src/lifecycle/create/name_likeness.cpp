#include "lifecycle/create/name_likeness.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/condition.h"
#include "docfiles/name_words.h"
#include "docfiles/numbers.h"
#include "docfiles/received_names.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "lifecycle/create/other_accents.h"
#include "lifecycle/create/pending_document.h"
#include "platform/values/values.h"

namespace {

QString fileNameIn(const QString& path) {
    return nameBeforeCopying(GetFileNameOfPath(fnSafeTrim(path)));
}

struct Name {
    QStringList parts;  ///< figures and words, whatever stands between them
    QString days;
};

/// A letter behind figures may be a revision: "SK01A", "103-A North elevation". So are v1.1 and P01.02,
/// with the purpose before it. "Plan +1" is another floor than "Plan -1".
Name readName(QString text) {
    static const QRegularExpression letter(R"((?<=\d)\p{L}(?![\p{L}\d])|(?<=\d[-_ ])\p{L}(?=[-_ ]+\p{L}{2})|)"
                                           R"((?<=[-_ ])([ABDS]\d[-_ ])?([PC]\d\d|[Vv]\d)\.\d\d?(?!\d))"),
        day(R"((?<!\d)((20\d\d[-_.]?[01]\d[-_.]?|\d\d[01]\d)[0-3]\d|)" + dayMonthYear() + R"()(?!\d))"),
        part(R"((\+|(?<=[ _])-)?\d+|[\p{L}\p{M}]+)");
    Name name;
    text = withUsualDays(text);
    for (auto found = day.globalMatch(text); found.hasNext();) name.days += found.next().captured();
    text = withoutCountOfSheets(text.remove(day).remove(letter));
    for (auto found = part.globalMatch(text); found.hasNext();)
        name.parts += found.next().captured().toUpper();
    // "Revised Roof plan" follows "Roof plan".
    while (name.parts.size() > 1 && Word{.text = name.parts.first()}.tellsState()) name.parts.removeFirst();
    return name;
}

Name withoutAccents(Name name) {
    for (QString& part : name.parts) part = withoutAccents(part);
    return name;
}

bool isFigures(const QString& part) {
    return part.front().isDigit();
}

/// "CCAP V2", "SK01 Beam" and "2231 A-103 Plan" are "CCAP", "SK01" and "A-103 Plan" with something added, but
/// "Design and access statement" is no "Access statement". Gives how many parts stand before that, and one
/// more.
qsizetype likeness(const Name& one, const Name& other) {
    if (one.parts == other.parts) return one.days == other.days ? one.parts.size() + 1 : 0;
    const auto& [few, more] = one.parts.size() < other.parts.size() ? std::tie(one.parts, other.parts)
                                                                    : std::tie(other.parts, one.parts);
    const qsizetype start = std::ranges::mismatch(few, more).in1 - few.begin(), end = few.size() - start;
    const QStringList added = more.sliced(start, more.size() - few.size());
    const bool isAlike =
        more.last(end) == few.last(end) && (end == 0 || std::ranges::any_of(added, isFigures));
    return isAlike && few.join(QString()).size() >= added.join(QString()).size() ? start + 1 : 0;
}

/// "Plan 02", "Details P02", "101 B" and "Plan 2026-03-12" may follow "Plan 01", "Details P01", "101 A" and
/// "Plan 2026-03-05", or be others. SK02 is another one than SK01.
bool mayFollow(const Name& one, const Name& other) {
    const qsizetype last = one.parts.size() - 1;
    if (one.parts == other.parts) return one.days != other.days;
    if (last < 1 || other.parts.size() != last + 1 || one.parts.first(last) != other.parts.first(last))
        return false;
    const QString& before = one.parts[last - 1];
    const auto isLonger = [&](qsizetype at, qsizetype size) {
        return at >= 0 && !isFigures(one.parts[at]) && one.parts[at].size() > size;
    };
    // A code, as in "KGE-E-02", has three letters at most.
    const bool isBehindWord = isLonger(last - 1, 2) || before == u"R" || before == u"V" ||
                              (isLonger(last - 1, 0) && before.size() == 1 && isLonger(last - 2, 3));
    const auto mayChange = [&](const QString& part) {
        return isFigures(part) ? part.size() < 3 && isBehindWord : part.size() == 1;
    };
    return mayChange(one.parts[last]) && mayChange(other.parts[last]);
}

/// "TWR-SD-01" and "0412_Plan R02" may follow "SD-01" and "Plan R01": their sender has put a code before his
/// numbers, as a job has been split, for example.
bool mayFollowBehindCode(const Name& one, const Name& other) {
    const qsizetype size = one.parts.size(), code = other.parts.size() - size;
    if (size < 2 || code < 1 || std::ranges::none_of(one.parts, isFigures) ||
        one.parts.join(QString()).size() < other.parts.first(code).join(QString()).size())
        return false;
    const Name behind{other.parts.last(size), other.days};
    return behind.parts == one.parts || mayFollow(one, behind);
}

/// "A" and "101", by which the drawing is known in "A-101 Roof", "A101", "1234-A-101" and "Quay House A-101".
/// Nothing where a name has further figures: these tell others apart.
QStringList numberIn(const QStringList& parts) {
    constexpr qsizetype shortestJob = 4, shortest = 3, longestCode = 3;
    qsizetype found = 0;
    for (qsizetype at = 0; at < parts.size(); ++at) {
        if (!isFigures(parts[at]) || (at == 0 && parts[at].size() >= shortestJob)) continue;
        if (found > 0) return {};
        found = at;
    }
    const bool isNumber = found > 0 && parts[found].size() >= shortest && !isFigures(parts[found - 1]) &&
                          parts[found - 1].size() <= longestCode;
    return isNumber ? parts.sliced(found - 1, 2) : QStringList();
}

/// What an index finds quickly. A pattern with so short a start is no help to it.
Condition numberBeginsWith(const QString& start) {
    static const QRegularExpression beforeNext(R"(^[-_ A-Z\d]*[A-Y0-8])");
    const QString from = beforeNext.match(start).captured();
    if (from.isEmpty()) return {};
    const QChar next(from.back().unicode() + 1);
    return {"[DWGNO] >= ? AND [DWGNO] < ?", {from, from.chopped(1) + next}};
}

/// Ours whose numbers begin as theirs, perhaps behind another start, and have the longer figures. Words may
/// have been cut to two letters, but codes are whole.
QList<TableQuestion> numbersLike(const QStringList& parts, const QString& start = {}) {
    constexpr qsizetype uncut = 2, longestCode = 3;
    const auto isCode = [](const QString& part) { return isFigures(part) || part.size() <= longestCode; };
    const qsizetype half = parts.join(QString()).size() / 2;
    QStringList kept;
    if (!start.isEmpty()) kept += start;
    qsizetype size = 0;
    for (const QString& part : parts) {
        if (size < half || size == 0 || (isFigures(part) && part.size() > 2))
            kept += isFigures(part) ? part : part.left(uncut);
        size += part.size();
    }
    QStringList starts = kept.first(1);
    if (start.isEmpty() && kept.size() > 1 && parts[1].startsWith(kept[1]) && isCode(parts[0]) &&
        isCode(parts[1])) {
        starts.clear();
        for (const char* sign : {"-", " ", "_", ".", ""}) starts += parts[0] + sign + parts[1];
        kept.removeFirst();
    }
    kept.removeFirst();
    QList<TableQuestion> questions;
    for (const QString& one : starts) {
        const Condition wanted =
            numberBeginsWith(one) && columnFits("DWGNO", (QStringList(one) + kept).join('*') + '*');
        questions += {"NEWMAIN", "MAIN", columnsOfKnown + ",[SEEDFILE],[DSIZE]", wanted.text, wanted.values};
    }
    return questions;
}

/// Some put the day, the job's number or a code before the name, or leave it out.
QList<TableQuestion> questionsFor(const QString& name, const QStringList& parts) {
    static const QRegularExpression job("^\\d{4,}"), code("^[^-_ ]+[-_ ]+"), dayOfMonth('^' + dayMonthYear());
    const QString start = job.match(name).captured();
    const bool isDay = parts.first() != start;
    if (!start.isEmpty() && (isDay || parts.size() > 1))
        return numbersLike(parts) +
               (isDay ? numbersLike(parts, start.left(2)) : numbersLike(parts.sliced(1)));
    if (name.contains(dayOfMonth)) {
        QList<TableQuestion> questions = numbersLike(parts);
        for (const char* tens : {"0", "1", "2", "3"}) questions += numbersLike(parts, tens);
        return questions;
    }
    const QStringList behind = readName(QString(name).remove(code)).parts;
    const bool mayBeOurs =
        behind.size() > 1 && behind.size() < parts.size() && std::ranges::any_of(behind, isFigures);
    return numbersLike(parts) + (mayBeOurs ? numbersLike(behind) : QList<TableQuestion>());
}

}  // namespace

std::optional<KnownDrawing> drawingLike(const DocRecord& incoming) {
    static const QRegularExpression counted(R"(\(\d+\)$)");
    const QString name = nameBeforeDots(nameWithoutRevision(fileNameIn(incoming.SEEDFILE)));
    const Name written = readName(name), theirs = withoutAccents(written);
    const QStringList sheets = formsOfSheet(incoming.SHEETNO);
    // "Quay (2)" is another photograph than "Quay (1)", and what somebody has numbered anew is another
    // drawing.
    const QString number = withoutLegend(fnSafeTrim(incoming.DWGNO), incoming.REVDESCRIPTION);
    const bool isStart = values::same(number.left(2), name.left(2)),
               isEnd = !isStart && !number.isEmpty() && name.endsWith(number, Qt::CaseInsensitive);
    const bool hasOwnNumber = number.contains(counted) || !(isStart || isEnd);
    if (theirs.parts.isEmpty() || hasOwnNumber) return {};
    // "Elevation-S" doesn't follow "Elevation-N", nor "Plan L2" a "Plan L1".
    const QList<Word> words = wordsOf(name.toUpper());
    const bool isOfSeveral = !words.isEmpty() && words.last().meaning == Meaning::Part;
    QList<TableQuestion> questions = questionsFor(name, written.parts);
    // A long name's end, or the first letters of its words, are all that a number has room for.
    if (const QStringList parts = readName(number).parts; !parts.isEmpty() && parts != written.parts)
        questions += numbersLike(parts);
    if (const Condition wanted = hasOtherAccents(number); !wanted.isEmpty())
        questions += {"NEWMAIN", "MAIN", columnsOfKnown + ",[SEEDFILE],[DSIZE]", wanted.text, wanted.values};
    // Ours may have been called "Revised ..." from the beginning.
    if (const QString first = name.section(' ', 0, 0).toUpper(); Word{.text = first}.tellsState())
        questions += numbersLike(written.parts, first);
    const QStringList itsNumber = numberIn(theirs.parts);
    if (!itsNumber.isEmpty() && itsNumber != theirs.parts) questions += numbersLike(itsNumber);
    // The likest is the last. The drawing itself comes before a copy with remarks.
    QMap<std::tuple<qsizetype, qsizetype, QString>, KnownDrawing> alike;
    QMap<QString, KnownDrawing> ofOtherDay, before;  // by their drawings
    constexpr int most = 1000;                       // an office may have ten thousands of "Letter to ..."
    int rows = 0;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        if (++rows > most) return;
        const KnownDrawing ours = knownDrawing(row);
        const QString drawing = withoutLegend(ours.number, ours.legend);
        QStringList names;
        if (sheets.contains(ours.sheet)) names += drawing;
        if (row.text(4).trimmed() == importedBase) names += nameBeforeDots(fileNameIn(row.text(3)));
        for (const QString& one : names) {
            const Name its = withoutAccents(readName(one));
            if (const qsizetype like = likeness(its, theirs); like > 0)
                alike[{like, -its.parts.size(), ours.number}] = ours;
            if (its.parts == theirs.parts && its.days != theirs.days) ofOtherDay[drawing] = ours;
            const bool isOtherPart = isOfSeveral && !its.parts.endsWith(theirs.parts.last());
            const bool hasNumber = !itsNumber.isEmpty() && numberIn(its.parts) == itsNumber;
            if (!isOtherPart && (hasNumber || mayFollow(its, theirs) || mayFollowBehindCode(its, theirs)))
                before[drawing] = ours;
        }
    });
    if (!alike.isEmpty()) return alike.last();
    // Several that differ so are a series, to which this one belongs.
    for (const auto& some : {ofOtherDay, before})
        if (some.size() == 1) return some.first();
    return {};
}
