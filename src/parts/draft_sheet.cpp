#include "parts/draft_sheet.h"

#include <QMap>
#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/orphans.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/please_wait.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "foundation/user.h"
#include "parts/catalogue.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "register/activity.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/save.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "startup/result_security.h"

namespace {

const QString draftSheet = "90", draftExtension = ".DFT";

/// The file of each size.
QMap<QString, QString> draftBases() {
    const BorrowedTable table("DSIZETBL", "CRVDB");
    QMap<QString, QString> bases;
    auto row = table->read("SELECT [Dsize],[Filename] FROM " + table.quoted());
    while (row.next()) {
        const QString size = fnSafeTrim(row.text(0)), file = fnSafeTrim(row.text(1));
        if (!size.isEmpty() && file.endsWith(draftExtension, Qt::CaseInsensitive)) bases.insert(size, file);
    }
    return bases;
}

/// A draft is at its model's level, and part of its change where there is an earlier draft to replace. It is
/// neither issued nor in a workflow because its model is.
void takeStatus(DocRecord& draft, const DocRecord& model) {
    DocRecord alike = draft;
    alike.ISSUE = model.ISSUE;
    alike.TMPOS = model.TMPOS;
    if (statusOf(model) == Status::InWork || (isUnderChange(model) && previousVersionOf(alike)))
        draft = alike;
}

DocRecord draftOf(const DocRecord& model, const QString& size) {
    const QString project = fnSafeTrim(model.PROJECT);
    const QString folder = fnSafeTrim(fnGetProjectPath(project).value_or(QString()));
    if (folder.isEmpty()) throw Failure("The project " + project + " has no folder");
    DocRecord draft = madeFrom(model, MadeAs::Sheet);
    draft.SHEETNO = draftSheet;
    takeStatus(draft, model);
    draft.DRGNO = glb_ServerSettings.RealNames ? MakeRealFileName({}, fnSafeTrim(model.DWGNO), draftSheet,
                                                                  fnSafeTrim(model.REVDESCRIPTION))
                                               : GetNumber("DNO") + "A1";
    draft.FILEDESC = fnAddBackslash(folder) + draft.DRGNO;
    draft.EXT = draftExtension;
    draft.DWGFILE = draft.FILEDESC + draft.EXT;
    draft.REV = model.REV;  // they are revised together
    draft.ISSUEBY = "NOT-ISSUED";
    draft.DRGTYPE = "SE Draft File";
    draft.APPROVED = "No";
    draft.SEEDFILE = size;
    return draft;
}

void store(const DocRecord& model, DocRecord& draft, const QString& base) {
    const QString file = draft.DWGFILE;
    requireOfficePlace(file);
    const files::Lock name(draft.FILEDESC);  // against somebody who registers the same sheet just now
    if (isNamedByAnother({}, draft.FILEDESC))
        throw Failure("The file name " + draft.DRGNO + " belongs to another document");
    if (!mayTakeOverName(draft.FILEDESC)) throw Failure("There are files of the name " + draft.DRGNO);
    files::copy(base, file);
    const database::Doubt doubt;
    auto takeBack = qScopeGuard([&] {
        if (!doubt) quietly([&] { files::remove(file); });
    });
    const auto number = lockRevisions(draft);
    const BorrowedTable documents("NEWMAIN", "MAIN");
    database::Transaction whole(*documents);
    if (const SaveResult saved = fnSaveDoc(draft, SaveMode::New); !saved) throw Failure(saved.error);
    takeOverTrustees(GetDocKey(model), GetDocKey(draft), glb_strUserName.trimmed());
    whole.commit();
    takeBack.dismiss();
}

void announce(const DocRecord& model, const DocRecord& draft) {
    const DocKey key = GetDocKey(draft);
    const QString partNo = fnSafeTrim(draft.PARTNO), project = fnSafeTrim(draft.PROJECT);
    const QString modelSheet = fnSafeTrim(model.SHEETNO);
    (void)AddToDeskTable({key.DWGNO, draftSheet, partNo, "MAIN", project, access_code::write},
                         "DESKTABLE" + QString::number(glb_IntCurrentDesktop));
    (void)AddLogEntry(key.DWGNO, draftSheet, partNo, registeredHere, "None");
    (void)Createfold(key.DWGNO, modelSheet, project, "MAIN");
    (void)Addtofold({key.DWGNO, modelSheet, "MAIN"}, key);
}

}  // namespace

bool CreateDraftSheet(DocRecord& document, const ChooseDraftBase& choose) {
    const DocRecord model = document;
    std::optional<DocRecord> sheet;
    attempt("CreateDraftSheet:", [&] {
        sheet = findDocument(fnSafeTrim(model.DWGNO), draftSheet, "MAIN");
        if (sheet || !fnDoesPartExist(model.PARTNO)) return;
        if (!glb_blnSecCreateDoc) {
            ask::message("You do not have the rights to create new documents", ask::Icon::Exclamation);
            return;
        }
        if (const QString taken = objectionToNumber(fnSafeTrim(model.DWGNO), draftSheet); !taken.isEmpty())
            throw Failure(taken);
        const QMap<QString, QString> bases = draftBases();
        const QString size = choose(bases.keys());
        if (!bases.contains(size)) {
            ask::message("Base document not configured", ask::Icon::Exclamation, "Warning !!!");
            return;
        }
        Displaymes("Registering Document", "COPY");
        const auto done = qScopeGuard([] { Displaymes({}); });
        DocRecord draft = draftOf(model, size);
        store(model, draft, files::inside(glb_strCentralPath.trimmed() + "\\BORDERS", bases[size]));
        sheet = draft;
        announce(model, draft);
    });
    if (sheet) document = *sheet;
    return sheet.has_value();
}
