#include "docfiles/name_words.h"

#include <QLocale>
#include <QRegularExpression>

#include <algorithm>

#include "platform/clock/clock.h"

namespace {

/// Where several fit, the first one counts.
Meaning meaningOf(const QString& word) {
    const auto whole = [](const QString& pattern) {
        return QRegularExpression(QRegularExpression::anchoredPattern(pattern));
    };
    static const std::pair<Meaning, QRegularExpression> meanings[] = {
        {Meaning::Day, whole(R"(20\d\d-?[01]\d(-?[0-3]\d.*)?|20\d\d\.[01]\d\.[0-3]\d|)" + dayMonthYear())},
        {Meaning::Section, whole(R"(([A-Z\d])-\1)")},
        {Meaning::Revised, whole("(" + revisionCalls + ")([A-Z]|[A-Z]?\\d{1,2}|0\\d\\d|\\d{1,2}[A-Z])|(" +
                                 versionCalls + ")\\d{1,2}|(" + indexCalls + ")([A-Z]|\\d{1,2})")},
        {Meaning::Revision, whole(revisionCalls)},
        {Meaning::Version, whole(versionCalls)},
        {Meaning::Index, whole(indexCalls)},
        {Meaning::Stage, whole(R"([PCT]\d\d|V\d)")},
        {Meaning::Purpose, whole(R"([ABDS]\d)")},
        {Meaning::Part, whole(R"([BD-OQ-Z][FG]|[NS][EW]|[LR]H|L\d)")},
        {Meaning::Letter, whole("[A-Z]")},
        {Meaning::Figures, whole(R"(\d{1,2}(\.\d{1,2})?)")},
        {Meaning::Code, whole(R"(\p{L}{1,3}\d{2,}|.*\d{3,}(\.\d{1,2})?[A-Z]?|[A-UW-Z]{1,2}\d*\.\d+)")},
        {Meaning::Sheet, whole("SHEET|SHT|BLATT")},
        {Meaning::Title, whole(R"(\p{L}{3,}|LAYOUT1)")},
        {Meaning::Layout, whole(R"(LAYOUT\d+)")},
    };
    for (const auto& [meaning, pattern] : meanings)
        if (pattern.match(word).hasMatch()) return meaning;
    return Meaning::Other;
}

/// "Option_B", "Site plan Block_B" and "Appendix_B" are others than A.
bool isNameOfPart(const QList<Word>& words) {
    static const QRegularExpression part(
        "^(BAUTEIL|BLOC?K|ETAP|KULE|OPTION|PHASE|TOWER|TRAKT|T[Iİ]P|TYPE?|VARIANTE?|WING|ZONE"
        "|ANHANG|ANLAGE|ANNEXE?|APPENDIX|ATTACHMENT|BIJLAGE|EXHIBIT)$");
    return words.size() > 1 && words.last().is({Meaning::Letter, Meaning::Figures}) &&
           part.match(words[words.size() - 2].text).hasMatch();
}

/// "Elevation-S" and "Ansicht_NO" show other sides than N. "North elevation_E" is a fifth revision.
bool isSideOfHouse(const QList<Word>& words) {
    static const QRegularExpression view("^(ANSICHT|ELEVATION|FA[CÇ]ADE|FASSADE|GEVEL)$"),
        side("^([NS][EOW]?|[EOW])$");
    const qsizetype last = words.size() - 1;
    return last > 0 && view.match(words[last - 1].text).hasMatch() &&
           side.match(words[last].text).hasMatch() && (last == 1 || words[last].text != u"E");
}

/// Whether the last word belongs to the number, as in "E-02" and "1234 ARC-01". That of "Site plan-02",
/// "Plan RDC-02" and "A-101 RCP-02" is a revision.
bool isFigureOfCode(const QList<Word>& words) {
    if (words.size() < 2 || words.last().meaning != Meaning::Figures) return false;
    const QList<Word> start = words.first(words.size() - 2);
    const Word &word = words.last(), &before = words[start.size()];
    const bool isLetters = std::ranges::all_of(before.text, [](QChar sign) { return sign.isLetter(); });
    if (!isLetters || before.is({Meaning::Revision, Meaning::Version, Meaning::Index})) return false;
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

/// The last two figures of a year that a file can be from. More would take numbers for days.
QString recentYear() {
    const int decade = clocks::now().date().year() / 10 % 10;
    return QString("[2-%1]\\d").arg(std::max(decade, 2));
}

/// "A-101_B_260328" and "A-101 Rev B 280326" were written on the 28th of March. Without a revision before it,
/// that would be a number.
bool isDayBehindRevision(const QList<Word>& words) {
    static const QRegularExpression day('^' + recentYear() + R"([01]\d[0-3]\d$|^[0-3]\d[01]\d)" +
                                        recentYear() + '$');
    const qsizetype before = words.size() - 2;
    return before > 0 && words[before].is({Meaning::Letter, Meaning::Stage, Meaning::Revised}) &&
           day.match(words.last().text).hasMatch() && sizeOfNumber(words.first(before)) > 0;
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

QString anyRevision() {
    return "(?:(?:" + revisionCalls + '|' + versionCalls + '|' + indexCalls +
           R"()[-_ .]*[A-Z\d]{1,2}|[A-Z]|[PCTRV]\d\d?)(?![^-_ )\]]))";
}

/// "KH-101_V01_B Ducts" and "KH-101-V01 Index b" are revisions of V01.
bool isRevisedItself(const Word& word, const QString& behind) {
    static const QRegularExpression revision("^[-_ ([]+" + anyRevision());
    return word.text.startsWith('V') && behind.contains(revision);
}

/// As English and this computer's language call them.
QString monthNames() {
    QStringList names;
    for (const QLocale& language : {QLocale::c(), QLocale()})
        for (int month = 1; month <= 12; ++month)
            for (const auto length : {QLocale::LongFormat, QLocale::ShortFormat})
                names += QRegularExpression::escape(language.monthName(month, length).remove('.'));
    static const QRegularExpression letter("\\p{L}");  // some have figures for them
    return names.filter(letter).join('|');
}

/// "A-101 Rev B Jan 2027" has no number that ends in 2027.
bool isYearOfMonth(const QList<Word>& words) {
    static const QRegularExpression year("^20\\d\\d$"),
        month("^(" + monthNames() + ")$", QRegularExpression::CaseInsensitiveOption);
    return words.size() > 1 && year.match(words.last().text).hasMatch() &&
           month.match(words[words.size() - 2].text).hasMatch();
}

}  // namespace

const QString& dayMonthYear() {
    static const QString pattern =
        R"((?:[0-3]?\d(?:\.[01]?\d\.|-[01]?\d-|_[01]?\d_)20\d\d|(?<![\d.])[0-3]\d\.[01]\d\.)" + recentYear() +
        R"((?!\.)|)"
        R"((?<![^_ (])[0-3]\d-[01]\d-)" +
        recentYear() + R"((?!-|[-_ (]+(?i:)" + anyRevision() + R"())|[0-3]?\d[-_ ]?(?i:)" + monthNames() +
        R"()[-_ ]?(?:20)?)" + recentYear() + ')';
    return pattern;
}

bool Word::is(std::initializer_list<Meaning> any) const {
    return std::ranges::find(any, meaning) != any.end();
}

bool Word::isPlan() const {
    static const QRegularExpression drawn("^(PLANS?|ELEVATIONS?)$");
    return drawn.match(text).hasMatch();
}

bool Word::tellsState() const {
    static const QRegularExpression state("^(DRAFT|ISSUE|" + wordsOfState() + ")$");
    return state.match(text).hasMatch();
}

bool Word::isLanguage() const {
    static const QRegularExpression language("^(CY|DE|EN|ES|FI|FR|IT|NL|PL|PT|SV)$");
    return language.match(text).hasMatch();
}

QString draftMarkIn(const QString& fileName) {
    static const QRegularExpression mark(
        R"((?<!\pL)(draft|prelim(inary)?|provisional|provisoire|wip|not[-_ ]for[-_ ]construction|vorabzug|)"
        R"(nicht[-_ ]zur[-_ ]ausf(ü|ue)hrung|vorl(ä|ae)ufig|entwurf|taslak|)"
        R"(superseded|rejected|cancelled|withdrawn|ung(ü|ue)ltig|zur(ü|ue)ckgezogen|annul[ée]e?|[iİ]ptal)"
        R"()(?!\pL))",
        QRegularExpression::CaseInsensitiveOption);
    return mark.match(fileName).captured();
}

const QString& wordsOfState() {
    static const QString words = QStringLiteral(
        "AMENDED|APPROVED|CORRECTED|FINAL|ISSUED|LATEST|NEW|REVISED|SIGNED|UPDATED"
        "|AKTUELL|GEÄNDERT|KORRIGIERT|NEU|REVIDIERT");
    return words;
}

QString withoutCountOfSheets(const QString& name) {
    // "A-601-DE-02" and "0412_01_DE_02" are codes.
    static const QRegularExpression count(R"((?<=^\d|^\d\d|[^\pL\d]\d|[^\pL\d]\d\d|\pL{3}\d|\pL{3}\d\d))"
                                          R"(([_ ]?(of|von|van)[_ ]?| ?(de|di|sur) ?)\d{1,2}(?!\d))",
                                          QRegularExpression::CaseInsensitiveOption);
    return QString(name).remove(count);
}

QString withUsualDays(QString name) {
    static const std::pair<QRegularExpression, QString> forms[] = {
        {QRegularExpression(R"((?<![^ _(])(20\d\d)([_ ])([01]\d)\2([0-3]\d)(?!\d))"), "\\1-\\3-\\4"},
        {QRegularExpression("(?<![^ _(])(" + monthNames() + R"()[-_ ]([0-3]?\d)[-_ ](20\d\d)(?!\d))",
                            QRegularExpression::CaseInsensitiveOption),
         "\\2 \\1 \\3"},
        // The hour at which a revision was made. It is all that tells "Crane_A_20260328_0915" and
        // "Scan 2026-03-28T0915" from the next ones.
        {QRegularExpression(R"((?<=\d[-_ ][A-Z][_ ]|REV[-_ .][A-Z][_ ])(20\d\d(-?)[01]\d\2[0-3]\d))"
                            R"([T_][0-2]\d[0-5]\d([0-5]\d)?$)",
                            QRegularExpression::CaseInsensitiveOption),
         "\\1"},
    };
    for (const auto& [form, usual] : forms) name.replace(form, usual);
    return name;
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
