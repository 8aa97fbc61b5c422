#include "docfiles/numbering.h"

#include <QRegularExpression>

#include "config/condition.h"
#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/exchange_file.h"
#include "register/read.h"
#include "register/revisions.h"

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

void takeNumber(DocRecord& record, const ChosenNumber& chosen, NumberFor kind) {
    record.DWGNO = chosen.whole();
    record.SHEETNO = chosen.sheet;
    record.REVDESCRIPTION = chosen.revision;
    record.PROJECT = chosen.project;
    record.DRAWINGREGISTER = chosen.drawingRegister;
    const ServerSettingsRecord& site = glb_ServerSettings;
    const bool numbersPart = kind == NumberFor::Part || site.MapDwgToPartno || site.MapShortDwgToPartno;
    if (numbersPart && fnSafeTrim(record.PARTNO).isEmpty())
        record.PARTNO = site.MapDwgToPartno ? record.DWGNO : chosen.number;
}

std::optional<NumberFrom> fromWindow(DocRecord& record, NumberFor kind) {
    auto* window = provided<NumberingWindow>();
    const auto chosen = window ? window->ask(record, kind) : std::nullopt;
    if (!chosen) return {};
    takeNumber(record, *chosen, kind);
    return chosen->proposed ? NumberFrom::Proposal : NumberFrom::Person;
}

void takeNextSheet(DocRecord& record) {
    const QString before = record.SHEETNO, inTitle = " Sheet:-";
    const qint16 following = values::toInt16(values::number(before) + 1);
    const QString next = GetNextSheetNo(record.DWGNO, record.REVDESCRIPTION);
    record.SHEETNO = values::number(next) >= following ? next : values::format(following, u"00");
    if (record.TITLE.endsWith(inTitle + before))
        record.TITLE = record.TITLE.chopped(before.size()) + record.SHEETNO;
}

/// Asks for documents of a sheet.
TableQuestion ofSheet(const QString& source, const Condition& number, const QStringList& forms) {
    const Condition wanted = number && columnIsOneOf("SHEETNO", forms);
    return {"NEWMAIN", source, "[DWGNO],[SHEETNO],[REVDESCRIPTION]", wanted.text, wanted.values};
}

qint64 nextFreeNumber(const QString& prefix, const QString& drawingRegister, const QString& after) {
    const QRegularExpression counted('^' + QRegularExpression::escape(prefix) + R"((\d{1,9})(\D|$))",
                                     QRegularExpression::CaseInsensitiveOption);
    const Condition beginsAlike = columnBeginsWith("DWGNO", prefix);
    QSet<qint64> used;
    qint64 next = std::max(firstNumber, counted.match(after).captured(1).toLongLong() + 1);
    for (const char* source : {"MAIN", "ARCH", "SCAN"}) {
        const BorrowedTable documents("NEWMAIN", source);
        auto row = documents->read(
            "SELECT [DWGNO],[DRAWINGREGISTER] FROM " + documents.quoted() + " WHERE " + beginsAlike.text,
            beginsAlike.values);
        while (row.next())
            if (const auto match = counted.match(row.text(0)); match.hasMatch()) {
                const qint64 number = match.captured(1).toLongLong();
                used.insert(number);
                // A stranger's drawing may have the last number that there is.
                constexpr qint64 tooLarge = 900'000'000;
                if (number < tooLarge && values::same(row.text(1).trimmed(), drawingRegister))
                    next = std::max(next, number + 1);
            }
    }
    // What has been deleted may still stand on a transmittal, under whose number another one would be sent.
    const BorrowedTable sent("TRANSENTRIES");
    auto row =
        sent->read("SELECT [DWGNO] FROM " + sent.quoted() + " WHERE " + beginsAlike.text, beginsAlike.values);
    while (row.next())
        if (const auto match = counted.match(row.text(0)); match.hasMatch())
            used.insert(match.captured(1).toLongLong());
    while (used.contains(next)) ++next;
    // Or a colleague has it before him still, and would issue or delete another one in its place. The log has
    // too many rows to be read whole, and people go on registering when it is damaged.
    quietly([&] {
        const BorrowedTable log("LOGTBL", "LOGDB");
        const auto isDeleted = [&](qint64 number) {
            const Condition deleted = columnBeginsWith("DWGNO", prefix + QString::number(number)) &&
                                      columnIs("OPERATION", "Recycle");
            auto entry =
                log->read("SELECT [DWGNO] FROM " + log.quoted() + " WHERE " + deleted.text, deleted.values);
            while (entry.next())
                if (counted.match(entry.text(0)).captured(1).toLongLong() == number) return true;
            return false;
        };
        while (used.contains(next) || isDeleted(next)) ++next;
    });
    return next;
}

}  // namespace

