#include "lifecycle/import/similar_drawings.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/condition.h"
#include "docfiles/names/days.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/words.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/import/name_likeness.h"
#include "lifecycle/import/other_accents.h"
#include "platform/values/values.h"

namespace {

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

/// What stands around a drawing's number, of which the last three figures or more behind a letter are the
/// end: "TR 45" and "IFR" of "TR45 ST-1010 IFR". Without such figures, all is before.
struct Around {
    QStringList before, number, behind;
};

Around aroundNumber(const QStringList& parts) {
    qsizetype end = parts.size() - 1;
    while (end > 0 && !(isFigures(parts[end]) && parts[end].size() > 2 && !isFigures(parts[end - 1]))) --end;
    if (end < 1) return {.before = parts};
    // A number has a letter before its figures, so "ST-1010" has nothing before it.
    const qsizetype counted = std::ranges::find_if(parts, isFigures) - parts.begin(),
                    start = counted < end && counted < 2 ? counted + 1 : 0;
    return {parts.first(start), parts.sliced(start, end + 1 - start), parts.sliced(end + 1)};
}

/// Some put the number of their transmittal first, and others say behind a drawing's number what it is issued
/// for: "TR45 ST-1010" goes on as "TR51 ST-1010", and "ST-1001_IFR_A" as "ST-1001_IFC_0".
bool haveOneNumber(const QStringList& one, const QStringList& other) {
    const Around ours = aroundNumber(one), theirs = aroundNumber(other);
    const auto isPurpose = [](const QStringList& behind) {
        constexpr qsizetype letters = 3;
        return !behind.isEmpty() && behind.size() <= 2 && behind[0].size() == letters &&
               !isFigures(behind[0]) && behind.last().size() <= letters;
    };
    const bool mayChange = isPurpose(ours.behind) && isPurpose(theirs.behind) &&
                           ours.behind[0].left(2) == theirs.behind[0].left(2);
    const auto isCountedOn = [](const QString& before, const QString& now) {
        return before == now || (isFigures(before) && isFigures(now));
    };
    return !ours.number.isEmpty() && ours.number == theirs.number &&
           std::ranges::equal(ours.before, theirs.before, isCountedOn) &&
           (ours.behind == theirs.behind || mayChange);
}

/// Of the same project: another one's A-101 may differ by the number of that alone.
QList<TableQuestion> questionsBehindCount(const DocRecord& incoming, const QStringList& parts) {
    const Around name = aroundNumber(parts);
    const QString project = fnSafeTrim(incoming.PROJECT);
    if (name.before.isEmpty() || project.isEmpty()) return {};
    const QString& first = name.before.first();
    QList<TableQuestion> questions = numbersLike(name.number, first.left(isFigures(first) ? 1 : 2));
    for (TableQuestion& one : questions) {
        one.condition += " AND [PROJECT] = ?";
        one.values += project;
    }
    return questions;
}

}  // namespace

QString codeOf(const DocRecord& incoming) {
    const QString code = codeIn(incoming.SEEDFILE);
    return fnSafeTrim(incoming.DWGNO).startsWith(code) ? code : QString();
}

QMap<QString, KnownDrawing> drawingsWithCode(const DocRecord& incoming, const QStringList& registers) {
    const QString code = codeOf(incoming);
    if (code.isEmpty()) return {};
    const Condition begins =
        columnBeginsWith("DWGNO", code) && columnIsOneOf("SHEETNO", formsOfSheet(incoming.SHEETNO));
    QList<TableQuestion> questions;
    for (const QString& source : registers)
        questions.append({"NEWMAIN", source, columnsOfKnown + ",[SEEDFILE]", begins.text, begins.values});
    QList<std::pair<QString, KnownDrawing>> found;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        const KnownDrawing ours = knownDrawing(row);
        const bool goesOn = ours.number.size() > code.size() && ours.number[code.size()].isLetterOrNumber();
        if (!goesOn) found.append({row.text(3).trimmed(), ours});  // "A-101" isn't "A-10"
    });
    // What so many have is the job's number, as in "HQ-2011 Letter to ...". Each name takes a moment to read.
    constexpr qsizetype mostOfDrawing = 40;
    if (found.size() > mostOfDrawing) return {};
    QMap<QString, KnownDrawing> drawings;
    for (const auto& [file, ours] : found) {
        const bool isNamedSo = beginsWithCode(file, code);  // it may have been drawn here
        drawings.insert(titleIn(isNamedSo ? file : withoutLegend(ours.number, ours.legend) + '.'), ours);
    }
    return drawings;
}

std::optional<KnownDrawing> drawingNamedAlike(const DocRecord& incoming) {
    const QMap<QString, KnownDrawing> ours = drawingsWithCode(incoming, {"ARCH", "MAIN"});
    const QString name = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE)), title = titleIn(name);
    if (ours.contains(title)) return ours[title];
    if (nameWithoutRevision(name) == name || isOneOfSeveral(title)) return {};
    // "A-101 Ground floor Rev A" is one of several drawings, and A-101 Rev A another one.
    const auto comesBeside = [&](const QString& its) {
        return isOneOfSeveral(its) && values::same(ours[its].legend, fnSafeTrim(incoming.REVDESCRIPTION));
    };
    if (title.isEmpty())
        return ours.size() == 1 && !comesBeside(ours.firstKey()) ? std::optional(ours.first()) : std::nullopt;
    // "A-101 Door schedule Rev B" comes with A-101 Rev B, and doesn't follow it.
    const auto untitled = ours.find({});
    const bool follows =
        untitled != ours.end() && !values::same(untitled->legend, fnSafeTrim(incoming.REVDESCRIPTION));
    return follows ? std::optional(*untitled) : std::nullopt;
}

std::optional<KnownDrawing> drawingLike(const DocRecord& incoming) {
    static const QRegularExpression counted(R"(\(\d+\)$)");
    const QString name = nameBeforeDots(nameWithoutRevision(nameOnArrival(incoming.SEEDFILE)));
    const NameParts written = readName(name), theirs = withoutAccents(written);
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
    QList<TableQuestion> questions =
        questionsFor(name, written.parts) + questionsBehindCount(incoming, written.parts);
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
        if (row.text(4).trimmed() == importedBase) names += nameBeforeDots(nameOnArrival(row.text(3)));
        for (const QString& one : names) {
            const NameParts its = withoutAccents(readName(one));
            if (const qsizetype like = likeness(its, theirs); like > 0)
                alike[{like, -its.parts.size(), ours.number}] = ours;
            if (its.parts == theirs.parts && its.days != theirs.days) ofOtherDay[drawing] = ours;
            const bool isOtherPart = isOfSeveral && !its.parts.endsWith(theirs.parts.last());
            const bool hasNumber = !itsNumber.isEmpty() && numberIn(its.parts) == itsNumber;
            if (!isOtherPart && (hasNumber || mayFollow(its, theirs) || mayFollowBehindCode(its, theirs) ||
                                 haveOneNumber(its.parts, theirs.parts)))
                before[drawing] = ours;
        }
    });
    if (!alike.isEmpty()) return alike.last();
    // Several that differ so are a series, to which this one belongs.
    for (const auto& some : {ofOtherDay, before})
        if (some.size() == 1) return some.first();
    return {};
}
