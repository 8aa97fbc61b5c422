#include "docfiles/names/words.h"

#include <QRegularExpression>

#include <algorithm>

#include "docfiles/names/days.h"
#include "docfiles/names/vocabulary.h"

namespace {

using vocabulary::About, vocabulary::anyOf;

/// Where several fit, the first one counts.
Meaning meaningOf(const QString& word) {
    const auto whole = [](const QString& pattern) {
        return QRegularExpression(QRegularExpression::anchoredPattern(pattern));
    };
    static const std::pair<Meaning, QRegularExpression> meanings[] = {
        {Meaning::Day, whole(R"(20\d\d-?[01]\d(-?[0-3]\d.*)?|20\d\d\.[01]\d\.[0-3]\d|)" + dayMonthYear())},
        {Meaning::Section, whole(R"(([A-Z\d])-\1)")},
        {Meaning::Revised,
         whole(anyOf(About::Revision) + "([A-Z]|[A-Z]?\\d{1,2}|0\\d\\d|\\d{1,2}[A-Z])|" +
               anyOf(About::Version) + "\\d{1,2}|(?:" + vocabulary::callsOfIndex() + ")([A-Z]|\\d{1,2})")},
        {Meaning::Revision, whole(anyOf(About::Revision))},
        {Meaning::Version, whole(anyOf(About::Version))},
        {Meaning::Index, whole(vocabulary::callsOfIndex())},
        {Meaning::Stage, whole(R"([PCT]\d\d|V\d)")},
        {Meaning::Purpose, whole(R"([ABDS]\d)")},
        {Meaning::Part, whole(R"([BD-OQ-Z][FG]|[NS][EW]|[LR]H|L\d)")},
        {Meaning::Letter, whole("[A-Z]")},
        {Meaning::Figures, whole(R"(\d{1,2}(\.\d{1,2})?)")},
        {Meaning::Code, whole(R"(\p{L}{1,3}\d{2,}|.*\d{3,}(\.\d{1,2})?[A-Z]?|[A-UW-Z]{1,2}\d*\.\d+)")},
        {Meaning::Sheet, whole(anyOf(About::Sheet))},
        {Meaning::Title, whole(R"(\p{L}{3,}|LAYOUT1)")},
        {Meaning::Layout, whole(R"(LAYOUT\d+)")},
    };
    for (const auto& [meaning, pattern] : meanings)
        if (pattern.match(word).hasMatch()) return meaning;
    return Meaning::Other;
}

/// "Option_B", "Site plan Block_B" and "Appendix_B" are others than A.
bool isNameOfPart(const QList<Word>& words) {
    return words.size() > 1 && words.last().is({Meaning::Letter, Meaning::Figures}) &&
           vocabulary::isOne(words[words.size() - 2].text, About::Part);
}

/// "Elevation-S" and "Ansicht_NO" show other sides than N. "North elevation_E" is a fifth revision.
bool isSideOfHouse(const QList<Word>& words) {
    static const QRegularExpression side("^([NS][EOW]?|[EOW])$");
    const qsizetype last = words.size() - 1;
    return last > 0 && vocabulary::isOne(words[last - 1].text, About::View) &&
           side.match(words[last].text).hasMatch() && (last == 1 || words[last].text != u"E");
}

/// Whether the last word belongs to the number, as in "E-02" and "1234 ARC-01". That of "Site plan-02",
/// "Plan RDC-02" and "A-101 RCP-02" is a revision.
bool isFigureOfCode(const QList<Word>& words) {
    if (words.size() < 2 || words.last().meaning != Meaning::Figures) return false;
    const QList<Word> start = words.first(words.size() - 2);
    const Word &word = words.last(), &before = words[start.size()];
    const bool isLetters = std::ranges::all_of(before.text, [](QChar sign) { return sign.isLetter(); });
    if (!isLetters || before.is({Meaning::Revision, Meaning::Version, Meaning::Index, Meaning::Sheet}))
        return false;
    if (!word.isJoined()) return !start.isEmpty() && before.text.size() <= 3;
    const bool isNamed = sizeOfNumber(start) > 0 || (!start.isEmpty() && start.last().isPlan());
    return !before.signs.endsWith(' ') || before.text.size() <= (isNamed ? 2 : 3);
}

/// "A-101 Rev 002" is no number that ends in 002.
bool isLongRevision(const QList<Word>& words) {
    static const QRegularExpression figures("^0\\d\\d$");
    return words.size() > 1 && words[words.size() - 2].meaning == Meaning::Revision &&
           figures.match(words.last().text).hasMatch();
}

/// "A-101-R02", "PE_01_R02_Plan" and "A-101 (P1)" are revisions. "1234-A-R02" is a drawing of its own, such
/// as a roof's.
bool isRevisionBehindNumber(const QList<Word>& words) {
    static const QRegularExpression revision("^[PCTRV]\\d\\d?$");
    const qsizetype before = words.size() - 1;
    constexpr qsizetype longest = 16;  // words of a number; a stranger's name may have a hundred
    return before > 0 && before <= longest && revision.match(words.last().text).hasMatch() &&
           sizeOfNumber(words.first(before)) == before;
}

/// "KH-101_V01_B Ducts" and "KH-101-V01 Index b" are revisions of V01.
bool isRevisedItself(const Word& word, const QString& behind) {
    static const QRegularExpression revision("^[-_ ([]+" + vocabulary::anyRevision());
    return word.text.startsWith('V') && behind.contains(revision);
}

/// "A-101_B_260328" and "A-101 Rev B 280326" were written on the 28th of March.
bool isDayBehindRevision(const QList<Word>& words) {
    static const QRegularExpression day('^' + sixFigures() + '$');
    const qsizetype before = words.size() - 2;
    return before > 0 && words[before].is({Meaning::Letter, Meaning::Stage, Meaning::Revised}) &&
           day.match(words.last().text).hasMatch() && sizeOfNumber(words.first(before)) > 0;
}

/// "A-101 Rev B Jan 2027" has no number that ends in 2027.
bool isYearOfMonth(const QList<Word>& words) {
    static const QRegularExpression year("^20\\d\\d$"),
        month("^(" + monthNames() + ")$", QRegularExpression::CaseInsensitiveOption);
    return words.size() > 1 && year.match(words.last().text).hasMatch() &&
           month.match(words[words.size() - 2].text).hasMatch();
}

}  // namespace

