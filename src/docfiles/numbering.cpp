#include "docfiles/numbering.h"

#include "config/state.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/exchange_file.h"
#include "register/read.h"

namespace {

const QString separator = QStringLiteral("-");
constexpr qint64 firstNumber = 1001;

QString numberingProgram() {
    return glb_strProgPath.trimmed() + "\\TALLOX.EXE";
}

/// The record travels in the exchange file, which is written anew: one that was left over gives no number.
DocRecord fromProgram(const DocRecord& record, NumberFor kind) {
    WriteTalloxXml(record);
    glb_strWaitTitle = "Vellumark Document Registers";
    programs::Command command{numberingProgram(), {}};
    if (kind == NumberFor::Detail) command.arguments.append("[RULE=DETAIL]");
    return RunProgramAndWait(command) ? ReadTalloxXml() : DocRecord();
}

DocRecord fromWindow(DocRecord record, NumberFor kind) {
    auto* window = provided<NumberingWindow>();
    const auto chosen = window ? window->ask(record, kind) : std::nullopt;
    if (!chosen) return {};
    record.DWGNO = chosen->whole();
    record.SHEETNO = chosen->sheet;
    record.REVDESCRIPTION = chosen->revision;
    record.PROJECT = chosen->project;
    record.DRAWINGREGISTER = chosen->drawingRegister;
    const ServerSettingsRecord& site = glb_ServerSettings;
    const bool numbersPart = kind == NumberFor::Part || site.MapDwgToPartno || site.MapShortDwgToPartno;
    if (numbersPart && fnSafeTrim(record.PARTNO).isEmpty())
        record.PARTNO = site.MapDwgToPartno ? record.DWGNO : chosen->number;
    return record;
}

QString firstRevision(const QString& drawingRegister) {
    const BorrowedTable entries("REGISTERENTRIES", "CRVDB");
    auto rule = entries->read(
        "SELECT [Value],[Length] FROM " + entries.quoted() + " WHERE [NAME] = ? AND [FieldNo] = 99",
        {drawingRegister});
    const QString type = rule.next() ? rule.text(0).trimmed().toUpper() : QString();
    if (type == u"NUMERIC") return QString("1").rightJustified(rule.integer(1), '0');
    const QString list =
        glb_strCentralPath.trimmed() + "\\REGS\\" + files::cleanName(drawingRegister + ".RSF");
    const QString listed =
        type != u"ALPHA" && files::exists(list) ? files::readLines(list).value(0).trimmed() : "";
    return listed.isEmpty() ? "A" : listed;
}

qint64 nextFreeNumber(const QString& prefix, const QString& drawingRegister) {
    const QRegularExpression counted('^' + QRegularExpression::escape(prefix) + R"((\d{1,9})(\D|$))",
                                     QRegularExpression::CaseInsensitiveOption);
    QSet<qint64> used;
    qint64 next = firstNumber;
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read(
            "SELECT [DWGNO],[DRAWINGREGISTER] FROM " + documents.quoted() + " WHERE [DWGNO] LIKE ?",
            {prefix + glb_strWildcard});
        while (row.next())
            if (const auto match = counted.match(row.text(0)); match.hasMatch()) {
                const qint64 number = match.captured(1).toLongLong();
                used.insert(number);
                if (values::same(row.text(1).trimmed(), drawingRegister)) next = std::max(next, number + 1);
            }
    }
    while (used.contains(next)) ++next;
    return next;
}

}  // namespace

bool NumberDocument(DocRecord& record, NumberFor kind) {
    const bool installed = !programs::find(numberingProgram()).isEmpty();
    const DocRecord numbered = installed ? fromProgram(record, kind) : fromWindow(record, kind);
    if (fnSafeTrim(kind == NumberFor::Part ? numbered.PARTNO : numbered.DWGNO).isEmpty()) return false;
    record = numbered;
    return true;
}

QString ChosenNumber::whole() const {
    return revision.isEmpty() ? number : number + separator + revision;
}

ChosenNumber proposeNumber(const QString& project, const QString& drawingRegister) {
    const QString code =
        project.isEmpty() ? QString() : GetProjectInfo(project).value_or(ProjectInfo()).CODE.trimmed();
    const QString prefix = (code.isEmpty() ? "DOC" : code) + separator;
    return {project, drawingRegister, prefix + QString::number(nextFreeNumber(prefix, drawingRegister)), "01",
            firstRevision(drawingRegister)};
}

QString objectionTo(const ChosenNumber& chosen) {
    if (chosen.number.isEmpty() || chosen.sheet.isEmpty() || chosen.revision.isEmpty())
        return "Enter a number, a sheet and a revision.";
    const QString number = chosen.whole();
    if (QString why = objectionToNumber(number, chosen.sheet); !why.isEmpty()) return why;
    if (findDocument(number, chosen.sheet, "SCAN"))
        return number + " Sht. " + chosen.sheet + " is taken by a scanned document.";
    if (const auto other = FindLatestRevisionDoc(number, chosen.sheet, chosen.revision))
        return chosen.number + " Sht. " + chosen.sheet + " is taken by " + other->document.DWGNO + '.';
    return {};
}

QString objectionToKey(const QString& number, const QString& sheet) {
    // Lists of documents are stored with these between their keys.
    if ((number + sheet).contains(QRegularExpression("[,;]")))
        return "A number or a sheet can't hold a comma or a semicolon.";
    const BorrowedTable documents("NEWMAIN", "MAIN");
    const QList<database::Column> columns = documents->catalogue().columns(documents.name());
    const auto tooLong = [&](const QString& what, const QString& text, QStringView name) {
        int width = 0;
        for (const database::Column& column : columns)
            if (values::same(column.name, name)) width = column.width;
        return width > 0 && text.size() > width
                   ? QString("The %1 may have at most %2 characters.").arg(what).arg(width)
                   : QString();
    };
    const QString why = tooLong("number with its revision", number, u"DWGNO");
    return why.isEmpty() ? tooLong("sheet", sheet, u"SHEETNO") : why;
}

QString objectionToNumber(const QString& number, const QString& sheet, const DocKey& own) {
    if (values::same(own.DWGNO, number) && values::same(own.SHEETNO, sheet)) return {};
    if (const QString unfit = objectionToKey(number, sheet); !unfit.isEmpty()) return unfit;
    const TableQuestion main{
        "NEWMAIN", "MAIN", {}, "[DWGNO] = ? AND [SHEETNO] = ?", {fnSafeTrim(number), sheet.trimmed()}};
    TableQuestion archive = main;
    archive.alias = "ARCH";
    const QList<bool> taken = rowsAreThere({main, archive});
    if (!taken.contains(true)) return {};
    return "An existing record for Document " + number + " Sht. " + sheet + " was found" +
           (taken.first() ? "" : " in the archive");
}

files::Lock lockNumber(const DocRecord& record) {
    return files::Lock(glb_strCentralPath.trimmed() + '\\' +
                       files::cleanName(fnSafeTrim(record.DWGNO) + ' ' + fnSafeTrim(record.SHEETNO)));
}
