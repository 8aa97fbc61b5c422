#include "register/revisions.h"

#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/read_together.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/like_text.h"
#include "register/read.h"

namespace {

struct Rule {
    QString type;
    int length = 0;
};

Rule ruleOf(const QString& drawingRegister) {
    const BorrowedTable entries("REGISTERENTRIES", "CRVDB");
    auto row = entries->read(
        "SELECT [Value],[Length] FROM " + entries.quoted() + " WHERE [NAME] = ? AND [FieldNo] = 99",
        {drawingRegister});
    constexpr qint64 longest = 10;  // any program can write there
    return row.next() ? Rule{row.text(0).trimmed().toUpper(), int(std::min(row.integer(1), longest))}
                      : Rule();
}

QString counted(const QString& legend, int digits) {
    return values::text(QVariant(values::number(legend) + 1)).rightJustified(digits, '0');
}

/// Only the first letter counts, and Z isn't followed by two: sites that go on after it list their legends.
QString nextLetter(const QString& legend) {
    if (legend.isEmpty()) return {};
    const char32_t next = legend.toUcs4().first() + 1;  // a sender's may be beyond those that QChar holds
    return QString::fromUcs4(&next, 1);
}

QString guessed(const QString& legend) {
    // P01 goes on to P02: after a Q, all that its sender issues would count as older.
    static const QRegularExpression staged(R"(^(\p{L}*)(\d{1,4})$)");
    if (const auto parts = staged.match(legend); parts.hasMatch())
        return parts.captured(1) + counted(parts.captured(2), int(parts.capturedLength(2)));
    if (values::number(legend) < 1) return nextLetter(legend);
    return counted(legend, legend.size() == 2 ? 2 : 1);
}

/// An approval may say in brackets which revision comes next.
std::optional<QString> approvedNext(const QString& approved) {
    if (!approved.contains(']')) return {};
    const qsizetype begin = approved.indexOf('[') + 1, end = approved.indexOf(']', begin);
    return end < 0 ? QString() : approved.mid(begin, end - begin);
}

QString nextLegend(const DocRecord& document) {
    if (const auto approved = approvedNext(fnSafeTrim(document.APPROVED))) return *approved;
    const QString legend = document.REVDESCRIPTION.trimmed();
    const QString drawingRegister = fnSafeTrim(document.DRAWINGREGISTER);
    if (!drawingRegister.isEmpty()) return GetRegisterNextRev(drawingRegister, legend);
    ask::message(
        "Vellumark can't trace the register this document came from\r\n"
        "An attempt will be made to calculate the next revision",
        ask::Icon::Information, "Vellumark");
    return guessed(legend);
}

/// The legends that a register's own list has, in their order. It is read and gone through for each of many
/// documents: a file that is too long to be such a list counts as none. One that can't be looked at just now
/// doesn't: the next revision would go on from its name alone.
QStringList listedLegends(const QString& drawingRegister) {
    constexpr qint64 longest = 64 << 10;
    const QString file =
        glb_strCentralPath.trimmed() + "\\REGS\\" + files::cleanName(drawingRegister + ".RSF");
    QStringList legends;
    if (files::exists(file) && files::size(file) <= longest) legends = files::readLines(file);
    for (QString& legend : legends) legend = legend.trimmed();  // people write these files
    legends.removeAll(QString());
    return legends;
}

/// It stands in the same file, before the level that approved documents get.
const QString approvedSection = "..Approved Section..";

/// What can be counted on: letters, and a number behind them. Either may be missing.
struct Counted {
    QString letters, digits;