bool Word::is(std::initializer_list<Meaning> any) const {
    return std::ranges::find(any, meaning) != any.end();
}

bool Word::isPlan() const {
    return vocabulary::isOne(text, About::Plan);
}

bool Word::tellsState() const {
    return text == u"DRAFT" || text == u"ISSUE" || vocabulary::isOne(text, About::State);
}

bool Word::isLanguage() const {
    return vocabulary::isOne(text, About::Language);
}

QString withoutCountOfSheets(const QString& name) {
    static const QRegularExpression count(R"((?<=^\d|^\d\d|[^\pL\d]\d|[^\pL\d]\d\d|\pL{3}\d|\pL{3}\d\d))"
                                          "([_ ]?" +
                                              anyOf(About::Count) + "[_ ]?| ?" + anyOf(About::CountApart) +
                                              R"( ?)\d{1,2}(?!\d))",
                                          QRegularExpression::CaseInsensitiveOption);
    return QString(name).remove(count);
}

QList<Word> wordsOf(const QString& given) {
    const QString name = withUsualDays(given);
    // A day and a section such as A-A are one word, and so are a month behind a blank and the end of
    // "INV-2026-12".
    static const QRegularExpression word(
        R"(([-_ ()\[\]]*)(20\d\d-[01]\d-[0-3]\d(?:(?:[-_ ]\d+)+$)?|(?<= )20\d\d-[01]\d(?![-\d])|)"
        R"((?<=[_ (]))" +
        dayMonthYear() +
        R"((?![-\d])|)"
        R"((?<=\p{L}\p{L}[-_])20[2-9]\d[-_]\d{1,2}(?![-_\d])|)"
        R"((?<=[ _])([A-Z\d])-\3(?![^-_ ()\[\]])|[^-_ ()\[\]]+)([)\]]*))");
    constexpr qsizetype mostWords = 40;  // a stranger's name may have a hundred, each of which is looked at
    QList<Word> words;
    for (auto found = word.globalMatch(name); found.hasNext();) {
        const auto one = found.next();
        if (words.size() == mostWords) {
            words.append({one.captured(1), name.mid(one.capturedStart(2)), {}, Meaning::Other});
            break;
        }
        words.append({one.captured(1), one.captured(2), one.captured(4), meaningOf(one.captured(2))});
        if (isFigureOfCode(words)) words.last().meaning = Meaning::Code;
        if (isLongRevision(words)) words.last().meaning = Meaning::Figures;
        if (isRevisionBehindNumber(words) && !isRevisedItself(words.last(), name.mid(one.capturedEnd())))
            words.last().meaning = Meaning::Stage;
        if (isDayBehindRevision(words) || isYearOfMonth(words)) words.last().meaning = Meaning::Day;
        if (isNameOfPart(words) || isSideOfHouse(words)) words.last().meaning = Meaning::Part;
    }
    // Before a title, "de" and "en" are words of that.
    if (!words.isEmpty() && words.last().isLanguage()) words.last().meaning = Meaning::Part;
    // "Issue for construction" is a title.
    for (qsizetype at = 0; at < words.size(); ++at)
        if (words[at].meaning == Meaning::Index &&
            !words.value(at + 1).is({Meaning::Letter, Meaning::Figures}))
            words[at].meaning = Meaning::Title;
    return words;
}

QString joined(const QList<Word>& words) {
    QString text;
    for (const Word& word : words) text += word.signs + word.text + word.closing;
    return text;
}

qsizetype sizeOfNumber(const QList<Word>& words) {
    static const QRegularExpression job(R"(^\(?(J\d{4,}|\d+[A-Z]?|(20)?[12]\d[-_.]\d+)\)?$)");
    // It has one sign within at most. A stranger's name may have a hundred words, each of which is looked at.
    const auto isJob = [&](qsizetype size) {
        return size <= 2 && job.match(joined(words.first(size))).hasMatch();
    };
    const auto withFigures = [&](qsizetype size) {  // behind a job, as in "26-014-01"
        return isJob(size) && words.value(size).meaning == Meaning::Figures ? size + 1 : size;
    };
    qsizetype size = 0;
    for (qsizetype at = 0; at < words.size(); ++at) {
        const Word &word = words[at], next = words.value(withFigures(size));
        const bool isApart = word.signs.contains(' ') || words.value(at + 1).signs.contains(' ');
        // The title of "A-101_B_Plan_Level_1" has figures of its own.
        const bool isBehindRevision = size > 0 && at > withFigures(size) &&
                                      (next.is({Meaning::Stage, Meaning::Revised, Meaning::Revision}) ||
                                       (next.meaning == Meaning::Letter && !isJob(withFigures(size))));
        if (word.meaning == Meaning::Title && word.text.size() > 3 && (isApart || isBehindRevision)) break;
        if (word.meaning == Meaning::Code) size = at + 1;
    }
    size = withFigures(size);
    return isJob(size) ? 0 : size;
}
