#include "docfiles/numbers.h"

#include <QRegularExpression>
#include <cmath>

#include "config/condition.h"
#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/read.h"
#include "register/revisions.h"

namespace {

struct Counter {
    QString column, prefix;
};

Counter counter(const QString& kind) {
    const ServerSettingsRecord& site = glb_ServerSettings;
    const struct {
        QStringView kind;
        Counter counter;
    } counters[] = {{u"DNO", {"DNOCOUNT", "D"}},
                    {u"SCANDNO", {"DnoScanCount", site.ScanPrefix}},
                    {u"CHANGEREQ", {"ChangeReqCount", site.ChangeReqPrefix}},
                    {u"CHANGENOTE", {"ChangeCount", site.ChangeNotePrefix}},
                    {u"INTRANSID", {"InTransId", {}}},
                    {u"TRANSID", {"TransCount", site.TransPrefix}},
                    {u"MAILREF", {"MailCount", site.MailPrefix}},
                    {u"ISSUENO", {"IssueCount", site.IssuePrefix}},
                    {u"INTRANS", {"InTransCount", {}}},
                    {u"TREE", {"TreeCount", {}}}};
    for (const auto& one : counters)
        if (one.kind == kind) return one.counter;
    throw Failure("There is no counter for \"" + kind + "\"");
}

/// "2" as "02"; what is no number stays as it is. "1.1" and "1.2" are two sheets, and get two names.
QString twoDigits(const QString& sheet) {
    if (sheet.contains(QChar(0))) return "01";
    const QString text = fnSafeTrim(sheet);
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    if (!isNumber || !std::isfinite(number)) return text;
    return number == std::trunc(number) ? values::format(number, u"00") : QString(text).replace('.', '-');
}

QString fileName(const QString& stem, const QString& sheet, const QString& legend) {
    return files::cleanName(stem + "_" + twoDigits(sheet) + "_" + legend);
}

}  // namespace

QString GetNumber(const QString& kind) {
    try {
        const auto [column, prefix] = counter(kind);
        const BorrowedTable counters("COUNTERTBL");
        const qint64 number = counters->nextNumber(counters.name(), column);
        if (number == 0) throw Failure("The table of counters is empty");
        return fnSafeTrim(prefix) + QString::number(number);
    } catch (const Failure& failure) {
        WriteErrorLog("Vm2KModule.GetNumber", failure, "Reading Counter Table");
        throw Failure("No number could be drawn: " + failure.description(), failure.number());
    }
}

QString MakeRealFileName(const QString& shortNumber, const QString& number, const QString& sheet,
                         const QString& revision) {
    const QString legend = fnSafeTrim(revision);
    QString name = fnSafeTrim(shortNumber);
    if (name.isEmpty()) name = withoutLegend(fnSafeTrim(number), legend);
    name.replace(QRegularExpression(R"([\\/.+])"), "-");
    return fileName(name, sheet, legend);
}

QString nameOfNewFile(const QString& shortNumber, const QString& number, const QString& sheet,
                      const QString& revision) {
    const QString legend = fnSafeTrim(revision);
    QString stem = fnSafeTrim(number);
    if (stem.isEmpty()) {
        stem = fnSafeTrim(shortNumber);
    } else {
        if (stem.size() > 2) stem.chop(legendAtEnd(stem, legend));
        stem.remove(QRegularExpression(R"([\\/._-]$)"));
    }
    return fileName(stem.trimmed().replace(QRegularExpression(R"([\\/.])"), "-"), sheet, legend);
}

QString GetNewFileNo(const QString& shortNumber, const QString& number, const QString& sheet,
                     const QString& revision) {
    const QString name = nameOfNewFile(shortNumber, number, sheet, revision);
    bool taken = true;
    const auto look = [&] { taken = isNamedByAnother({}, name); };
    if (attempt("GetNewFileNo:", look, ask::Icon::Exclamation) && taken)
        ask::message("The filename trying to be used already exists. It is being prevented",
                     ask::Icon::Exclamation);
    return taken ? QString() : name;
}

