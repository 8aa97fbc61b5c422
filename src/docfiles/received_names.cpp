#include "docfiles/received_names.h"

#include <QRegularExpression>

#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/revisions.h"

namespace {

QString revisionSeparator() {
    const QString path = glb_strCentralPath.trimmed() + "\\SEPARATOR.TXT";
    if (!files::exists(path)) return "/";
    files::ValueReader reader(path);
    const QString separator = reader.atEnd() ? QString() : reader.next();
    return separator.isEmpty() ? "/" : separator;
}

/// Some names have the revision twice ("X100-B_01_B", "X100B-01-B"). "DELTA" only looks like it, and figures
/// belong to the number: "E-02_01_02" is revision 02 of E-02.
bool endsInRevision(const QString& number, const QString& revision) {
    if (revision.isEmpty() || revision.front().isDigit()) return false;
    return number.size() > revision.size() && number.endsWith(revision) &&
           !number[number.size() - revision.size() - 1].isLetter();
}

/// Of our drawing whose files' names begin with just this number and sheet, the number with another revision:
/// A1.2/B goes out as "A1-2_01_B". Empty when there is none.
QString numberOfOurs(const QString& beginning, const QString& legend) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read(
        "SELECT [DRGNO],[DWGNO],[REVDESCRIPTION] FROM " + documents.quoted() + " WHERE [DRGNO] LIKE ?",
        {beginning + glb_strWildcard});
    while (row.next()) {
        const QString ours = row.text(0).trimmed();
        // "AB_100_1_01_B" is a drawing by itself, and no "AB_100_1" with something added.
        if (ours.startsWith(beginning, Qt::CaseInsensitive) && !ours.mid(beginning.size()).contains('_'))
            return numberAt(row.text(1).trimmed(), row.text(2), legend);
    }
    return {};
}

/// By number, sheet and revision, as the names have them that we send drawings by. Whoever looks through one
/// adds to that, "X_01_B (marked)" or "X_01_B_JS".
ParsedFileName namedByUs(const QString& name) {
    static const QRegularExpression sent(R"(^((.+)_(\d{2,}|\d?[A-Z])_)([A-Z]{1,2}|[A-Z]?\d{1,2})$)"),
        lengthened(R"(^((.+)_(\d{2,})_)([A-Z]|[A-Z]?\d{1,2})[-_\s(].*$)");
    for (const QRegularExpression& form : {sent, lengthened})
        if (const auto parts = form.match(name); parts.hasMatch())
            if (const QString number = numberOfOurs(parts.captured(1), parts.captured(4)); !number.isEmpty())
                return {number, parts.captured(3), parts.captured(4)};
    return {};
}

/// So do names of other offices that keep drawings as we do: what stands before sheet and revision is the
/// number, "1234-C01-Ground" for example.
bool isSentName(const QString& name) {
    static const QRegularExpression ending("_\\d[\\dA-Z]_([A-Z]{1,2}|[A-Z]?\\d{1,2})$");
    return ending.match(name).hasMatch();
}

/// Drawings such as E-02, 1234-E-02, 1234-A1 and Plan-GF, the data sheet of "Valve V-12", and minutes of
/// 2026-12-08: others that are named alike are no revisions of them. Spec_v2 is one of Spec_v1.
bool endsInItsNumber(const QString& name) {
    static const QRegularExpression discipline("((^|[-_] *)(?!REV)\\p{L}+| \\p{L}{1,2}) *[-_] *\\d+$"),
        sheet("^(\\p{L}+[-_](?![RV]\\d)|\\d+[-_])((?![PCT])[A-Z]\\d|[A-Z]{2})$"),
        day("20[1-4]\\d-[01]\\d-[0-3]\\d([-_ ]\\d+)*$| 20[1-4]\\d-[01]\\d$");
    return discipline.match(name).hasMatch() || sheet.match(name).hasMatch() || day.match(name).hasMatch();
}

