#include "docfiles/received_names.h"

#include <QDeadlineTimer>
#include <QRegularExpression>
#include <algorithm>

#include "docfiles/known_drawings.h"
#include "docfiles/name_words.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/revisions.h"

namespace {

QString separatorIn(const QString& path) {
    if (!files::exists(path)) return "/";
    files::ValueReader reader(path);
    const QString separator = reader.atEnd() ? QString() : reader.next();
    return separator.isEmpty() ? "/" : separator;
}

/// Each received file is compared with dozens of names, and the share may be far away: one look in a second
/// will do.
QString revisionSeparator() {
    struct Read {
        QString place, separator;
        QDeadlineTimer holds;
    };
    thread_local Read last;
    const QString path = glb_strCentralPath.trimmed() + "\\SEPARATOR.TXT",
                  place = files::driveFolder(path.front()) + path;
    if (last.place != place || last.holds.hasExpired())
        last = {place, separatorIn(path), QDeadlineTimer(1000)};
    return last.separator;
}

/// Some names have the revision twice ("X100-B_01_B", "X100B-01-B"). "DELTA" only looks like it, and figures
/// belong to the number: "E-02_01_02" is revision 02 of E-02.
bool endsInRevision(const QString& number, const QString& revision) {
    if (revision.isEmpty() || revision.front().isDigit()) return false;
    return number.size() > revision.size() && number.endsWith(revision) &&
           !number[number.size() - revision.size() - 1].isLetter();
}

/// By number, sheet and revision, as the names have them that we send drawings by. Whoever looks through one
/// adds to that, "X_01_B (marked)" or "X_01_B_JS".
ParsedFileName namedByUs(const QString& written) {
    static const QRegularExpression sent(
        R"(^(.+)_(\d{2,}|\d?[A-Z]|\d+-\d+)_([A-Z]{1,2}|[A-Z]?\d{1,2}|0\d\d)$)"),
        lengthened(R"(^(.+)_(\d{2,})_([A-Z]|[A-Z]?\d{1,2}|0\d\d)[-_\s(].*$)");
    const QString name = written.toUpper();
    for (const QRegularExpression& form : {sent, lengthened}) {
        const auto parts = form.match(name);
        if (!parts.hasMatch()) continue;
        // Capitals of "ß" and "ı" are other letters. What came from outside has those.
        // Sheet 1.2 is sent as "1-2".
        const QString number = parts.captured(1), sheet = parts.captured(2).replace('-', '.'),
                      legend = parts.captured(3), asWritten = written.chopped(name.size() - number.size());
        auto ours = drawingOfFiles(asWritten, sheet);
        if (!ours && !values::same(asWritten, number)) ours = drawingOfFiles(number, sheet);
        if (ours) return {numberAt(ours->number, ours->legend, legend), sheet, legend};
    }
    return {};
}

constexpr qsizetype longestNumber = 26;  // that leaves a register room for any revision

/// As much of a number as leaves that room: the end of a code, which tells the
/// drawings of one job apart, and the beginning of what has a title behind it. "Unit_1_ground_floor_plan" is
/// all title.
QString fitting(const QString& number, const QString& legend) {
    constexpr qsizetype most = longestNumber;
    static const QRegularExpression edges("^[-_ ]+|[-_ ]+$"), figure("\\d"),
        word(R"([-_]\p{L}{3,}$|[-_]\p{L}{4,}[-_]\p{L}{3,}[-_])");
    const bool hasWords = number.contains(' '), endsInFigures = number.mid(most).contains(figure);
    const QList<Word> words = wordsOf(number);
    const qsizetype code = joined(words.first(sizeOfNumber(words))).size();
    const qsizetype whole = code > 0 && code < most ? code + 1 : 0;
    const bool isTitle = hasWords ? code == 0 : number.contains(word);
    const QString part =
        !isTitle && !hasWords ? number.right(most)
        : isTitle || endsInFigures
            ? (number.left(whole) + withShorterWords(number.mid(whole), most - whole)).left(most)
            : number.left(most);
    return QString(part).remove(edges) + revisionSeparator() + legend;
}

/// Other offices that keep drawings as we do send them by such names, too: what stands before sheet and
/// revision is the number, "1234-C01-Ground" for example.
ParsedFileName namedAsByUs(const QString& name) {
    static const QRegularExpression sent(
        R"(^(.+)_(\d[\dA-Z]|\d(?=_[A-Z]\d\d$))_([A-Z]{1,2}|[A-Z]?\d{1,2})$)");
    const auto parts = sent.match(name);
    const QString legend = parts.captured(3);
    if (!parts.hasMatch() || wordsOf(legend).last().is({Meaning::Part, Meaning::Stage})) return {};
    constexpr qsizetype longest = 30;  // in a register
    if (const ParsedFileName parsed = ParseDocFileName(name);
        legend.size() <= 2 && parsed.number.size() <= longest)
        return parsed;
    return {fitting(parts.captured(1), legend), parts.captured(2), legend};
}

/// "Revised A-101" and "Drawing No A-101" are A-101. "PLAN-A-101" is a number of its own.
QString withoutCalls(QString name) {
    static const QRegularExpression calls("^((" + wordsOfState() +
                                          R"(|DRAWING|DRG|DWG|PLAN|ZEICHNUNG)( - |[_ ]+))"
                                          R"((N[OR][-_ ]+)?)+(?=(\d{4,}[-_ ].*)?\p{L}{1,3}[-_ ]?\d{3}))");
    return name.remove(calls);
}

/// What some write in their own way, as others do.
QString asMostWrite(QString name) {
    static const std::pair<QRegularExpression, QString> forms[] = {
        // The day of the file before the number, "20260328_A-101", or behind it. "202501-02-A-101" belongs to
        // job 202501, and "2025-01-12-ARC-101" to job 2025-01.
        {QRegularExpression(R"(^(?:20)?\d\d([-_]?)[01]\d\1[0-3]\d[-_ ]+(?=\p{L}[-_]?\d{3}))"), ""},
        {QRegularExpression(R"(^20\d\d([-_]?)[01]\d\1[0-3]\d(?: - |[_ ]+)(?=\p{L}{2,3}[-_]?\d{3}))"), ""},
        {QRegularExpression(R"(^(\p{L}[-_]?\d{3,})[-_ ]+20\d\d[-_]?[01]\d[-_]?[0-3]\d$)"), "\\1"},
        // The revision first: "Rev B - A-101 Roof".
        {QRegularExpression("^((?:" + revisionCalls +
                            R"()[-_ ]?(?:[A-Z]|\d{1,2}[A-Z]?))[-_ ]+(?=.*\d)(.+)$)"),
         "\\2 \\1"},
        // "5_GR_001_-_F" is the first issue, before "5_GR_001_a_F".
        {QRegularExpression(R"((?<=\d)_-_[FPV]$)"), ""},
    };
    for (const auto& [form, usual] : forms) name.replace(form, usual);
    return name;
}

struct Revision {
    qsizetype begin = 0, end = 0;  ///< its words
    QString legend;
};

/// "Rev B", "RevB" and "Version 2" are revisions wherever they stand, "Index b" at the end or right behind
/// the number.
std::optional<Revision> calledRevision(const QList<Word>& words, qsizetype at, qsizetype number) {
    static const QRegularExpression call("^(" + revisionCalls + '|' + versionCalls + '|' + indexCalls + ")"),
        legend(R"(^([A-Z]{1,2}|[A-Z]?\d{1,2}|0\d\d|\d{1,2}[A-Z])$)");
    const Word &word = words[at], &before = words[at - 1];
    if (word.meaning == Meaning::Revised) return Revision{at, at + 1, QString(word.text).remove(call)};
    const bool hasPlaceOfIndex = at + 1 == words.size() || (number > 0 && at == number + 1);
    const bool isCalled =
        before.meaning == Meaning::Revision ||
        (before.meaning == Meaning::Version && word.meaning == Meaning::Figures) ||
        (before.meaning == Meaning::Index && hasPlaceOfIndex && word.is({Meaning::Letter, Meaning::Figures}));
    if (isCalled && at > 1 && legend.match(word.text).hasMatch()) return Revision{at - 1, at + 1, word.text};
    return {};
}

/// What may stand behind a revision, and change with it. "1st floor plan" and "WC details" are titles, too.
bool isAddition(const QList<Word>& behind) {
    static const QRegularExpression spoken("\\p{L}{3}");
    const Word& first = behind.first();
    return first.is({Meaning::Title, Meaning::Purpose, Meaning::Day, Meaning::Section}) ||
           (first.meaning == Meaning::Other && joined(behind).contains(spoken));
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
    const Word& last = words.last();
    return words.size() > 1 && last.isJoined() && !last.is({Meaning::Code, Meaning::Part}) &&
           (last.text.size() <= 2 || last.meaning == Meaning::Stage) &&
           !number.match(joined(words)).hasMatch();
}

/// "A-101-02" is sheet 02 of A-101, and E-02 a drawing, unless we have sheet 02 of E.
ParsedFileName withSheet(const QList<Word>& drawing, const QString& legend) {
    const Word& last = drawing.last();
    const QString whole = joined(drawing), number = joined(drawing.first(drawing.size() - 1));
    if (!number.isEmpty() && last.isJoined() && last.text.size() <= 2 &&
        (number.back().isDigit() || drawingOfFiles(number, last.text)))
        return {fitting(number, legend), last.text, legend};
    return {fitting(whole, legend), whole.contains('-') || whole.contains('_') ? "01" : "1", legend};
}

/// Before P02, or behind a title. "P2345-A1 Rev B" is another drawing than A2.
bool endsInPurpose(const QList<Word>& drawing, const QString& legend) {
    if (drawing.size() < 2 || drawing.last().meaning != Meaning::Purpose) return false;
    return legend.size() > 2 || drawing[drawing.size() - 2].is({Meaning::Title, Meaning::Section});
}

/// Whether we have it as sheet 01.
bool isOurs(const QList<Word>& drawing) {
    return drawingOfFiles(withoutLegend(fitting(joined(drawing), "A"), "A"), "01").has_value();
}

/// "1234 Plan -2" is below "1234 Plan -1", unless such a file has been taken for a revision before.
bool isFloor(const QList<Word>& words) {
    static const QRegularExpression belowGround("[ _]-\\d$");
    return joined(words).contains(belowGround) && !isOurs(words.first(words.size() - 1));
}

/// "Contract 2_DE" is the German version, unless such a file has been taken for revision DE before.
bool isKnownAsRevision(const QList<Word>& words) {
    if (words.size() < 3 || !words.last().isLanguage()) return false;
    const ParsedFileName named = withSheet(words.first(words.size() - 1), words.last().text);
    const auto ours = drawingOfFiles(withoutLegend(named.number, named.revision), named.sheet);
    return ours && values::same(ours->legend, named.revision);
}

/// A drawing with a number needs neither the title behind its revision nor the purpose before it to be told
/// from others: they may change. Some first issues tell no revision, though: what we have as "A-101 Plan"
/// comes as "A-101 Rev B Plan".
ParsedFileName withRevision(const QList<Word>& words, const Revision& revision, qsizetype size) {
    QList<Word> drawing = words.first(revision.begin);
    const QList<Word> behind = words.sliced(revision.end);
    const bool isNumbered = size > 0 && size <= drawing.size();
    if (isNumbered && size < drawing.size() && endsInPurpose(drawing, revision.legend)) drawing.removeLast();
    if (behind.isEmpty()) return withSheet(drawing, revision.legend);
    // "Fire strategy Rev C FINAL" follows Rev B.
    const bool mayChange = isNumbered ? isAddition(behind) : std::ranges::all_of(behind, &Word::tellsState);
    if (!mayChange) return withSheet(drawing + behind, revision.legend);
    return isOurs(drawing + behind) && !isOurs(drawing)
               ? ParsedFileName{fitting(joined(drawing + behind), revision.legend), "01", revision.legend}
               : withSheet(drawing, revision.legend);
}

/// Whoever names many photographs at once gets "Quay (1).jpg", "Quay (2).jpg" ...
bool isPicture(const QString& fileName) {
    static const QRegularExpression types(R"(\.(JPE?G|PNG|HEIC|WEBP|GIF|BMP)$)",
                                          QRegularExpression::CaseInsensitiveOption);
    return types.match(fileName).hasMatch();
}

ParsedFileName drawingIn(const QString& name, bool isPicture) {
    // A number ends with its last figures. Behind it stand the revision and a title, in either order. What
    // looks like a revision before that belongs to the number: "1234-C01-A-101".
    QList<Word> words = wordsOf(asMostWrite(name));
    // "Plot 12 Issue 3.jpg" shows the third fault there.
    if (isPicture)
        for (Word& word : words)
            if (word.meaning == Meaning::Index) word.meaning = Meaning::Title;
    const qsizetype size = sizeOfNumber(words), last = words.size() - 1;
    for (qsizetype at = last; at > 0; --at) {
        if (const auto called = calledRevision(words, at, size)) return withRevision(words, *called, size);
        const bool hasSheetBehind = at < last && words[at + 1].meaning == Meaning::Layout;
        const bool isBehind = at >= size && (at == last || hasSheetBehind ||
                                             (isAddition(words.sliced(at + 1)) && !endsInLegend(words)));
        if (hasStateBehind(words, at, size)) return withSheet(words.first(at), words[at].text);
        if (isBehind && (isStage(words, at, size) || isLetterOfDrawing(words, at, size)))
            return withRevision(words, {at, at + 1, words[at].text}, size);
    }
    const QString whole = joined(words);
    if (!whole.contains('-') && !whole.contains('_')) return {};
    if ((hasRevisionLast(words) && !isFloor(words)) || isKnownAsRevision(words))
        return withSheet(words.first(last), words[last].text);
    // "1234_101_GF_B_20260328" is the same drawing as "1234_101_GF_B".
    if (words[last].meaning == Meaning::Day && words[last].isJoined() && hasRevisionLast(words.first(last)))
        return withSheet(words.first(last - 1), words[last - 1].text);
    const bool hasPart = words[last].meaning == Meaning::Part && last > 1;
    return hasPart ? withSheet(words, "A") : ParsedFileName{fitting(whole, "A"), "01", "A"};
}

}  // namespace

