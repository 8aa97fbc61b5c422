#include "lifecycle/create/counterparts.h"

#include <QRegularExpression>
#include <algorithm>

#include "config/condition.h"
#include "docfiles/known_drawings.h"
#include "docfiles/name_words.h"
#include "docfiles/numbers.h"
#include "docfiles/received_names.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

/// The words of a received file's name, or of a number.
QList<Word> wordsIn(const QString& name) {
    return wordsOf(nameBeforeDots(nameBeforeCopying(GetFileNameOfPath(fnSafeTrim(name)))).toUpper());
}

/// With what its number begins, "A-101" of "A-101_Roof". Empty when somebody has given it another number,
/// because it is another drawing.
QString codeOf(const DocRecord& incoming) {
    const QList<Word> words = wordsIn(incoming.SEEDFILE);
    const QString code = joined(words.first(sizeOfNumber(words)));
    return fnSafeTrim(incoming.DWGNO).startsWith(code) ? code : QString();
}

/// What stands behind that whatever the revision, "ROOF" of "A-101_B_Roof" and "A-101 Roof Rev C 20260328".
QString titleIn(const QString& file) {
    static const QRegularExpression state("^(FINAL|ISSUED?|APPROVED|SIGNED|REVISED|UPDATED|LATEST|NEW)$");
    const QList<Word> words = wordsIn(nameWithoutRevision(GetFileNameOfPath(fnSafeTrim(file))));
    QStringList title;
    for (const Word& word : words.sliced(sizeOfNumber(words)))
        if (!word.is({Meaning::Day, Meaning::Purpose}) && !state.match(word.text).hasMatch())
            title += word.text;
    return title.join(' ');
}

/// "SHEET 2", "LAYOUT2", "DETAIL 3" and "GF" tell another drawing. "DOOR SCHEDULE LEVEL 2" is a title.
bool isOneOfSeveral(const QString& title) {
    const QList<Word> words = wordsOf(title);
    return words.size() <= 2 && std::ranges::any_of(words, [](const Word& word) {
               return word.is({Meaning::Part, Meaning::Letter, Meaning::Figures, Meaning::Code,
                               Meaning::Sheet, Meaning::Layout});
           });
}

/// Ours on the same sheet whose numbers begin with the same code, each by its title.
QMap<QString, KnownDrawing> drawingsWithCode(const QString& code, const DocRecord& incoming,
                                             const QStringList& registers) {
    if (code.isEmpty()) return {};
    const Condition begins =
        columnBeginsWith("DWGNO", code) && columnIsOneOf("SHEETNO", formsOfSheet(incoming.SHEETNO));
    QList<TableQuestion> questions;
    for (const QString& source : registers)
        questions.append(
            {"NEWMAIN", source, "[DWGNO],[SHEETNO],[REVDESCRIPTION],[SEEDFILE]", begins.text, begins.values});
    QList<std::pair<QString, KnownDrawing>> found;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        const KnownDrawing ours{row.text(0).trimmed(), row.text(1).trimmed(),
                                row.text(2).section('~', 0, 0).trimmed()};
        const bool goesOn = ours.number.size() > code.size() && ours.number[code.size()].isLetterOrNumber();
        if (!goesOn) found.append({row.text(3).trimmed(), ours});  // "A-101" isn't "A-10"
    });
    // What so many have is the job's number, as in "HQ-2011 Letter to ...". Each name takes a moment to read.
    constexpr qsizetype mostOfDrawing = 40;
    if (found.size() > mostOfDrawing) return {};
    QMap<QString, KnownDrawing> drawings;
    for (const auto& [file, ours] : found) {
        const bool isNamedSo = joined(wordsIn(file)).startsWith(code);  // it may have been drawn here
        drawings.insert(titleIn(isNamedSo ? file : withoutLegend(ours.number, ours.legend) + '.'), ours);
    }
    return drawings;
}