/// A part of a file's name, and the signs before it.
struct Word {
    QString signs, text;
};

QList<Word> wordsOf(const QString& name) {
    static const QRegularExpression word(R"(([-_ ()\[\]]*)([^-_ ()\[\]]+))");
    QList<Word> words;
    for (auto found = word.globalMatch(name); found.hasNext();) {
        const auto one = found.next();
        words.append({one.captured(1), one.captured(2)});
    }
    return words;
}

QString joined(const QList<Word>& words) {
    QString text;
    for (const Word& word : words) text += word.signs + word.text;
    return text;
}

/// "A-101", "A101", "1234-A-101" and the like: what follows isn't needed to tell the drawing from others.
/// "Unit 12", "1234", "12 Main Street" and a year's job "26-014" may have many, such as "26-014 A 101".
bool isDrawingNumber(const QString& text) {
    // In one go from left to right: a sender's name of 200 signs would else take a second.
    static const QRegularExpression number(
        R"(^(?!(20)?[12]\d[-_]\d+$)(\p{L}{1,3}[-_]?\d{2,}|[^\s\d]*+\d[^\s_-]*+[-_]\S*\d{2}|)"
        R"((20)?[12]\d[-_]\d+ (\p{L}{1,3} ?)?\d{2,})$)");
    return number.match(text).hasMatch();
}

/// Empty when the name doesn't begin with one.
QString drawingNumberOf(const QList<Word>& words) {
    QString text, longest;
    for (const Word& word : words)
        if (isDrawingNumber(text += word.signs + word.text)) longest = text;
    return longest;
}

/// As much of a number as leaves a register room for any revision: the end of a code, which tells the
/// drawings of one job apart, and the beginning of what has a title behind it. "Unit_1_ground_floor_plan" is
/// all title.
QString fitting(const QString& number, const QString& legend) {
    constexpr qsizetype most = 26;
    static const QRegularExpression edges("^[-_ ]+|[-_ ]+$"), figure("\\d"), word("[-_]\\p{L}{3,}$");
    const bool hasWords = number.contains(' '), endsInFigures = number.mid(most).contains(figure);
    const bool isTitle = !hasWords && number.contains(word);
    const qsizetype code = drawingNumberOf(wordsOf(number)).size();
    const qsizetype whole = code > 0 && code < most ? code + 1 : 0;
    const QString part =
        !isTitle && !hasWords ? number.right(most)
        : isTitle || endsInFigures
            ? (number.left(whole) + withShorterWords(number.mid(whole), most - whole)).left(most)
            : number.left(most);
    return QString(part).remove(edges) + revisionSeparator() + legend;
}

/// Whoever names many photographs at once gets "Quay (1).jpg", "Quay (2).jpg" ...
bool isPicture(const QString& fileName) {
    static const QRegularExpression types(R"(\.(JPE?G|PNG|HEIC|WEBP|GIF|BMP)$)",
                                          QRegularExpression::CaseInsensitiveOption);
    return types.match(fileName).hasMatch();
}

/// P01 and C02 are revisions. A01 and S02 are an architect's and an engineer's drawings, unless we have sent
/// them: those names have a sheet, too.
bool endsInStage(const QString& name) {
    static const QRegularExpression stage("[-_] *[PCT]\\d\\d$|_\\d[\\dA-Z]?_[A-Z]\\d\\d$");
    return stage.match(name).hasMatch();
}

/// "Section A-A" and "Schnitt 1-1" have neither a sheet nor a revision.
bool endsInSection(const QString& name) {
    static const QRegularExpression section(R"([ _]([A-Z\d])-\1$)");
    return section.match(name).hasMatch();
}

