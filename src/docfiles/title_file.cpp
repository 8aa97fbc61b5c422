#include "docfiles/title_file.h"

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/file_moves.h"
#include "docfiles/item_list.h"
#include "docfiles/local_files.h"
#include "docfiles/services.h"
#include "foundation/db_access.h"
#include "foundation/doc_key.h"
#include "foundation/please_wait.h"
#include "foundation/provided.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/database/catalogue.h"
#include "platform/database/data_file.h"
#include "platform/files/lines.h"
#include "platform/files/ordinary.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/history.h"
#include "register/read.h"
#include "register/revisions.h"
#include "startup/state.h"

namespace {

const QString heading = QStringLiteral("Vellumark Title File");

/// A line break in a value would turn the keys that follow into values.
QString oneLine(QString value) {
    return value.replace("\r\n", " ").replace('\n', ' ').replace('\r', ' ');
}

/// CAD programs trip over some signs.
QString clean(const QString& value) {
    return oneLine(fnSanitiseText(value, false, false));
}

QString day(const QDateTime& date) {
    return values::format(date.isValid() ? date : values::unsetDate(), u"dd-mm-yyyy");
}

QString day(const QString& stored) {
    const QDateTime date = values::date(stored);
    return date.isValid() ? day(date) : stored;
}

QString orDot(const QString& value) {
    return value.isEmpty() ? "." : value;
}

QStringList cadLines(const QString& name, const QString& value, const DocRecord& document) {
    if (name == "TITLE") {
        const TitleLines title = SplitTitleLines(value);
        return {"TITLE1", clean(orDot(title.line1)), "TITLE2", clean(orDot(title.line2)),
                "TITLE3", clean(orDot(title.line3)), name,     clean(value)};
    }
    if (name == "DWGNO") {
        QStringList lines{name, value, "DWGNO1", value, "DWGNO2", value};
        if (const qsizetype stem = value.size() - legendAtEnd(value, document.REVDESCRIPTION); stem > 0)
            lines << "SHORTDWG" << value.left(stem);
        return lines;
    }
    if (name == "ISSUE")
        return {name,        value,
                "BANNER",    statusOf(value) == Status::Archived ? "SUPERSEDED" : " ",
                "ISSUEDESC", GetIssueLabel(value)};
    if (name == "REVDESCRIPTION") return {"REVD", value, "REV", value};
    if (name == "NAMES") return {"DRAWNBY", value, name, value};
    if (name == "ISSDATE") return {name, values::isUnset(document.ISSDATE) ? "Not-Issued" : value};
    return {name, clean(value)};
}

QStringList plainLines(const QString& name, const QString& value) {
    static const QStringList known =
        QString(
            "TITLE PROJECT DRGTYPE DSIZE REV APP EXT DATE ISSUEBY TIMETAKEN NOTES VMUSER1 VMUSER2 VMUSER3 "
            "VMUSER4 VMUSER5 VMUSER6 VMUSER7 VMUSER8 VMUSER9 VMUSER10 PARTNO SCALE DRGNO IREV CUSTOMER "
            "SHEETNO REGISTER")
            .split(' ');
    if (name == "DWGNO" || name == "ISSUE" || name == "ISSDATE") return {name, value};
    if (name == "REVDESCRIPTION") return {"REVD", value};
    if (name == "NAMES") return {"DRAWNBY", value};
    return known.contains(name) ? QStringList{name, value} : QStringList();
}

QStringList revisionLines(const QString& suffix, const HistoryItem& item) {
    return {"REVFROM" + suffix, item.Revfrom,     "REVTO" + suffix, item.Revto,         "REVDATE" + suffix,
            day(item.revDate),  "REVBY" + suffix, item.Revby,       "REVNOTE" + suffix, clean(item.reason)};
}

void AppendRevisionBlock(QStringList& lines, const DocRecord& document) {
    constexpr int offeredRevisions = 14;
    const HistoryItem none{".", ".", ".", ".", ".", {}};
    DocKey key = GetDocKey(document);
    key.DBSOURCE = registerKey(key.DBSOURCE);
    const QList<HistoryItem> history = historyOf(key, document.DRAWINGREGISTER);
    int number = 0;
    HistoryItem current = history.isEmpty() ? none : history.last();
    for (const HistoryItem& item : history) {
        lines += revisionLines(QString::number(++number), item);
        if (values::same(item.Revto, fnSafeTrim(document.REVDESCRIPTION))) current = item;
    }
    lines += revisionLines("-CURRENT", current);
    while (number < offeredRevisions) lines += revisionLines(QString::number(++number), none);
    if (auto* signOffs = provided<TitleFileSignOffs>(); signOffs && glb_ServerSettings.WORKFLOW)
        lines += signOffs->AddWorkFlowToDat(document, current.Revfrom == "0");
}

QString pathBySwitch() {
    const QString start = glb_strSwitch.trimmed();
    if (start.startsWith("/CLIP")) return {};
    return localFile(start == "/MERGE" || start == "/REF" ? "FOLMERGE.DAT" : "FOLIANT.DAT");
}

}  // namespace