    static std::optional<Counted> from(const QString& legend) {
        static const QRegularExpression form("^(\\p{L}*)([0-9]{0,18})$");
        const auto match = form.match(legend);
        if (legend.isEmpty() || !match.hasMatch()) return {};
        return Counted{match.captured(1).toUpper(), match.captured(2)};
    }
};

/// What two legends tell by themselves; nothing when they are of different kinds.
std::optional<std::strong_ordering> counted(const QString& one, const QString& other) {
    const auto first = Counted::from(one), second = Counted::from(other);
    if (!first || !second || first->digits.isEmpty() != second->digits.isEmpty()) return {};
    if (!first->digits.isEmpty()) {
        if (first->letters != second->letters) return {};
        return first->digits.toLongLong() <=> second->digits.toLongLong();
    }
    if (first->letters.size() != second->letters.size())
        return first->letters.size() <=> second->letters.size();
    return first->letters.compare(second->letters) <=> 0;
}

/// Letters such as P, T and C count stages of the work before a number, and each office has its own order of
/// them: P3 is followed by C1 in one, and by A in another. Where they count revisions, as in A2 and B1,
/// nobody gets as far as P.
bool areOfTwoSeries(const QString& one, const QString& other) {
    const auto first = Counted::from(one), second = Counted::from(other);
    const auto isStage = [](const Counted& legend) {
        return legend.letters >= u"P" && !legend.digits.isEmpty();
    };
    return first && second && first->letters != second->letters && (isStage(*first) || isStage(*second));
}

/// 0A and 0B are drafts of 0 in some offices, and 1A and 1B corrections of 1 in others: which of 1 and 1A is
/// the later one, they alone know. Nothing for other legends.
std::optional<std::partial_ordering> withLetters(const QString& one, const QString& other) {
    static const QRegularExpression form("^([0-9]{1,4})([A-Z]?)$", QRegularExpression::CaseInsensitiveOption);
    const auto first = form.match(one), second = form.match(other);
    if (!first.hasMatch() || !second.hasMatch()) return {};
    const auto numbers = first.captured(1).toInt() <=> second.captured(1).toInt();
    if (numbers != 0) return numbers;
    const QString letter = first.captured(2), its = second.captured(2);
    if (letter.isEmpty() != its.isEmpty()) return std::partial_ordering::unordered;
    return letter.compare(its, Qt::CaseInsensitive) <=> 0;
}

std::partial_ordering asTexts(const QString& one, const QString& other) {
    if (!one.isEmpty() && !other.isEmpty() && one[0].isDigit() != other[0].isDigit())
        return std::partial_ordering::unordered;
    return one.compare(other, Qt::CaseInsensitive) <=> 0;
}

/// What follows a "~" was added to tell two scans apart.
QString comparable(const QString& legend) {
    return legend.section('~', 0, 0).trimmed();
}

/// Both, of which one may have been typed on another keyboard than the other. A register's own list has them
/// as they are.
std::pair<QString, QString> comparable(const QStringList& listed, const QString& one, const QString& other) {
    const auto isLatin = [](const QString& legend) {
        return std::ranges::all_of(legend, [](QChar sign) { return sign.unicode() < 0x80; });
    };
    const QString first = comparable(one), second = comparable(other);
    const bool isListed = listed.contains(first.toUpper()) && listed.contains(second.toUpper());
    if (isListed || isLatin(first) == isLatin(second)) return {first, second};
    return {withLatinTwins(first), withLatinTwins(second)};
}

std::optional<std::strong_ordering> told(const QStringList& listed, const QString& one,
                                         const QString& other) {
    const auto place = [&](const QString& legend) { return listed.indexOf(legend.toUpper()); };
    if (place(one) >= 0 && place(other) >= 0) return place(one) <=> place(other);
    return counted(one, other);
}

/// What comes before the revision legend. A file whose name tells none becomes "X/1", and its next one may be
/// X-2.
QString stemOf(const DocRecord& document) {
    const QString number = fnSafeTrim(document.DWGNO);
    QString stem = number.chopped(legendAtEnd(number, document.REVDESCRIPTION));
    if (stem != number && stem.endsWith('/')) stem.back() = '-';
    return stem;
}

/// Asks for the other revisions of its sheet, and for longer numbers that begin alike.
TableQuestion othersBeside(const DocRecord& document, const QString& source) {
    const DocKey own = GetDocKey(document);
    QString beginning = stemOf(document);
    if (beginning.endsWith('-')) beginning.back() = '_';  // any sign
    return {"NEWMAIN",
            source,
            "[DWGNO],[REVDESCRIPTION],[REV],[TMPOS],[ISSUE],[ISSDATE]",
            "[DWGNO] LIKE ? AND [SHEETNO] = ? AND [DWGNO] <> ?",
            {likeText(beginning) + '%', own.SHEETNO, own.DWGNO}};
}

bool wasInForce(const DocRecord& document) {
    return isInRegister(document, u"ARCH") ? !values::isUnset(document.ISSDATE) : isIssued(document);
}

}  // namespace

NextRevision GetNextRevision(const DocRecord& document) {
    return {nextLegend(document), values::toInt16(document.REV + 1)};
}

qsizetype legendAtEnd(const QString& number, const QString& legend) {
    // What follows a "~" was added to tell two scans apart, and the number may go without it.
    for (const QString& ending : {fnSafeTrim(legend), fnSafeTrim(legend).section('~', 0, 0)})
        if (!ending.isEmpty() && number.size() > ending.size() &&
            number.endsWith(ending, Qt::CaseInsensitive))
            return ending.size();
    return 0;
}

QString numberAt(const QString& number, const QString& before, const QString& legend) {
    const qsizetype old = legendAtEnd(number, before);
    return (old > 0 ? number.chopped(old) : number + '/') + legend;
}

