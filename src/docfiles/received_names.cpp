#include "docfiles/received_names.h"

#include <QRegularExpression>

#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/revisions.h"

namespace {

QString revisionSeparator() {
    const QString path = glb_strCentralPath.trimmed() + "\\SEPARATOR.TXT";
    if (!files::exists(path)) return "/";
    files::ValueReader reader(path);
    const QString separator = reader.atEnd() ? QString() : reader.next();
    return separator.isEmpty() ? "/" : separator;
}

/// Some names have the revision twice ("X100-B_01_B", "X100B-01-B"); "X101" and "DELTA" only look like it.
bool endsInRevision(const QString& number, const QString& revision) {
    if (revision.isEmpty() || !number.endsWith(revision) || number == revision) return false;
    const QChar before = number[number.size() - revision.size() - 1];
    return !before.isLetterOrNumber() || before.isDigit() != revision.front().isDigit();
}

/// Ends in sheet and revision, as the names do that we send drawings by: what stands before them is the
/// number, "1234-C01-Ground" for example.
bool isSentName(const QString& name) {
    static const QRegularExpression ending("_\\d[\\dA-Z]_([A-Z]{1,2}|[A-Z]?\\d{1,2})$");
    return ending.match(name).hasMatch();
}

/// Whether a drawing of ours has a file name of just this beginning, number and sheet, and its revision.
bool isSheetOfOurs(const QString& beginning) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read("SELECT [DRGNO] FROM " + documents.quoted() + " WHERE [DRGNO] LIKE ?",
                               {beginning + glb_strWildcard});
    while (row.next()) {
        const QString ours = row.text(0);
        // "AB_100_1_01_B" is a drawing by itself, and no "AB_100_1" with something added.
        if (ours.startsWith(beginning, Qt::CaseInsensitive) && !ours.mid(beginning.size()).contains('_'))
            return true;
    }
    return false;
}

/// Whoever looks through a drawing adds to the name that we sent it by, "X_01_B (marked)" or "X_01_B_JS": the
/// name less that, if there is such a drawing.
QString withoutReadersWords(const QString& name) {
    static const QRegularExpression lengthened(R"(^((.+_\d{2,}_)([A-Z]|[A-Z]?\d{1,2}))[-_\s(].*$)");
    const auto sent = lengthened.match(name);
    return sent.hasMatch() && isSheetOfOurs(sent.captured(2)) ? sent.captured(1) : name;
}

/// "A-101_A_2" looks like drawing 2 of discipline A, and may be our sheet A.
bool isLetteredSheetOfOurs(const QString& name) {
    static const QRegularExpression lettered(R"(^(.+_[A-Z]_)\d{1,2}$)");
    const auto sent = lettered.match(name);
    return sent.hasMatch() && isSheetOfOurs(sent.captured(1));
}

/// Drawings such as E-02, 1234-E-02, 1234-A1 and Plan-GF, the data sheet of "Valve V-12", and minutes of
/// 2026-12-08: others that are named alike are no revisions of them. Spec_v2 is one of Spec_v1.
bool endsInItsNumber(const QString& name) {
    static const QRegularExpression discipline("((^|[-_] *)(?!REV)\\p{L}+| \\p{L}{1,2}) *[-_] *\\d+$"),
        sheet("^(\\p{L}+[-_](?![RV]\\d)|\\d+[-_])((?![PCT])[A-Z]\\d|[A-Z]{2})$"),
        day("20[1-4]\\d-[01]\\d-[0-3]\\d$| 20[1-4]\\d-[01]\\d$");
    return discipline.match(name).hasMatch() || sheet.match(name).hasMatch() || day.match(name).hasMatch();
}

