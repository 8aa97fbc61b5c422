#include "lifecycle/import/name_likeness.h"

#include <QRegularExpression>
#include <algorithm>
#include <array>

#include "docfiles/names/days.h"
#include "docfiles/names/received_names.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/names/words.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "lifecycle/import/other_accents.h"

namespace {

using vocabulary::About;

/// The words of a received file's name, or of a number.
QList<Word> wordsIn(const QString& name) {
    const QString text = nameBeforeDots(nameOnArrival(name)).toUpper();
    QList<Word> words = wordsOf(withoutCountOfSheets(text));
    if (words.size() > 1 && words.first().meaning == Meaning::Day) words.removeFirst();
    if (!words.isEmpty()) words.first().signs.clear();
    return words;
}

/// "R" of "Door 12-R", and "B" of "Section_B".
struct Ending {
    QString sign, behind;
    bool hasNumber = false;  ///< that tells the drawing from others
};

Ending endingOf(const QString& file) {
    static const QRegularExpression sign("^([A-Z]|[PCT]\\d\\d?)$");
    const QList<Word> words = wordsOf(nameBeforeDots(file).toUpper());
    const qsizetype last = words.size() - 1;
    const bool isSign = last > 0 && sign.match(words[last].text).hasMatch() &&
                        !words[last - 1].is({Meaning::Revision, Meaning::Version, Meaning::Index});
    if (!isSign) return {};
    const bool hasNumber = sizeOfNumber(words) > 0 || words.first().meaning == Meaning::Figures;
    return {words[last].text, words[last - 1].text, hasNumber};
}

}  // namespace

NameParts readName(QString text) {
    static const QRegularExpression letter(R"((?<=\d)\p{L}(?![\p{L}\d])|(?<=\d[-_ ])\p{L}(?=[-_ ]+\p{L}{2})|)"
                                           R"((?<=[-_ ])([ABDS]\d[-_ ])?([PC]\d\d|[Vv]\d)\.\d\d?(?!\d))"),
        day(R"((?<!\d)((20\d\d[-_.]?[01]\d[-_.]?|\d\d[01]\d)[0-3]\d|)" + dayMonthYear() + R"()(?!\d))"),
        part(R"((\+|(?<=[ _])-)?\d+|[\p{L}\p{M}]+)");
    NameParts name;
    text = withUsualDays(text);
    for (auto found = day.globalMatch(text); found.hasNext();) name.days += found.next().captured();
    text = withoutCountOfSheets(text.remove(day).remove(letter));
    for (auto found = part.globalMatch(text); found.hasNext();)
        name.parts += found.next().captured().toUpper();
    // "Revised Roof plan" follows "Roof plan".
    while (name.parts.size() > 1 && Word{.text = name.parts.first()}.tellsState()) name.parts.removeFirst();
    return name;
}

NameParts withoutAccents(NameParts name) {
    for (QString& part : name.parts) part = withoutAccents(part);
    return name;
}

bool isFigures(const QString& part) {
    return part.front().isDigit();
}

qsizetype likeness(const NameParts& one, const NameParts& other) {
    if (one.parts == other.parts) return one.days == other.days ? one.parts.size() + 1 : 0;
    const auto& [few, more] = one.parts.size() < other.parts.size() ? std::tie(one.parts, other.parts)
                                                                    : std::tie(other.parts, one.parts);
    const qsizetype start = std::ranges::mismatch(few, more).in1 - few.begin(), end = few.size() - start;
    const QStringList added = more.sliced(start, more.size() - few.size());
    const bool isAlike =
        more.last(end) == few.last(end) && (end == 0 || std::ranges::any_of(added, isFigures));
    return isAlike && few.join(QString()).size() >= added.join(QString()).size() ? start + 1 : 0;
}