QString GetRegisterFirstRev(const QString& drawingRegister) {
    const Rule rule = ruleOf(drawingRegister);
    if (rule.type == u"NUMERIC") return QString("1").rightJustified(rule.length, '0');
    const QStringList legends = rule.type == u"ALPHA" ? QStringList() : listedLegends(drawingRegister);
    return legends.value(0, "A");
}

QString GetRegisterNextRev(const QString& drawingRegister, const QString& legend) {
    const Rule rule = ruleOf(drawingRegister);
    if (rule.type == "NUMERIC") return counted(legend, rule.length);
    if (rule.type == "ALPHA" && !legend.isEmpty()) return nextLetter(legend);
    const QString listed = ReadRevSequence(drawingRegister, legend);
    return listed.isEmpty() ? guessed(legend) : listed;
}

QString ReadRevSequence(const QString& drawingRegister, const QString& legend) {
    const QStringList legends = listedLegends(drawingRegister);
    for (qsizetype at = 0; at + 1 < legends.size(); ++at)
        if (values::same(legends[at], legend))
            return legends[at + 1] == approvedSection ? QString() : legends[at + 1];
    return {};
}

RevisionOrder::RevisionOrder(const QString& drawingRegister) {
    if (fnSafeTrim(drawingRegister).isEmpty()) return;
    for (const QString& legend : listedLegends(drawingRegister.trimmed()))
        if (legend != approvedSection) m_listed.append(legend.toUpper());
}

std::partial_ordering RevisionOrder::legends(const QString& one, const QString& other) const {
    const auto [first, second] = comparable(m_listed, one, other);
    if (const auto order = told(m_listed, first, second)) return *order;
    if (const auto order = withLetters(first, second)) return *order;
    return areOfTwoSeries(first, second) ? std::partial_ordering::unordered : asTexts(first, second);
}

std::partial_ordering RevisionOrder::revisions(const DocRecord& one, const DocRecord& other) const {
    const auto wasMadeFrom = [](const DocRecord& later, const DocRecord& earlier) {
        const QString before = fnSafeTrim(later.TMPOS);
        return !before.isEmpty() && values::same(before, fnSafeTrim(earlier.DWGNO));
    };
    if (const bool isNext = wasMadeFrom(one, other); isNext != wasMadeFrom(other, one))
        return isNext ? std::partial_ordering::greater : std::partial_ordering::less;
    const auto [first, second] = comparable(m_listed, one.REVDESCRIPTION, other.REVDESCRIPTION);
    if (const auto order = told(m_listed, first, second)) return *order;
    if (one.REV != other.REV) return one.REV <=> other.REV;
    return asTexts(first, second);
}

bool RevisionOrder::goesOnFrom(const QString& first, const QString& second) const {
    const auto [one, other] = comparable(m_listed, first, second);
    const auto order = told(m_listed, one, other);
    return order && *order < 0;
}

const DocRecord& latestOf(const QList<DocRecord>& revisions) {
    const DocRecord* latest = &revisions.first();
    if (revisions.size() == 1) return *latest;
    const RevisionOrder order(latest->DRAWINGREGISTER);
    for (const DocRecord& one : revisions)
        if (order.revisions(one, *latest) > 0) latest = &one;
    return *latest;
}

std::optional<DocRecord> previousVersionOf(const DocRecord& document) {
    const DocKey own = GetDocKey(document);
    DocKey previous{fnSafeTrim(document.TMPOS), own.SHEETNO, "MAIN"};
    bool isCertain = !previous.DWGNO.isEmpty();
    if (QString base = fnSafeTrim(document.FILEDESC); !isCertain && base.size() >= 2) {
        // Numbered files carry their revision in the last letter but one. Others may have any letter there.
        static const QRegularExpression numbered(R"(\\\D?\d+[A-Z]\d$)");
        isCertain = base.contains(numbered);
        const QChar letter(base.at(base.size() - 2).unicode() - 1);
        previous = FindDocByFileDesc(base.chopped(2) + letter + '1', false);
    }
    if (previous.DWGNO.isEmpty() || values::same(previous.DWGNO, own.DWGNO)) return {};
    const auto found = findDocument(previous.DWGNO, previous.SHEETNO, "MAIN");
    return found && (isCertain || values::same(stemOf(*found), stemOf(document))) ? found : std::nullopt;
}