/// A title, a purpose or a day may stand behind a revision. "23-045-A-101-C" and "1234-T01-STR-101" only go
/// on with their number.
bool isAddition(const QString& rest) {
    static const QRegularExpression addition(
        R"(^[-_ ()\[\]]+(\p{L}{3}(?![-_ ][A-Z]?\d)|[ABDS]\d\b|20\d{6}))"),
        number(R"((?<!1)[-_](?!20\d{6})\d{3})"), revision(R"([-_]([A-Z]|[PCTRV]\d\d?)$|\d[-_]\d\d?$)");
    const bool goesOn = number.match(rest).hasMatch() || revision.match(rest).hasMatch();
    return addition.match(rest).hasMatch() && (!goesOn || endsInSection(rest));
}

/// "House 3_EG" and "House 3_OG" are two drawings. So are GF and FF, NE and SW, and a door's LH and RH.
bool endsInPart(const QString& name) {
    static const QRegularExpression part("[-_] *([BD-OQ-Z][FG]|[NS][EW]|[LR]H)$");
    return part.match(name).hasMatch();
}

struct Revision {
    qsizetype begin = 0;  ///< the word with which it begins
    QString legend;
};

/// What a sender marks as a revision, with this word at its end: "Rev B", "Index b", "P03", "[C]", or the
/// letter behind a drawing's number.
std::optional<Revision> markedRevision(const QList<Word>& words, qsizetype at) {
    static const QRegularExpression called(R"(^REV(?:ISION)?([A-Z]|[A-Z]?\d{1,2})$)"), calls("^REV(ISION)?$"),
        callsLetter("^IND(EX)?$"), legend(R"(^([A-Z]{1,2}|[A-Z]?\d{1,2})$)"), stage(R"(^([PCT]\d\d|V\d)$)"),
        letter("^[A-Z]$");
    const QString &text = words[at].text, &previous = words[at - 1].text;
    const bool isLast = at + 1 == words.size();
    if (const auto one = called.match(text); one.hasMatch()) return Revision{at, one.captured(1)};
    if (at > 1 && ((calls.match(previous).hasMatch() && legend.match(text).hasMatch()) ||
                   (callsLetter.match(previous).hasMatch() && letter.match(text).hasMatch() && isLast)))
        return Revision{at - 1, text};

    if (!isLast && !isAddition(joined(words.sliced(at + 1)))) return {};
    const QList<Word> before = words.first(at);
    const bool isBehindNumber =
        (previous.back().isDigit() && words[at].signs != u" ") || !drawingNumberOf(before).isEmpty();
    // "Pump P02" is another pump than P01; "Ground Floor Plan P02" is what P01 has become.
    static const QRegularExpression drawn("^(PLANS?|ELEVATIONS?)$");
    const bool isBehindTitle = at > 1 && drawn.match(previous).hasMatch();
    if (stage.match(text).hasMatch() && (isBehindNumber || isBehindTitle)) return Revision{at, text};
    if (!letter.match(text).hasMatch()) return {};
    const bool isInBrackets = words[at].signs.contains('(') || words[at].signs.contains('[');
    if (isInBrackets && isLast && isBehindNumber) return Revision{at, text};
    const bool isApart = (words[at].signs == u" ") == isLast;
    if (isApart && previous.size() > 2 && isDrawingNumber(joined(before))) return Revision{at, text};
    return {};
}

struct Numbered {
    QString number, legend;
};

/// Of "A-101 - Plan - Rev B", "A-101 Plan [B]" or "A-101_B_Plan". The title behind a revision may change, and
/// says nothing about the number. So may what the revision can be used for, such as S2.
std::optional<Numbered> withMarkedRevision(const QString& name) {
    static const QRegularExpression purpose(R"(^[ABDS]\d$)"),
        title(R"(^((?!SHEET|SHT|BLATT)\p{L}{3,}|[ABDS]\d|20\d{2,6})$)");
    const QList<Word> words = wordsOf(name);
    for (qsizetype at = words.size() - 1; at > 0; --at) {
        const auto revision = markedRevision(words, at);
        if (!revision) continue;
        QList<Word> number = words.first(revision->begin);
        const QList<Word> behind = words.sliced(at + 1);
        if (purpose.match(number.last().text).hasMatch() &&
            !drawingNumberOf(number.first(number.size() - 1)).isEmpty())
            number.removeLast();
        const bool isTitled = !behind.isEmpty() && title.match(behind.first().text).hasMatch();
        if (!isTitled || drawingNumberOf(number).isEmpty()) number += behind;
        return Numbered{joined(number), revision->legend};
    }
    return {};
}