/// As much of a number as leaves a register room for any revision: the end of a code, which tells the
/// drawings of one job apart, and the beginning of what has a title behind it. "Unit_1_ground_floor_plan" is
/// all title.
QString fitting(const QString& number, const QString& legend) {
    constexpr qsizetype most = 26;
    static const QRegularExpression edges("^[-_ ]+|[-_ ]+$"), figure("\\d"), word("[-_]\\p{L}{3,}$");
    const bool hasWords = number.contains(' '), endsInFigures = number.mid(most).contains(figure);
    const bool isTitle = !hasWords && number.contains(word);
    const QString part = isTitle         ? withShorterWords(number, most).left(most)
                         : !hasWords     ? number.right(most)
                         : endsInFigures ? withShorterWords(number, most).left(most)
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
    // What browsers and file managers add to a name that is there already would be taken for a revision.
    static const QRegularExpression copied(R"((\s+(\(\d+\)|- COPY))+$)");
    static const QRegularExpression bracketed(R"((?<=\d)[-_ ]*[\[(]([A-Z]|[PCT]\d\d|REV[^\])]*)[\])]$)");
    // The title behind a revision may change, and says nothing about the number.
    static const QRegularExpression title(
        R"((?<=\d)[-_ ]+([PCT]\d\d|REV(ISION)?[-_ ]*([A-Z]|\d{1,2}))[-_ ]+\p{L}{3}.*$)");
    QString name = nameBeforeDots(fileName).toUpper();
    if (!isPicture(fileName)) name.remove(copied);
    name = withoutReadersWords(name.trimmed());
    if (!isSentName(name)) name.replace(bracketed, "_\\1").replace(title, "_\\1");
    const bool isPlain = endsInItsNumber(name) && !isLetteredSheetOfOurs(name);

    static const QRegularExpression spelt(R"([-_ ]+REV(ISION)?[-_ ]*([A-Z]{1,2}|[A-Z]?\d{1,2})$)");
    // What a revision may be used for, S2 for example, changes with it.
    static const QRegularExpression purpose(R"(^(.+[-_].*\d{3})[-_][ABDS]\d(?=[-_][PCT]\d\d$))");
    name.replace(spelt, "_\\2").replace(purpose, "\\1");
    static const QRegularExpression breaks(" *[-_] *");
    const QStringList parts = name.split(breaks);
    const bool isStaged = endsInStage(name);
    if (parts.size() > 1 && (isPlain || (parts.last().size() > 2 && !isStaged)))
        return {fitting(name, "A"), "01", "A"};
    const bool hasSheet = parts.size() > 2 && parts[parts.size() - 2].size() <= 2;
    if (parts.size() < 2 || (!isStaged && (hasSheet || parts.size() == 2))) return ParseDocFileName(name);

    qsizetype end = name.lastIndexOf(breaks);
    if (hasSheet) end = name.lastIndexOf(breaks, end - 1);
    return {fitting(name.left(end), parts.last()), hasSheet ? parts[parts.size() - 2] : "01", parts.last()};
}

std::optional<RevisionFound> FindDrawingByName(const QString& number, const QString& legend,
                                               const QString& sheet) {
    static const QRegularExpression signs(R"([-\\/.+:*?"<>|])");
    const auto nameOf = [](const QString& whole, const QString& ending) {
        return MakeRealFileName(withoutLegend(whole, ending), {}, {}, {});
    };
    const QString name = nameOf(number, legend), drawing = withoutLegend(number, legend);
    if (drawing.isEmpty()) return {};
    const QStringList sheets = formsOfSheet(fnSafeTrim(sheet));
    database::Values asked{QString(drawing).replace(signs, "_") + glb_strWildcard};
    for (const QString& form : sheets) asked += form;
    for (const char* source : {"MAIN", "ARCH"}) {
        const BorrowedTable documents("NEWMAIN", source);
        const QString table = documents.quoted();
        // The numbers alone are read from their index, however many there are.
        auto row = documents->read("SELECT [DWGNO],[SHEETNO],[REVDESCRIPTION] FROM " + table +
                                       " WHERE [DWGNO] IN (SELECT [DWGNO] FROM " + table +
                                       " WHERE [DWGNO] LIKE ?) AND [SHEETNO] IN (" +
                                       QStringList(sheets.size(), "?").join(',') + ')',
                                   asked);
        while (row.next()) {
            const QString ours = row.text(0).trimmed(), own = row.text(2).section('~', 0, 0).trimmed();
            if (values::same(nameOf(ours, own), name))
                return FindLatestRevisionDoc(ours, row.text(1), legendAtEnd(ours, own) > 0 ? own : QString());
        }
    }
    return {};
}

QString withShorterWords(QString text, qsizetype most) {
    for (qsizetype letters = most; letters >= 0 && text.size() > most; --letters) {
        const QRegularExpression longer(QString(R"((\p{L}{%1})\p{L}+)").arg(letters));
        text = text.replace(longer, "\\1").simplified();
    }
    return text;
}

QString nameBeforeDots(const QString& fileName) {
    static const QRegularExpression before(R"(^([^.]|(?<=\d)\.(?=\d))*)");
    return before.match(RemoveExtension(fileName)).captured();
}
