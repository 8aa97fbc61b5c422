#include "desktop/current_document.h"

#include "desktop/removable_file.h"
#include "foundation/report.h"
#include "platform/ask/ask.h"
#include "platform/values/failure.h"
#include "register/read.h"
#include "register/state.h"

namespace {

const QString noNumber = QStringLiteral("....");

DocRecord noDocument() {
    DocRecord record;
    record.DWGNO = noNumber;
    record.SHEETNO = "..";
    record.TITLE = "Not Selected";
    record.REVDESCRIPTION = "0";
    record.ONLINE = "OFFLINE";
    return record;
}

}  // namespace

bool CurrentDocument::select(const DocKey& document) {
    if (fnSafeTrim(document.DWGNO).isEmpty() || document.DWGNO == noNumber) {
        clear();
        return false;
    }
    std::optional<DocRecord> found;
    QString problem = "Document " + document.DWGNO + " Sht " + document.SHEETNO + "\r\nCouldn't be located";
    try {
        found = findDocument(document.DWGNO, document.SHEETNO, document.DBSOURCE);
    } catch (const Failure& failure) {
        problem = "SelectDeskDoc:" + failure.description();
    }
    take(found);
    if (found)
        findFile();
    else
        ask::message(problem, ask::Icon::Exclamation);
    return found.has_value();
}

void CurrentDocument::clear() {
    take({});
}

void CurrentDocument::take(const std::optional<DocRecord>& document) {
    glb_CurrentDoc = document.value_or(noDocument());
    m_marks = {};
    if (document) attempt("SelectDeskDoc:", [this] { m_marks = marksOf(glb_CurrentDoc); });
    Q_EMIT changed();
}

/// A document on a removable medium is shown before the person looks for the medium.
void CurrentDocument::findFile() {
    const QString place = fnSafeTrim(glb_CurrentDoc.ONLINE);
    if (m_marks.online || (place != "REMOVABLE" && place != "REMOVEABLE")) return;
    const std::optional<QString> file = FindRemovableFile(glb_CurrentDoc);
    if (!file) return;
    glb_CurrentDoc.DWGFILE = *file;
    m_marks.online = true;
    Q_EMIT changed();
}

bool CurrentDocument::isSelected() {
    const QString number = fnSafeTrim(glb_CurrentDoc.DWGNO);
    return !number.isEmpty() && number != noNumber;
}

DocKey CurrentDocument::key() {
    return {glb_CurrentDoc.DWGNO.trimmed(), glb_CurrentDoc.SHEETNO.trimmed(),
            glb_CurrentDoc.DBSOURCE.trimmed()};
}