ParsedFileName ParseDocFileName(const QString& name) {
    static const QRegularExpression breaks("[-_]");
    const QString text = fnSafeTrim(name).toUpper();
    const qsizetype last = text.lastIndexOf(breaks);
    if (last < 0) return {};
    const qsizetype before = text.left(last).lastIndexOf(breaks);

    QString number = before < 0 ? text.left(last + 1) : text.left(before);
    QString sheet = before < 0 ? "1" : text.mid(before + 1, last - before - 1);
    QString revision = text.mid(last + 1);
    if (revision.size() > 2)
        revision = "A";
    else if (endsInRevision(number, revision))
        number.chop(revision.size());
    if (sheet.size() > 2) sheet = "01";
    if (number.endsWith('-') || number.endsWith('_')) number.chop(1);
    return {number + revisionSeparator() + revision, sheet, revision};
}

ParsedFileName drawingNamed(const QString& fileName) {
    // "Valve V1" has its own number, and "Door schedule v1" a version.
    static const QRegularExpression version(" (?=v\\d$)");
    const QString written = nameBeforeDots(nameBeforeCopying(fileName)).replace(version, "_"),
                  name = withUsualDays(written.toUpper());
    if (const ParsedFileName ours = namedByUs(written); !ours.number.isEmpty()) return ours;
    if (const ParsedFileName sent = namedAsByUs(name); !sent.number.isEmpty()) return sent;

    // Some drawings have been registered by such names.
    const QString called = withoutCalls(name);
    const ParsedFileName whole = drawingIn(name, isPicture(fileName));
    const bool isWhole =
        called == name || drawingOfFiles(withoutLegend(whole.number, whole.revision), whole.sheet);
    return isWhole ? whole : drawingIn(called, isPicture(fileName));
}