bool mayFollow(const NameParts& one, const NameParts& other) {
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

bool mayFollowBehindCode(const NameParts& one, const NameParts& other) {
    const qsizetype size = one.parts.size(), code = other.parts.size() - size;
    if (size < 2 || code < 1 || std::ranges::none_of(one.parts, isFigures) ||
        one.parts.join(QString()).size() < other.parts.first(code).join(QString()).size())
        return false;
    const NameParts behind{other.parts.last(size), other.days};
    return behind.parts == one.parts || mayFollow(one, behind);
}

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

QString codeIn(const QString& file) {
    const QList<Word> words = wordsIn(file);
    return joined(words.first(sizeOfNumber(words)));
}

bool beginsWithCode(const QString& file, const QString& code) {
    return joined(wordsIn(file)).startsWith(code);
}

QString titleIn(const QString& file) {
    const QList<Word> words = wordsIn(nameWithoutRevision(GetFileNameOfPath(fnSafeTrim(file))));
    QStringList title;
    for (const Word& word : words.sliced(sizeOfNumber(words)))
        if (!word.is({Meaning::Day, Meaning::Purpose}) && !word.tellsState()) title += word.text;
    return title.join(' ');
}

QString sheetIn(const QString& file) {
    const QString name = nameWithoutRevision(GetFileNameOfPath(fnSafeTrim(file))),
                  uncounted = withoutCountOfSheets(name);
    // "Level 2 - 1 of 3" is sheet 1.
    static const QRegularExpression figures("\\d+$");
    if (uncounted != name)
        return figures.match(name.left(std::ranges::mismatch(name, uncounted).in1 - name.begin())).captured();
    const QList<Word> words = wordsIn(name);
    for (qsizetype at = std::max<qsizetype>(sizeOfNumber(words), 1); at < words.size(); ++at)
        if (words[at].meaning == Meaning::Figures && words[at - 1].meaning == Meaning::Sheet)
            return words[at].text;
    return {};
}

bool isOneOfSeveral(const QString& title) {
    const QList<Word> words = wordsOf(title);
    return words.size() <= 2 && std::ranges::any_of(words, [](const Word& word) {
               return word.is({Meaning::Part, Meaning::Letter, Meaning::Figures, Meaning::Code,
                               Meaning::Sheet, Meaning::Layout});
           });
}

bool areOthers(const QString& title, const QString& other) {
    const QString figures = title.section(' ', 0, 0), its = other.section(' ', 0, 0);
    const bool haveFigures = !figures.isEmpty() && figures[0].isDigit() && !its.isEmpty() && its[0].isDigit();
    return haveFigures && figures != its && title.section(' ', 1) != other.section(' ', 1);
}

bool areOtherParts(const QString& file, const QString& otherFile) {
    const Ending one = endingOf(file), other = endingOf(otherFile);
    if (one.sign.isEmpty() || other.sign.isEmpty() || one.sign == other.sign) return false;
    for (const QString sides : {"LR", "NESW"})
        if (sides.contains(one.sign) && sides.contains(other.sign)) return true;
    if (other.hasNumber) return false;
    const bool isMark = other.sign.size() == 1 || other.sign.front() == other.behind.front();
    return isMark && one.behind == other.behind && vocabulary::isOne(other.behind, About::MaybePart);
}

bool tellsRevisionPlainly(const QString& file) {
    const QList<Word> words = wordsOf(nameBeforeDots(file).toUpper());
    const qsizetype size = sizeOfNumber(words);
    const auto isCalled = [](const Word& word) {
        return word.is({Meaning::Revised, Meaning::Revision, Meaning::Version, Meaning::Index});
    };
    const auto isSign = [](const Word& word) { return word.is({Meaning::Letter, Meaning::Stage}); };
    return std::ranges::any_of(words, isCalled) ||
           (size > 0 && std::ranges::any_of(words.sliced(size), isSign));
}

bool isNamedByMachine(const QString& file) {
    QStringList parts = readName(nameBeforeDots(file)).parts;
    if (parts.isEmpty() || !vocabulary::isOne(parts.takeFirst(), About::Nameless)) return false;
    return std::ranges::all_of(parts, isFigures) || std::ranges::none_of(parts, isFigures);
}

QString wordsUnlike(const QString& title, const QString& known) {
    constexpr qsizetype shortest = 4;
    QStringList words = withoutAccents(readName(title)).parts;
    words.removeIf([](const QString& word) {
        return isFigures(word) || word.size() < shortest ||
               std::ranges::any_of(std::array{About::Drawing, About::Purpose, About::Checked},
                                   [&](About about) { return vocabulary::isOne(word, about); });
    });
    const QStringList ours = withoutAccents(readName(known)).parts;
    const auto isKnown = [&](const QString& word) {
        return std::ranges::any_of(ours,
                                   [&](const QString& one) { return one.startsWith(word.left(shortest)); });
    };
    return std::ranges::any_of(words, isKnown) ? QString() : words.join(' ');
}