QList<DocRecord> otherRevisionsOf(const DocRecord& document) {
    const DocKey own = GetDocKey(document);
    const QString stem = stemOf(document);
    if (stem == own.DWGNO) return {};
    QList<DocRecord> found;
    readTogether({othersBeside(document, "MAIN"), othersBeside(document, "ARCH")},
                 [&](qsizetype archived, const database::Reader& row) {
                     DocRecord other = documentOf(row, archived ? "ARCH" : "MAIN");
                     other.SHEETNO = own.SHEETNO;
                     // Longer numbers begin alike without being revisions of this one.
                     if (values::same(stemOf(other), stem)) found.append(other);
                 });
    return found;
}

QList<DocRecord> othersEverInForce(const DocRecord& document) {
    QList<DocRecord> found = otherRevisionsOf(document);
    found.removeIf(std::not_fn(wasInForce));
    return found;
}

std::optional<DocRecord> otherInForce(const DocRecord& document) {
    for (const DocRecord& other : othersEverInForce(document))
        if (isInRegister(other, u"MAIN")) return findDocument(other.DWGNO, other.SHEETNO, "MAIN");
    return {};
}

std::optional<DocRecord> lastInForce(const DocRecord& document) {
    QList<DocRecord> others = otherRevisionsOf(document);
    const auto isHere = [](const DocRecord& other) { return isInRegister(other, u"MAIN"); };
    if (std::ranges::any_of(others, wasInForce)) others.removeIf(std::not_fn(wasInForce));
    return others.isEmpty() || std::ranges::any_of(others, isHere) ? std::nullopt
                                                                   : std::optional(latestOf(others));
}

QList<std::optional<DocKey>> replacementsOf(const QList<DocKey>& gone) {
    constexpr qsizetype atOnce = 100;
    QList<std::optional<DocKey>> found(gone.size());
    QList<DocKey> keys;
    for (const DocKey& key : gone) keys.append({key.DWGNO, key.SHEETNO, "ARCH"});
    const QList<std::optional<DocRecord>> archived = findDocuments(keys);
    QList<qsizetype> asked;
    for (qsizetype at = 0; at < archived.size(); ++at)
        if (archived[at] && stemOf(*archived[at]) != fnSafeTrim(archived[at]->DWGNO)) asked.append(at);
    for (qsizetype from = 0; from < asked.size(); from += atOnce) {
        const QList<qsizetype> some = asked.mid(from, atOnce);
        QList<TableQuestion> questions;
        for (const qsizetype at : some) questions.append(othersBeside(*archived[at], "MAIN"));
        readTogether(questions, [&](qsizetype question, const database::Reader& row) {
            const DocRecord other = documentOf(row, "MAIN");
            const DocRecord& earlier = *archived[some[question]];
            if (!values::same(stemOf(other), stemOf(earlier))) return;
            std::optional<DocKey>& instead = found[some[question]];
            const bool replaces =
                isIssued(other) || (!instead && !isUnderChange(other) &&
                                    RevisionOrder(earlier.DRAWINGREGISTER).revisions(other, earlier) > 0);
            if (replaces) instead = {fnSafeTrim(other.DWGNO), fnSafeTrim(earlier.SHEETNO), "MAIN"};
        });
    }
    return found;
}

QString whatBecameOf(const DocKey& gone) {
    const auto archived = findDocument(gone.DWGNO, gone.SHEETNO, "ARCH");
    if (!archived) return "Couldn't be located";
    const auto instead = replacementsOf({gone}).first();
    return instead ? "has been replaced by " + instead->DWGNO + " Sht. " + instead->SHEETNO
                   : "has been archived. To find it, search the archive data on the Query tab";
}

DocRecord requireStillThere(const DocRecord& selected) {
    auto found = findDocument(selected.DWGNO, selected.SHEETNO, selected.DBSOURCE);
    if (!found) throw Failure(sheetName(selected) + ' ' + whatBecameOf(GetDocKey(selected)));
    if (const QString another = objectionToAnother(selected, *found); !another.isEmpty())
        throw Failure(another);
    return *std::move(found);
}

std::optional<DocRecord> replacedByIssue(const DocRecord& document) {
    const auto previous = previousVersionOf(document);
    if (previous && isIssued(*previous)) return previous;
    const auto inForce = otherInForce(document);
    return inForce ? inForce : previous;
}

std::optional<DocRecord> nextVersionOf(const DocRecord& document) {
    const DocKey own = GetDocKey(document);
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read(
        "SELECT * FROM " + documents.quoted() + " WHERE [TMPOS] = ? AND [SHEETNO] = ? AND [DWGNO] <> ?",
        {own.DWGNO, own.SHEETNO, own.DWGNO});
    return row.next() ? std::optional(documentOf(row, "MAIN")) : std::nullopt;
}

QString statusInForce(const DocRecord& document) {
    return nextVersionOf(document) ? "ISSUED_" : "ISSUED";
}