QString nameBeforeCopying(const QString& fileName) {
    // Some browsers leave no blank: "A-101_B(1)", "Roof plan(1)". "A-101(1)" may be a sheet. Mail programs
    // count from "A-101 (002)" on, in which portals put an underscore for the blank.
    static const QRegularExpression copied(
        R"(^(Copy|Kopie|Copie|Copia)( \(\d+\))? (of|von|de|di) |((\s+(\(\d+\)|- (Copy|Kopie|Copie|Copia)))+|)"
        R"(_\(00[2-9]\)|(?<=\p{L}\p{L}|\d[-_ ][A-Z]|\d[-_ ][PCT]\d\d|REV[-_ .][A-Z])\(\d\))(?=(\.[^.]*)?$))",
        QRegularExpression::CaseInsensitiveOption);
    // Some write accents apart, and portals blanks as %20.
    const QString name = QString(fileName).replace("%20", " ").normalized(QString::NormalizationForm_C);
    return isPicture(name) ? name : QString(name).remove(copied);
}

QString withShorterWords(QString text, qsizetype most) {
    static const QRegularExpression word(R"(\p{L}+)"), first(R"(^\p{L}+)"),
        between(R"((?<=\p{L})[-_ ]+(?=\p{L}))");
    const auto cut = [&](qsizetype letters) {
        thread_local QHash<qsizetype, QRegularExpression> prepared;  // which takes longer than its use
        QRegularExpression& longer = prepared[letters];
        if (longer.pattern().isEmpty()) longer.setPattern(QString(R"((\p{L}{%1})\p{L}+)").arg(letters));
        return QString(text).replace(longer, "\\1").simplified();
    };
    if (text.size() <= most) return text;
    for (qsizetype letters = most; letters > 1; --letters)
        if (const QString shorter = cut(letters); shorter.size() <= most) return shorter;
    // "Transport Statement" and "Tree Survey" have the same initials: letters tell more than blanks, and
    // those of the first word get the room that is left.
    const QString begin = first.match(text).captured();
    for (const qsizetype letters : {3, 2, 1})
        if (const QString shorter = cut(letters).remove(between); shorter.size() <= most)
            return begin.left(letters + most - shorter.size()) + shorter.mid(begin.left(letters).size());
    return text.remove(word).simplified();
}

