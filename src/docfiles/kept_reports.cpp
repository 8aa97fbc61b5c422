#include "docfiles/kept_reports.h"

#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/orphans.h"
#include "docfiles/session/edit_session.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/ask/ask.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "platform/report/save.h"
#include "platform/values/failure.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trustees.h"
#include "startup/operations.h"

namespace {

const QString title = QStringLiteral("Vellumark Reports");

report::Format format() {
    return report::formatNamed(glb_ServerSettings.InternalDocFormat).value_or(report::Format::Html);
}

QString extension() {
    const QString chosen = glb_ServerSettings.ReportExt;
    return chosen.isEmpty() ? ".HTM" : chosen;
}

/// Writes the report, and the folders that its path lacks.
void write(const report::Document& report, const QString& path) {
    files::createFolder(path.left(path.lastIndexOf('\\')));
    report::save(report, path, format());
}

/// The user's choice of a file. A format without a dialog of its own goes to the proposed one, beside those
/// that are there: the reports on a document have one name.
QString GetSaveName(const QString& base) {
    const struct {
        QStringView word, extension, filter;
    } dialogs[] = {{u"RTF", u".RTF", u"Text Files|*.TXT"},
                   {u"PDF", u".PDF", u"Adobe Acrobat Files|*.PDF"},
                   {u"HTM", u".HTM", u"HTM Files|*.HTM"}};
    for (const auto& one : dialogs)
        if (one.word == glb_ServerSettings.InternalDocFormat)
            return ask::files({.kind = ask::FileChoice::Kind::Save,
                               .title = "Save Preview As",
                               .folder = glb_strCentralPath.trimmed() + "\\REPORTS",
                               .file = base + extension(),
                               .filter = one.filter.toString(),
                               .extension = one.extension.toString()})
                .value(0);
    return freeBase(base) + extension();
}

const QString reportNote = QStringLiteral("Auto Created from sheet ");

/// A report may be renewed by whoever may create one, unlike a document that merely has its sheet number.
Operation replacing(const DocRecord& there) {
    return there.NOTES.startsWith(reportNote) ? Operation::RenewReport : Operation::ReplaceFile;
}

/// People may have changed its notes or its title.
bool isReport(const DocRecord& there, const ReportSubject& about) {
    return there.NOTES.startsWith(reportNote) || there.TITLE.startsWith(about.style + " for ");
}

/// The report as a document of the register. What it does not say about itself it has from the document that
/// it is about.
DocRecord recordOf(const ReportSubject& about, const QString& folder, const QString& name) {
    DocRecord record = madeFrom(about.document, MadeAs::Sheet);
    record.DWGNO = about.DWGNO;
    record.SHEETNO = about.SHEETNO;
    record.APP = GetAppNameForExt(extension());
    record.ISSUEBY = "NOT-ISSUED";
    record.DRGNO = name;
    record.EXT = extension();
    record.REV = 0;
    record.FILEDESC = folder + "\\" + name;
    record.DWGFILE = record.FILEDESC + record.EXT;
    record.NOTES = reportNote + fnSafeTrim(about.document.SHEETNO);
    record.TITLE = about.style + " for " + about.document.TITLE;
    record.NOSHEET = 1;
    return record;
}

/// All sheets of a document share one place for their reports, so the person reads whose report is there.
bool mayReplace(const DocRecord& there, const ReportSubject& about) {
    return ask::confirmed(QString("%1 sht %2 holds this report already:\r\n%3\r\n%4\r\n\r\n"
                                  "Overwrite it with the %5 for sheet %6?")
                              .arg(about.DWGNO, about.SHEETNO, fnSafeTrim(there.TITLE),
                                   fnSafeTrim(there.NOTES), about.style, fnSafeTrim(about.document.SHEETNO)),
                          ask::Icon::Question, title);
}

/// A report tells what its document tells, so nobody else may read it.
void protect(const DocKey& report, const ReportSubject& about) {
    if (docTrustees(report.DWGNO, report.SHEETNO).isEmpty())
        takeOverTrustees(GetDocKey(about.document), report, glb_strUserName.trimmed());
}

void add(DocRecord& record, const ReportSubject& about) {
    const auto number = lockRevisions(record);
    const BorrowedTable documents("NEWMAIN", "MAIN");
    database::Transaction whole(*documents);
    if (const SaveResult saved = fnSaveDoc(record, SaveMode::New); !saved) throw Failure(saved.error);
    protect(GetDocKey(record), about);
    whole.commit();
}

/// It stays the revision that it is, and a change of the one that it replaces once it is issued.
DocRecord renewed(const DocRecord& there, DocRecord record) {
    if (isUnderChange(there)) record.ISSUE = there.ISSUE;
    record.REV = there.REV;
    record.IREV = there.IREV;
    for (const auto member : {&DocRecord::REVDESCRIPTION, &DocRecord::TMPOS, &DocRecord::USE})
        record.*member = there.*member;
    return record;
}

void renew(const DocRecord& there, const DocRecord& record, const ReportSubject& about,
           const std::function<void()>& writeFile) {
    // The question may have been open for long.
    InUseMark mark(there, {"ISSUE", "ONLINE", "ACTIVEWFID", "CHECKED"});
    writeFile();
    const auto number = lockRevisions(record);
    mark.store([&](DocRecord& now) { now = renewed(now, record); },
               [&](const DocRecord& stored) { protect(GetDocKey(stored), about); });
}

/// Writes the file and the row, or neither.
void store(const std::optional<DocRecord>& there, DocRecord& record, const ReportSubject& about,
           const std::function<void()>& write) {
    // A report that was moved to another project comes back to where somebody may have a file by now.
    const bool isItsPlace = there && values::same(fnSafeTrim(there->FILEDESC), record.FILEDESC);
    bool isAdded = false;
    const auto writeFile = [&] {
        // A colleague may have registered the same report just now, and its file isn't left over.
        if (const QString taken = there ? QString() : objectionToNumber(about.DWGNO, about.SHEETNO);
            !taken.isEmpty())
            throw Failure(taken);
        if (!isItsPlace && !mayTakeOverName(record.FILEDESC, record))
            throw Failure("There are files of the name " + GetFileNameOfPath(record.FILEDESC));
        isAdded = !isItsPlace;
        write();
    };
    const files::Lock alone(record.FILEDESC);
    // Left there, the file would be taken for somebody's when the report is registered again.
    const database::Doubt doubt;
    auto undo = qScopeGuard([&] {
        if (isAdded && !doubt) quietly([&] { files::remove(record.DWGFILE); });
    });
    if (there) {
        renew(*there, record, about, writeFile);
    } else {
        writeFile();
        add(record, about);
    }
    undo.dismiss();
}

/// The register cuts a sheet to its column; under the longer name the report would never be found again.
ReportSubject asRegistered(ReportSubject about) {
    const BorrowedTable documents("NEWMAIN", "MAIN");
    const auto columns =
        documents->read("SELECT [SHEETNO] FROM " + documents.quoted() + " WHERE 1 = 0").description();
    if (const int width = columns.value(0).width; width > 0) about.SHEETNO.truncate(width);
    return about;
}

}  // namespace

