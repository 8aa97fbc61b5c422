#include "desktop/current_document.h"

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
    glb_CurrentDoc = found ? *found : noDocument();
    Q_EMIT changed();
    if (!found) ask::message(problem, ask::Icon::Exclamation);
    return found.has_value();
}

void CurrentDocument::clear() {
    glb_CurrentDoc = noDocument();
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