void WriteTitleFile(const DocRecord& document, TitleForm form, const QString& path) {
    const QString target = path.isEmpty() ? pathBySwitch() : path;
    if (target.isEmpty()) return;
    QStringList lines{heading};
    for (const FieldDef& field : std::as_const(glb_FieldDefs)) {
        const QString name = field.FieldName.trimmed().toUpper(), value = GetDocValue(name, document);
        lines += form == TitleForm::Cad ? cadLines(name, orDot(value), document) : plainLines(name, value);
    }
    if (form == TitleForm::Cad) AppendRevisionBlock(lines, document);
    // What came from another data set may hold any sign, also in a name.
    for (QString& line : lines) line = oneLine(line);
    files::writeLines(target, lines);
}

bool isOthersData(const QString& path) {
    constexpr qint64 first = 64;  // a mark for the encoding may come before it
    return files::exists(path) &&
           !ordinary::beginning(files::native(path), first).contains(heading.toLatin1());
}

void WriteHistoryExport(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    QStringList lines;
    for (HistoryItem item : historyOf({key.DWGNO, key.SHEETNO, "CRVDB"}, document.DRAWINGREGISTER)) {
        if (item.Revto.size() > 1 && item.Revto.startsWith('0')) item.Revto.remove(0, 1);
        // Whose name has a comma, as senders write "Lee, Ann", would stand where the day belongs.
        for (QString* value : {&item.Revto, &item.Revby}) *value = value->replace(',', ' ').simplified();
        lines += QStringList{item.Revto, item.Revby, day(item.revDate), oneLine(item.reason)}.join(',');
    }
    if (!lines.isEmpty()) files::writeLines(localFile("FOLIANT.DHF"), lines);
}

void CreateLinkDatabase(const DocRecord& document) {
    const std::pair<QString, QString> fields[] = {{"TITLE", document.TITLE},
                                                  {"DWGNO", document.DWGNO},
                                                  {"ISSUE", document.ISSUE},
                                                  {"REVD", document.REVDESCRIPTION},
                                                  {"ISSUEDBY", document.ISSUEBY},
                                                  {"DATE", day(document.DATE)},
                                                  {"ISSUEDATE", day(document.ISSDATE)},
                                                  {"NOTES", document.NOTES},
                                                  {"PROJECT", document.PROJECT},
                                                  {"DRGTYPE", document.DRGTYPE},
                                                  {"REGISTER", document.DRAWINGREGISTER},
                                                  {"DRAWNBY", document.DRAWNBY},
                                                  {"PARTNO", document.PARTNO},
                                                  {"CUSTOMER", document.CUSTOMER}};
    QList<database::Column> columns;
    database::Values row;
    for (const auto& [name, value] : fields) {
        columns.append({name, database::Type::Text, std::max(255, int(value.size()))});
        row.append(fnSafeTrim(value));
    }
    const QString path = localFile("FOLIANT.MDB");
    if (files::exists(path)) files::remove(path);
    database::createFile(path);
    database::Connection link(database::Kind::File);
    link.open(path);
    link.catalogue().createTable("Titles", columns);
    link.execute("INSERT INTO [Titles] VALUES (" + QStringList(row.size(), "?").join(',') + ')', row);
    link.close();
    files::handOver(path);
}

void CreateWorkingFiles(const DocRecord& document) {
    const QString extension = fnSafeTrim(document.EXT).toUpper();
    Displaymes("Creating Title File");
    if (extension != ".DAT") WriteTitleFile(document);
    Displaymes("Creating History Table");
    if (extension != ".DHF") WriteHistoryExport(document);
    if (auto* items = provided<ItemListFile>();
        items && glb_blnPlinthDbFound && glb_blnItemList && extension != ".ITL")
        items->WriteItemListFile({fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO)});
    Displaymes("Creating Link Database");
    if (extension != ".MDB") attempt({}, [&] { CreateLinkDatabase(document); });
}

QString GetIssueLabel(const QString& issue) {
    const QString word = statusOf(issue) == Status::IssuedUnderChange ? "ISSUED" : issue;
    QString label;
    const auto read = [&] {
        const BorrowedTable levels("ISSUETBL");
        label =
            levels->value("SELECT [LABEL] FROM " + levels.quoted() + " WHERE [ISSUE] = ?", {word}).toString();
    };
    attempt("Error Loading Issue Descriptions ", read, ask::Icon::Exclamation);
    return label.isEmpty() ? word : label;
}