std::optional<NumberFrom> NumberDocument(DocRecord& record, NumberFor kind) {
    const bool installed = !programs::find(numberingProgram()).isEmpty();
    if (!installed) return fromWindow(record, kind);
    const DocRecord numbered = fromProgram(record, kind);
    if (fnSafeTrim(kind == NumberFor::Part ? numbered.PARTNO : numbered.DWGNO).isEmpty()) return {};
    record = numbered;
    return NumberFrom::Person;
}

std::optional<NumberFrom> renumberDocument(DocRecord& record, NumberFrom from, NumberFor kind) {
    if (from == NumberFrom::NextSheet) {
        takeNextSheet(record);
        return from;
    }
    DocRecord renumbered = record;
    const QString before = fnSafeTrim(record.DWGNO), stem = withoutLegend(before, record.REVDESCRIPTION);
    const QString part = fnSafeTrim(record.PARTNO);
    if (values::same(part, before) || values::same(part, stem)) renumbered.PARTNO.clear();
    if (from == NumberFrom::Proposal) {
        ChosenNumber next = proposeNumber(record.PROJECT, record.DRAWINGREGISTER, stem);
        next.sheet = record.SHEETNO;
        next.revision = record.REVDESCRIPTION;
        takeNumber(renumbered, next, kind);
    } else {
        renumbered.DWGNO.clear();
        const auto chosen = NumberDocument(renumbered, kind);
        if (!chosen) return {};
        from = *chosen;
    }
    record = renumbered;
    return from;
}

QString ChosenNumber::whole() const {
    return revision.isEmpty() ? number : number + separator + revision;
}

ChosenNumber proposeNumber(const QString& project, const QString& drawingRegister, const QString& after) {
    const QString code =
        project.isEmpty() ? QString() : GetProjectInfo(project).value_or(ProjectInfo()).CODE.trimmed();
    const QString prefix = (code.isEmpty() ? "DOC" : code) + separator;
    return {.project = project,
            .drawingRegister = drawingRegister,
            .number = prefix + QString::number(nextFreeNumber(prefix, drawingRegister, after)),
            .sheet = "01",
            .revision = GetRegisterFirstRev(drawingRegister),
            .proposed = true};
}

QString numberAsTyped(const QString& typed) {
    static const QRegularExpression dashes("[\u2012-\u2015\u2212]"), unseen("[\u200E\u200F]");
    const QString number = inOneLine(typed);
    if (!number.contains(dashes) && !number.contains(unseen)) return number;
    const Condition begins = columnBeginsWith("DWGNO", number);
    QList<TableQuestion> questions;
    for (const char* source : {"MAIN", "ARCH"})
        questions.append({"NEWMAIN", source, "[DWGNO]", begins.text, begins.values});
    bool isOurs = false;
    readTogether(questions, [&](qsizetype, const database::Reader& row) {
        isOurs = isOurs || row.text(0).startsWith(number, Qt::CaseInsensitive);
    });
    return isOurs ? number : QString(number).replace(dashes, "-").remove(unseen);
}

QString objectionTo(const ChosenNumber& chosen) {
    if (chosen.number.isEmpty() || chosen.sheet.isEmpty() || chosen.revision.isEmpty())
        return "Enter a number, a sheet and a revision.";
    const QString number = chosen.whole();
    if (QString why = objectionToNumber(number, chosen.sheet); !why.isEmpty()) return why;
    QString taken;
    const QStringList forms = formsOfSheet(chosen.sheet), registers = {"MAIN", "ARCH", "SCAN"};
    QList<TableQuestion> questions;
    for (const QString& source : registers)
        questions.append(ofSheet(source, columnBeginsWith("DWGNO", chosen.number), forms));
    // Of a document that was deleted: it would send the next one of its number to whoever waits for that.
    const Condition unsent =
        columnIs("DWGNO", number) && columnIsOneOf("SHEETNO", forms) && columnHolds("COMMITED", false);
    questions.append({"TRANSENTRIES", "MAIN", "[DWGNO],[SHEETNO],[TRANSID]", unsent.text, unsent.values});
    QString transmittal;
    qsizetype nearest = registers.size();
    readTogether(questions, [&](qsizetype at, const database::Reader& row) {
        if (at == registers.size()) {
            transmittal = row.text(2).trimmed();
            return;
        }
        const QString other = row.text(0).trimmed();
        const bool isScan = registers[at] == u"SCAN";
        const bool isSame = isScan ? values::same(other, number)
                                   : values::same(withoutLegend(other, row.text(2)), chosen.number);
        if (!isSame || at >= nearest) return;
        taken = isScan ? "a scanned document" : other;
        nearest = at;
    });
    if (!taken.isEmpty()) return chosen.number + " Sht. " + chosen.sheet + " is taken by " + taken + '.';
    return transmittal.isEmpty() ? QString()
                                 : "Another " + number + " waits on transmittal " + transmittal +
                                       ". Take it off there, or choose another number.";
}

