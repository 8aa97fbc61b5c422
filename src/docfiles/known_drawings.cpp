#include "docfiles/known_drawings.h"

#include <QHash>
#include <QRegularExpression>
#include <array>

#include "config/condition.h"
#include "config/state.h"
#include "docfiles/numbers.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "platform/values/values.h"

namespace {

/// How the files of all revisions of a sheet are named, up to their legends.
QString nameOfFiles(const QString& drawing, const QString& sheet) {
    return MakeRealFileName(drawing, {}, sheet, {});
}

/// Where files are called by counters, a drawing's number has to tell.
Condition mayBeNamed(const QString& name, const QString& drawing, const QString& sheet) {
    static const QRegularExpression signs(R"([-\\/.+:*?"<>|])");
    const Condition isSheet = columnIsOneOf("SHEETNO", formsOfSheet(sheet));
    if (glb_ServerSettings.RealNames)
        return columnBeginsWith("DRGNO", name) || (columnBeginsWith("DWGNO", drawing) && isSheet);
    return Condition{"[DWGNO] LIKE ?", {QString(drawing).replace(signs, "_") + '%'}} && isSheet;
}

using Answers = QHash<std::pair<QString, QString>, std::optional<KnownDrawing>>;
thread_local std::optional<Answers> answers;  ///< by the names of files and the sheets

std::optional<KnownDrawing> askedDrawingOfFiles(const QString& drawing, const QString& sheet) {
    const QString name = nameOfFiles(drawing, sheet);
    const Condition wanted = mayBeNamed(name, drawing, sheet);
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH"})
        questions.append({"NEWMAIN", source, columnsOfKnown + ",[DRGNO]", wanted.text, wanted.values});
    std::array<std::optional<KnownDrawing>, 2> found;
    readTogether(questions, [&](qsizetype question, const database::Reader& row) {
        const KnownDrawing ours = knownDrawing(row);
        // Some of our files have a minus for a plus, but "Plan +1" is another floor than "Plan -1".
        const auto lacking = drawing.count('+') - ours.number.count('+');
        if (lacking > 0 || (lacking < 0 && found.at(size_t(question)))) return;
        const QString files = row.text(3).trimmed();
        // "AB_100_1_01_B" is a drawing by itself, and no "AB_100_1" with something added.
        const bool isNamedSo =
            files.startsWith(name, Qt::CaseInsensitive) && !files.mid(name.size()).contains('_');
        if (isNamedSo || values::same(nameOfFiles(withoutLegend(ours.number, ours.legend), ours.sheet), name))
            found.at(size_t(question)) = ours;
    });
    return found[0] ? found[0] : found[1];
}

}  // namespace

AsksOnce::AsksOnce() : m_isFirst(!answers) {
    if (m_isFirst) answers.emplace();
}

AsksOnce::~AsksOnce() {
    if (m_isFirst) answers.reset();
}

KnownDrawing knownDrawing(const database::Reader& row) {
    return {row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).section('~', 0, 0).trimmed()};
}

std::optional<KnownDrawing> drawingOfFiles(const QString& number, const QString& sheetNumber) {
    const QString drawing = fnSafeTrim(number), sheet = fnSafeTrim(sheetNumber);
    if (drawing.isEmpty()) return {};
    if (!answers) return askedDrawingOfFiles(drawing, sheet);
    if (const auto known = answers->constFind({drawing, sheet}); known != answers->cend()) return *known;
    return *answers->insert({drawing, sheet}, askedDrawingOfFiles(drawing, sheet));
}