QString SavePreview(const report::Document& report, const ReportSubject& about) {
    const QString name = MakeRealFileName({}, about.DWGNO, {}, about.document.REVDESCRIPTION);
    const QString folder = glb_strLocalPath.trimmed() + "\\EXPORT";
    files::createFolder(folder);
    const QString path = GetSaveName(folder + "\\" + name);
    if (!path.isEmpty()) write(report, path);
    return path;
}

void RegisterPreview(const report::Document& report, const ReportSubject& subject) {
    if (!glb_blnSecCreateDoc) throw Failure("You do not have the rights to create new documents");
    if (const QString against = objectionTo(Operation::View, subject.document); !against.isEmpty())
        throw Failure(against);
    const ReportSubject about = asRegistered(subject);
    const DocKey folder{about.DWGNO, fnSafeTrim(about.document.SHEETNO), fnSafeTrim(about.document.DBSOURCE)};
    const QString project = fnSafeTrim(about.document.PROJECT);
    const QString path = fnGetProjectPath(project).value_or(QString());
    if (path.isEmpty()) {
        ask::message("The path for this project could not be found");
        return;
    }
    // Where the site has no sheet for such reports, this would be the document's own.
    if (about.DWGNO.isEmpty())
        throw Failure("This report is about no document, so it can't be a sheet of one");
    if (about.SHEETNO.isEmpty() || about.SHEETNO == folder.SHEETNO)
        throw Failure("No sheet is set up under which a " + about.style + " can be registered");
    const auto there = findDocument(about.DWGNO, about.SHEETNO, "MAIN");
    if (there && !isReport(*there, about))
        throw Failure(sheetName(*there) + " is no report, but " + fnSafeTrim(there->TITLE));
    if (const QString against =
            there ? objectionTo(replacing(*there), *there) : objectionToNumber(about.DWGNO, about.SHEETNO);
        !against.isEmpty())
        throw Failure(against);
    if (there && !permitted(replacing(*there), *there, [&] { return mayReplace(*there, about); })) return;

    const QString name = glb_ServerSettings.RealNames ? MakeRealFileName({}, about.DWGNO, about.SHEETNO, {})
                                                      : GetNumber("DNO") + "A1";
    DocRecord record = recordOf(about, path, name);
    if (isNamedByAnother(record, record.FILEDESC))
        throw Failure("The file name " + name + " belongs to another document");
    makeProjectFolder(path);
    store(there, record, about, [&] { write(report, record.DWGFILE); });
    // The report is registered whatever becomes of these.
    bool isThere = true;  // somebody may have deleted its document while the question was open
    quietly([&] { isThere = findDocument(folder.DWGNO, folder.SHEETNO, folder.DBSOURCE).has_value(); });
    if (isThere) {
        attempt("Createfold:",
                [&] { (void)Createfold(folder.DWGNO, folder.SHEETNO, project, folder.DBSOURCE); });
        (void)Addtofold(folder, {about.DWGNO, about.SHEETNO, "MAIN"});
    }
    if (!there)
        ask::message("Report saved under Number " + about.DWGNO + " sht " + about.SHEETNO,
                     ask::Icon::Information, title);
}

void writePrintFile(const report::Document& report, const ReportSubject& about) {
    const auto format = report::formatNamed(glb_ServerSettings.InternalDocFormat);
    if (!format || format == report::Format::Pdf || about.SHEETNO.isEmpty()) return;
    quietly([&] { report::save(report, glb_strPrintFile, *format); });
}