QString objectionToProposal(const DocRecord& record) {
    return objectionTo(ChosenNumber{.number = withoutLegend(record.DWGNO, record.REVDESCRIPTION),
                                    .sheet = record.SHEETNO,
                                    .revision = record.REVDESCRIPTION});
}

QString objectionToLength(const QString& what, const QString& text, QStringView column, const QString& table,
                          const QString& alias) {
    const BorrowedTable rows(table, alias);
    const auto there = rows->catalogue().column(rows.name(), column.toString());
    return there && there->width > 0 && text.size() > there->width
               ? QString("The %1 may have at most %2 characters.").arg(what).arg(there->width)
               : QString();
}

QString objectionToKey(const QString& number, const QString& sheet) {
    // Lists of documents are stored with these between their keys, and title files have a line for each
    // value.
    if ((number + sheet).contains(QRegularExpression("[,;\\r\\n]")))
        return "A number or a sheet can't hold a comma, a semicolon or a line break.";
    const QString why = objectionToLength("number with its revision", number, u"DWGNO");
    return why.isEmpty() ? objectionToLength("sheet", sheet, u"SHEETNO") : why;
}

QString objectionToNumber(const QString& number, const QString& sheet, const DocKey& own) {
    if (values::same(own.DWGNO, number) && values::same(own.SHEETNO, sheet)) return {};
    if (const QString unfit = objectionToKey(number, sheet); !unfit.isEmpty()) return unfit;
    const QString written = sheet.trimmed();
    const bool goesOn = !own.DWGNO.isEmpty() && values::same(own.SHEETNO.trimmed(), written);
    const QStringList forms = goesOn ? QStringList(written) : formsOfSheet(written);
    QString taken;
    bool isArchived = false;
    const Condition isTaken = columnIs("DWGNO", fnSafeTrim(number));
    readTogether({ofSheet("MAIN", isTaken, forms), ofSheet("ARCH", isTaken, forms)},
                 [&](qsizetype at, const database::Reader& row) {
                     const QString other = row.text(1).trimmed();
                     const bool isOwn = values::same(row.text(0).trimmed(), own.DWGNO) &&
                                        values::same(other, own.SHEETNO.trimmed());
                     if (isOwn || (at == 1 && !taken.isEmpty())) return;
                     taken = other;
                     isArchived = at == 1;
                 });
    if (taken.isEmpty()) return {};
    return "An existing record for Document " + number + " Sht. " + taken + " was found" +
           (isArchived ? " in the archive" : "");
}

bool endsInRevisionByChance(const QString& number, const QString& sheet, const QString& legend) {
    const qsizetype stem = number.size() - legendAtEnd(number, legend);
    const bool isWithinFigure =
        stem > 0 && stem < number.size() && number[stem - 1].isDigit() && number[stem].isDigit();
    if (!isWithinFigure) return false;
    const auto known = FindLatestRevisionDoc(number, sheet, legend);
    return !known || legendAtEnd(known->document.DWGNO, known->legend) == 0;
}

bool endsInRevision(const QString& number, const QString& sheet, const QString& legend,
                    const QString& otherwise) {
    if (!endsInRevisionByChance(number, sheet, legend)) return true;
    const QString ifDrawing = otherwise.isEmpty() ? "enter " + number + separator + legend : otherwise;
    return ask::confirmed(number + " would be revision " + legend + " of a drawing " +
                              number.chopped(legendAtEnd(number, legend)) +
                              ", whose later revisions get the numbers that follow. If " + number +
                              " is the drawing, answer No, and " + ifDrawing + ".\r\n\r\nRegister it as " +
                              number + " all the same ?",
                          ask::Icon::Question, ask::productName, 2);
}

std::shared_ptr<files::Lock> lockRevisions(const DocRecord& record) {
    thread_local QHash<QString, std::weak_ptr<files::Lock>> held;
    const QString drawing = withoutLegend(fnSafeTrim(record.DWGNO), record.REVDESCRIPTION);
    const QString sheet = formsOfSheet(fnSafeTrim(record.SHEETNO)).first();
    const QString path = glb_strCentralPath.trimmed() + '\\' + files::cleanName(drawing + ' ' + sheet);
    const QString busy = "A colleague is just storing a revision of " + drawing + " Sht. " +
                         fnSafeTrim(record.SHEETNO) + ". Please try again in a moment.";
    auto lock = held.value(path.toUpper()).lock();
    if (!lock) held.insert(path.toUpper(), lock = std::make_shared<files::Lock>(path, busy));
    return lock;
}