namespace {

/// Of no other letters than A to Z.
bool isPlain(const QString& name) {
    return std::ranges::all_of(name, [](QChar letter) { return letter.unicode() < 128; });
}

/// Of a name in just these letters, or others of A to Z.
bool isNamedSoByAnother(const DocRecord& document, const QString& place) {
    const DocKey own = GetDocKey(document);
    const QString ownRegister = registerKey(own.DBSOURCE);
    const QStringList names = storedFormsOfFileName(GetFileNameOfPath(place));
    bool hasName = false, othersHaveName = false, othersLieThere = false;
    const QStringList registers = {"MAIN", "ARCH", "SCAN"};
    QList<TableQuestion> questions;
    for (const QString& source : registers)
        questions.append({"NEWMAIN",
                          source,
                          "[DWGNO],[SHEETNO],[FILEDESC]",
                          "([FILEDESC] = ? OR [DRGNO] = ? OR [DRGNO] = ?)",
                          {place, names.first(), names.last()}});
    readTogether(questions, [&](qsizetype at, const database::Reader& row) {
        const bool isScan = registers[at] == u"SCAN";
        // A move to the archive that was cut short leaves the same document in both registers; a scan may
        // share its number with another document.
        const bool isOwn = values::same(row.text(0).trimmed(), own.DWGNO) &&
                           values::same(row.text(1).trimmed(), own.SHEETNO) &&
                           isScan == (ownRegister == u"SCAN");
        if (isOwn) {
            hasName |= registers[at] == ownRegister;
            return;
        }
        othersLieThere |= values::same(row.text(2).trimmed(), place);
        othersHaveName |= !isScan;
    });
    return othersLieThere || (othersHaveName && !hasName);
}

}  // namespace

bool isNamedByAnother(const DocRecord& document, const QString& base) {
    const QString place = fnSafeTrim(base);
    if (place.isEmpty()) return false;
    if (isNamedSoByAnother(document, place)) return true;
    if (isPlain(place)) return false;
    // The databases tell É from é, but both are one file.
    return std::ranges::any_of(files::set(place, files::Look::AsKnown), [&](const QString& file) {
        const QString written = RemoveExtension(file);
        return written != place && isNamedSoByAnother(document, written);
    });
}

QStringList storedFormsOfFileName(const QString& name) {
    if (glb_ServerSettings.RealNames || !name.startsWith('D', Qt::CaseInsensitive)) return {name};
    return {name.mid(1), name};
}

QString storedFileName(const DocRecord& document) {
    const QString present = GetFileNameOfPath(fnSafeTrim(document.FILEDESC)),
                  known = fnSafeTrim(document.DRGNO);
    const bool agree = known.isEmpty() || storedFormsOfFileName(present).contains(known, Qt::CaseInsensitive);
    return agree ? present : known;
}

std::optional<DocOfFile> FindDocByFileName(const QString& path) {
    if (!path.contains('.')) {
        const DocKey found = FindDocByPartNo(path);
        return found.DWGNO.isEmpty() ? std::nullopt : std::optional(DocOfFile{found, path});
    }
    // Other computers write a letter and its accent apart, and so do documents that came from there earlier.
    // A revision legend may bring a dot of its own into the name.
    const QString written = GetFileNameOfPath(path);
    QStringList names;
    for (const QString& file : {written.normalized(QString::NormalizationForm_C), written})
        names +=
            storedFormsOfFileName(RemoveExtension(file)) + storedFormsOfFileName(file.section('.', 0, 0));
    names.removeDuplicates();
    names.removeAll(QString());
    const auto find = [](const Condition& isNamedSo) -> std::optional<DocOfFile> {
        for (const char* source : {"MAIN", "ARCH"}) {
            const BorrowedTable documents("NEWMAIN", source);
            auto row = documents->read("SELECT [DWGNO],[SHEETNO],[PARTNO] FROM " + documents.quoted() +
                                           " WHERE " + isNamedSo.text + " AND [SHEETNO] <> '90'",
                                       isNamedSo.values);
            if (row.next())
                return DocOfFile{{row.text(0).trimmed(), row.text(1).trimmed(), source},
                                 row.text(2).trimmed()};
        }
        return {};
    };
    for (const QString& name : names)
        if (auto found = find({"[DRGNO] = ?", {name}})) return found;
    // What comes back from an e-mail is named in capitals, and database files tell É from é.
    for (const QString& name : names)
        if (!isPlain(name))
            if (auto found = find(columnIs("DRGNO", name))) return found;
    return {};
}

