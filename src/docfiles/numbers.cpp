#include "docfiles/numbers.h"

#include <QRegularExpression>

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/read.h"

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

/// "2" as "02"; what is no number stays as it is.
QString twoDigits(const QString& sheet) {
    if (sheet.contains(QChar(0))) return "01";
    const QString text = fnSafeTrim(sheet);
    bool isNumber = false;
    const double number = text.toDouble(&isNumber);
    return isNumber ? values::format(number, u"00") : text;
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
    if (name.isEmpty()) name = fnStripSuffix(number, legend);
    name.replace(QRegularExpression(R"([\\/.+])"), "-");
    return fileName(name, sheet, legend);
}

QString GetNewFileNo(const QString& shortNumber, const QString& number, const QString& sheet,
                     const QString& revision, bool skipCheck) {
    const QString legend = fnSafeTrim(revision);
    QString stem = fnSafeTrim(number);
    if (stem.isEmpty()) {
        stem = fnSafeTrim(shortNumber);
    } else {
        if (stem.size() > 2) stem.chop(legend.size());
        stem.remove(QRegularExpression(R"([\\/._-]$)"));
    }
    const QString name =
        fileName(stem.trimmed().replace(QRegularExpression(R"([\\/.])"), "-"), sheet, legend);
    if (skipCheck) return name;

    bool taken = true;
    const auto look = [&] {
        const BorrowedTable documents("NEWMAIN", "MAIN");
        taken = documents->read("SELECT 1 FROM " + documents.quoted() + " WHERE [DRGNO] = ?", {name}).next();
    };
    if (attempt("GetNewFileNo:", look, ask::Icon::Exclamation) && taken)
        ask::message("The filename trying to be used already exists. It is being prevented",
                     ask::Icon::Exclamation);
    return taken ? QString() : name;
}

QStringList storedFormsOfFileName(const QString& name) {
    if (glb_ServerSettings.RealNames || !name.startsWith('D', Qt::CaseInsensitive)) return {name};
    return {name.mid(1), name};
}

std::optional<DocOfFile> FindDocByFileName(const QString& path) {
    if (!path.contains('.')) {
        const DocKey found = FindDocByPartNo(path);
        return found.DWGNO.isEmpty() ? std::nullopt : std::optional(DocOfFile{found, path});
    }
    // A revision legend may bring a dot of its own into the name.
    const QString file = GetFileNameOfPath(path);
    QStringList names =
        storedFormsOfFileName(RemoveExtension(file)) + storedFormsOfFileName(file.section('.', 0, 0));
    names.removeDuplicates();
    names.removeAll(QString());
    for (const QString& name : names)
        for (const char* source : {"MAIN", "ARCH"}) {
            const BorrowedTable documents("NEWMAIN", source);
            auto row = documents->read("SELECT [DWGNO],[SHEETNO],[PARTNO] FROM " + documents.quoted() +
                                           " WHERE [DRGNO] = ? AND [SHEETNO] <> '90'",
                                       {name});
            if (row.next())
                return DocOfFile{{row.text(0).trimmed(), row.text(1).trimmed(), source},
                                 row.text(2).trimmed()};
        }
    return {};
}

QString GetNextSheetNo(const QString& number) {
    if (fnSafeTrim(number).isEmpty()) return {};
    const BorrowedTable documents("NEWMAIN", "MAIN");
    auto row = documents->read("SELECT [SHEETNO] FROM " + documents.quoted() + " WHERE [DWGNO] = ?",
                               {fnSafeTrim(number)});
    double highest = 0;
    while (row.next()) highest = std::max(highest, values::number(row.text(0)));
    return values::format(values::toInt16(highest + 1), u"00");
}
