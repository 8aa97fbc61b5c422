#include "docfiles/names/received_names.h"

#include <QRegularExpression>
#include <algorithm>

#include "docfiles/known_drawings.h"
#include "docfiles/names/days.h"
#include "docfiles/names/revision_place.h"
#include "docfiles/names/tidied_names.h"
#include "docfiles/names/vocabulary.h"
#include "docfiles/names/words.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "register/revisions.h"

namespace {

using vocabulary::About, vocabulary::anyOf;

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
    static const QRegularExpression calls("^((" + anyOf(About::State) + '|' + anyOf(About::Drawing) +
                                          R"()( - |[_ ]+))"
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
        {QRegularExpression("^(" + anyOf(About::Revision) +
                            R"([-_ ]?(?:[A-Z]|\d{1,2}[A-Z]?))[-_ ]+(?=.*\d)(.+)$)"),
         "\\2 \\1"},
        // "5_GR_001_-_F" is the first issue, before "5_GR_001_a_F".
        {QRegularExpression(R"((?<=\d)_-_[FPV]$)"), ""},
    };
    for (const auto& [form, usual] : forms) name.replace(form, usual);
    return name;
}

/// Before P02, or behind a title. "P2345-A1 Rev B" is another drawing than A2.
bool endsInPurpose(const QList<Word>& drawing, const QString& legend) {
    if (drawing.size() < 2 || drawing.last().meaning != Meaning::Purpose) return false;
    return legend.size() > 2 || drawing[drawing.size() - 2].is({Meaning::Title, Meaning::Section});
}

/// A drawing with a number needs neither the title behind its revision nor the purpose before it to be told
/// from others: they may change. Some first issues tell no revision, though: what we have as "A-101 Plan"
/// comes as "A-101 Rev B Plan".
ParsedFileName withRevision(const QList<Word>& words, const RevisionPlace& revision, qsizetype size) {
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

ParsedFileName drawingIn(const QString& name, bool isPicture) {
    QList<Word> words = wordsOf(asMostWrite(name));
    // "Plot 12 Issue 3.jpg" shows the third fault there.
    if (isPicture)
        for (Word& word : words)
            if (word.meaning == Meaning::Index) word.meaning = Meaning::Title;
    const qsizetype size = sizeOfNumber(words);
    if (const auto revision = revisionIn(words, size)) return withRevision(words, *revision, size);
    const QString whole = joined(words);
    if (!whole.contains('-') && !whole.contains('_')) return {};
    const bool hasPart = words.last().meaning == Meaning::Part && words.size() > 2;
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

QString nameWithoutRevision(const QString& fileName) {
    const auto drawing = [](const ParsedFileName& one) { return withoutLegend(one.number, one.revision); };
    const ParsedFileName named = drawingNamed(fileName);
    const QRegularExpression legend(R"((?:^|[-_. (\[]+)(?:(?:)" + vocabulary::callsOfRevisions() +
                                        R"()[-_. ]*)?()" + QRegularExpression::escape(named.revision) +
                                        R"()[)\]]*(?=[-_ .]|$))",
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