QString withoutLegend(const QString& number, const QString& legend) {
    const qsizetype size = legendAtEnd(number, legend);
    return size > 0 ? fnStripSuffix(number, number.right(size)) : number;
}

QStringList formsOfSheet(const QString& sheet) {
    constexpr qsizetype widest = 4;
    static const QRegularExpression number(R"(^0*(\d+)$)");
    const auto counted = number.match(sheet);
    if (!counted.hasMatch()) return {sheet};
    QStringList forms(counted.captured(1));
    while (forms.last().size() < widest) forms.append('0' + forms.last());
    return forms;
}

QString sheetAsWritten(const QString& number, const QString& legend, const QString& sheet) {
    const QString own = fnSafeTrim(number), drawing = withoutLegend(own, legend), asked = fnSafeTrim(sheet);
    const QStringList forms = formsOfSheet(asked);
    if (own.isEmpty() || forms.size() < 2) return sheet;
    const Condition wanted = columnBeginsWith("DWGNO", drawing) && columnIsOneOf("SHEETNO", forms);
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH"})
        questions.append(
            {"NEWMAIN", source, "[DWGNO],[REVDESCRIPTION],[SHEETNO]", wanted.text, wanted.values});
    QStringList written;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        if (values::same(withoutLegend(row.text(0).trimmed(), row.text(1)), drawing))
            written.append(row.text(2).trimmed());
    });
    return written.isEmpty() || written.contains(asked) ? sheet : written.first();
}

namespace {

/// The places of a drawing's reports, and of its draft. What is drawn there would be taken for one of them.
bool isKeptForReports(double sheet) {
    const ServerSettingsRecord& site = glb_ServerSettings;
    const QStringList kept{"90",           site.partslistsheet, site.distlistsheet, site.histlistsheet,
                           site.inspsheet, site.revnotesheet};
    return sheet > 0 &&
           std::ranges::any_of(kept, [&](const QString& one) { return values::number(one) == sheet; });
}

}  // namespace

QString GetNextSheetNo(const QString& number, const QString& legend) {
    constexpr double last = 9999;  // a sheet has no room for more, and a sender may call his 1e9
    const QString own = fnSafeTrim(number), drawing = withoutLegend(own, legend);
    if (own.isEmpty()) return {};
    const Condition wanted = columnIs("DWGNO", own) || columnBeginsWith("DWGNO", drawing);
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH"})
        questions.append(
            {"NEWMAIN", source, "[DWGNO],[REVDESCRIPTION],[SHEETNO]", wanted.text, wanted.values});
    // One that has been deleted may still stand on a transmittal, which would send the next one of its
    // number.
    const Condition sent = columnIs("DWGNO", own);
    const qsizetype present = questions.size();
    questions.append({"TRANSENTRIES", "MAIN", "[DWGNO],'',[SHEETNO]", sent.text, sent.values});
    double highest = 0, gone = 0;
    readTogether(questions, [&](qsizetype question, const database::Reader& row) {
        const QString found = row.text(0).trimmed();
        const double sheet = values::number(row.text(2));
        const bool isOfDrawing =
            values::same(found, own) || values::same(withoutLegend(found, row.text(1)), drawing);
        if (!isOfDrawing || sheet >= last || isKeptForReports(sheet)) return;
        double& known = question < present ? highest : gone;
        known = std::max(known, sheet);
    });
    if (highest > 0) highest = std::max(highest, gone);  // a drawing that is all new begins with its first
    do ++highest;
    while (isKeptForReports(highest));
    return values::format(values::toInt16(highest), u"00");
}