/// Senders don't always write a drawing's name alike: "A-101_Roof", "A-101 Roof Rev C" and "A-101_D" are
/// revisions of what came as "A-101_B_Roof". "A-101_Cover letter" is a document of its own.
std::optional<KnownDrawing> drawingNamedAlike(const DocRecord& incoming) {
    const QMap<QString, KnownDrawing> ours = drawingsWithCode(codeOf(incoming), incoming, {"ARCH", "MAIN"});
    const QString name = GetFileNameOfPath(fnSafeTrim(incoming.SEEDFILE)), title = titleIn(name);
    if (ours.contains(title)) return ours[title];
    if (nameWithoutRevision(name) == name || isOneOfSeveral(title)) return {};
    if (title.isEmpty()) return ours.size() == 1 ? std::optional(ours.first()) : std::nullopt;
    // "A-101 Door schedule Rev B" comes with A-101 Rev B, and doesn't follow it.
    const auto untitled = ours.find({});
    const bool follows =
        untitled != ours.end() && !values::same(untitled->legend, fnSafeTrim(incoming.REVDESCRIPTION));
    return follows ? std::optional(*untitled) : std::nullopt;
}

}  // namespace

std::optional<DocRecord> sameRevisionOf(const DocRecord& incoming, const DocRecord& latest) {
    const QString legend = fnSafeTrim(incoming.REVDESCRIPTION), number = fnSafeTrim(latest.DWGNO);
    if (legend.isEmpty()) return {};
    if (values::same(fnSafeTrim(latest.REVDESCRIPTION), legend)) return latest;
    const QString ours = numberAt(number, latest.REVDESCRIPTION, legend);
    // That has been looked for. A file's name is read in capitals, and the databases tell Ü from ü.
    if (ours == fnSafeTrim(incoming.DWGNO)) return {};
    const auto found = findDocument(ours, latest.SHEETNO, "MAIN");
    return found ? found : findDocument(ours, latest.SHEETNO, "ARCH");
}

bool isEarlier(const DocRecord& incoming, const DocRecord& registered) {
    return RevisionOrder(registered.DRAWINGREGISTER)
               .legends(fnSafeTrim(incoming.REVDESCRIPTION), fnSafeTrim(registered.REVDESCRIPTION)) < 0;
}

std::optional<DocRecord> latestRevisionOf(const DocRecord& incoming) {
    // Only a number that ends in its legend has relatives: "PUMP2" at revision A is no revision of "PUMP1".
    const auto endsInLegend = [](const QString& number, const QString& legend) {
        return number.endsWith(legend, Qt::CaseInsensitive);
    };
    const QString number = fnSafeTrim(incoming.DWGNO), legend = fnSafeTrim(incoming.REVDESCRIPTION);
    auto found =
        FindLatestRevisionDoc(number, incoming.SHEETNO, endsInLegend(number, legend) ? legend : QString());
    if (found && !endsInLegend(found->document.DWGNO, found->legend.section('~', 0, 0).trimmed()))
        found = FindLatestRevisionDoc(number, incoming.SHEETNO, {});
    // A number without a legend gets one with its second revision (numberAt).
    if (!found && !legend.isEmpty() && number.endsWith('/' + legend, Qt::CaseInsensitive))
        found = FindLatestRevisionDoc(number.chopped(legend.size() + 1), incoming.SHEETNO, {});
    if (!found) {
        auto ours = drawingOfFiles(withoutLegend(number, legend), incoming.SHEETNO);
        if (!ours) ours = drawingNamedAlike(incoming);
        if (ours)
            found =
                FindLatestRevisionDoc(ours->number, ours->sheet,
                                      legendAtEnd(ours->number, ours->legend) > 0 ? ours->legend : QString());
    }
    if (!found) return {};
    const auto latest =
        findDocument(found->document.DWGNO, found->document.SHEETNO, found->document.DBSOURCE);
    // One that has been archived just now must not pass for none at all.
    return latest ? latest : findDocument(found->document.DWGNO, found->document.SHEETNO, "ARCH");
}

std::optional<DocRecord> mayBeRevisionOf(const DocRecord& incoming) {
    static const QRegularExpression letter(R"((?<=\d)[A-Z]$)");
    QString code = codeOf(incoming);
    QMap<QString, KnownDrawing> alike = drawingsWithCode(code, incoming, {"MAIN"});
    // "A-101A" may be another drawing than A-101, or its next revision.
    if (alike.isEmpty() && code.contains(letter))
        alike = drawingsWithCode(code.remove(letter), incoming, {"MAIN"});
    if (alike.isEmpty()) return {};
    // Several reports may have the code of one job.
    const QString title = titleIn(incoming.SEEDFILE);
    const auto shared = [&](const QString& other) {
        return std::ranges::mismatch(title, other).in1 - title.begin();
    };
    const QStringList titles = alike.keys();
    const KnownDrawing likest = alike[*std::ranges::max_element(titles, {}, shared)];
    return findDocument(likest.number, likest.sheet, "MAIN");
}