/// Some put the day of the file before the number, or behind it.
QString withoutDay(const QString& name) {
    static const QRegularExpression first(R"(^(?:20)?\d\d[-_]?[01]\d[-_]?[0-3]\d[-_ ]+(?=\p{L}[-_]?\d{3}))"),
        last(R"(^(\p{L}[-_]?\d{3,})[-_ ]+20\d\d[-_]?[01]\d[-_]?[0-3]\d$)");
    return QString(name).remove(first).replace(last, "\\1");
}

/// "A-101-02" is sheet 02 of A-101, and E-02 a drawing, unless we have sheet 02 of E.
ParsedFileName withSheet(const Numbered& drawing) {
    static const QRegularExpression sheet(R"(^(.+?) *[-_] *([A-Z\d]{1,2})$)");
    const auto whole = sheet.match(drawing.number);
    const QString number = whole.captured(1);
    const bool hasSheet =
        whole.hasMatch() && !endsInSection(drawing.number) &&
        (number.back().isDigit() || !numberOfOurs(number + '_' + whole.captured(2) + '_', {}).isEmpty());
    if (hasSheet) return {fitting(number, drawing.legend), whole.captured(2), drawing.legend};
    const bool hasParts = drawing.number.contains('-') || drawing.number.contains('_');
    return {fitting(drawing.number, drawing.legend), hasParts ? "01" : "1", drawing.legend};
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
    QString name = nameBeforeDots(nameBeforeCopying(fileName)).toUpper().trimmed();
    if (const ParsedFileName ours = namedByUs(name); !ours.number.isEmpty()) return ours;
    if (isSentName(name) && !endsInStage(name) && !endsInPart(name)) return ParseDocFileName(name);
    name = withoutDay(name);
    if (const auto marked = withMarkedRevision(name)) return withSheet(*marked);

    static const QRegularExpression breaks(" *[-_] *");
    const qsizetype last = name.lastIndexOf(breaks);
    if (last < 0) return {};
    const QString legend = name.mid(last).remove(breaks);
    const bool isPlain = endsInSection(name) || endsInItsNumber(name);
    if (!isPlain && endsInPart(name)) return withSheet({name, "A"});
    if (isPlain || (legend.size() > 2 && !endsInStage(name))) return {fitting(name, "A"), "01", "A"};
    return withSheet({name.left(last), legend});
}

QString nameBeforeCopying(const QString& fileName) {
    static const QRegularExpression copied(R"((\s+(\(\d+\)|- Copy))+(?=(\.[^.]*)?$))",
                                           QRegularExpression::CaseInsensitiveOption);
    return isPicture(fileName) ? fileName : QString(fileName).remove(copied);
}

QString withShorterWords(QString text, qsizetype most) {
    for (qsizetype letters = most; letters >= 0 && text.size() > most; --letters) {
        const QRegularExpression longer(QString(R"((\p{L}{%1})\p{L}+)").arg(letters));
        text = text.replace(longer, "\\1").simplified();
    }
    return text;
}

QString nameBeforeDots(const QString& fileName) {
    static const QRegularExpression added(R"((\.(V\d+|DWG|DXF|DGN|PDF))+$)",
                                          QRegularExpression::CaseInsensitiveOption),
        shortening(R"(\.(?= |$))"), between(R"((?<!\d)\.|\.(?!\d))");
    return RemoveExtension(fileName).remove(added).remove(shortening).replace(between, "-");
}