QString nameBeforeDots(const QString& fileName) {
    static const QRegularExpression added(R"((\.(V\d+|DWG|DXF|DGN|PDF))+$)",
                                          QRegularExpression::CaseInsensitiveOption),
        shortening(R"(\.(?= |$))"), between(R"((?<!\d)\.|\.(?!\d)|[\x{2012}-\x{2015}])"), unfit("[,;]+|%20");
    return RemoveExtension(fileName)
        .remove(added)
        .remove(shortening)
        .replace(between, "-")
        .replace(unfit, " ")
        .simplified();
}

QString nameWithoutRevision(const QString& fileName) {
    const auto drawing = [](const ParsedFileName& one) { return withoutLegend(one.number, one.revision); };
    const ParsedFileName named = drawingNamed(fileName);
    const QString calls = QStringList{revisionCalls, versionCalls, indexCalls}.join('|');
    const QRegularExpression legend(R"((?:^|[-_. (\[]+)(?:(?:)" + calls + R"()[-_. ]*)?()" +
                                        QRegularExpression::escape(named.revision) + R"()[)\]]*(?=[-_ .]|$))",
                                    QRegularExpression::CaseInsensitiveOption);
    auto places = legend.globalMatch(fileName);
    constexpr int most = 8;  // each takes a moment, and a stranger's name may have a hundred
    for (int at = 0; at < most && !named.revision.isEmpty() && places.hasNext(); ++at) {
        const QRegularExpressionMatch place = places.next();
        // The same letter may be a part of the house. With another revision it would still be this drawing.
        QString next = fileName;
        QChar& last = next[place.capturedEnd(1) - 1];
        last = QChar(last.unicode() + (last == '9' || last.toUpper() == 'Z' ? -1 : 1));
        const ParsedFileName other = drawingNamed(next);
        if (other.revision == named.revision || drawing(other) != drawing(named)) continue;
        static const QRegularExpression separators("^[-_ .]+");
        QString rest = fileName;
        rest.remove(place.capturedStart(), place.capturedLength());
        return place.capturedStart() == 0 ? rest.remove(separators) : rest;
    }
    return fileName;
}

QString nameBeyondNumber(const QString& fileName) {
    const QString name = RemoveExtension(nameWithoutRevision(fileName)).toUpper();
    const QList<Word> words = wordsOf(asMostWrite(withoutCalls(name)));
    const qsizetype size = sizeOfNumber(words);
    if (size == 0) return name;
    const QString code = joined(words.first(size));
    return code.size() > longestNumber ? code : QString();
}
