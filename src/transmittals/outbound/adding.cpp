#include "transmittals/outbound/adding.h"

#include <QScopeGuard>

#include "desktop/desk_documents.h"
#include "foundation/file_helpers.h"
#include "foundation/status_line.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "startup/result_security.h"

namespace {

QList<DocRecord> knownDocuments(const QList<DocKey>& keys) {
    const QList<bool> known = mayKnowOf(keys);
    const QList<std::optional<DocRecord>> found = findDocuments(keys);
    QList<DocRecord> documents;
    for (qsizetype i = 0; i < keys.size(); ++i)
        if (known[i] && found[i]) documents.append(*found[i]);
    return documents;
}

void addFromDesk(OutboundTransmittal& transmittal, DeskDocs which, StatusLine& status) {
    const QList<DocRecord> documents = knownDocuments(GetDeskDocs(which));
    const auto over = qScopeGuard([&] { status.progress(0, {}); });
    QList<DocRecord> withFile;
    qsizetype done = 0;
    for (const DocRecord& document : documents) {
        if (status.stopWanted()) break;
        const int percent = int(100 * done++ / documents.size());
        status.progress(percent, QString("%1%").arg(percent));
        if (fnFileExists(document.DWGFILE))
            withFile.append(document);
        else
            ask::message("The Document No." + document.DWGNO + " Sht." + document.SHEETNO +
                             "\r\nDoes not have a file. It can't be attached",
                         ask::Icon::Exclamation);
    }
    transmittal.addDocuments(withFile);
}

QList<DocKey> relatedTo(const DocKey& document, RelatedDocs kind) {
    if (kind == RelatedDocs::Folders) return ReturnFolderEntries(document);
    if (kind == RelatedDocs::SubFolders) return ReturnFolderSubEntries(document);
    QList<DocKey> references = ReturnRefs(document);
    references.removeIf(isExternal);
    return references;
}

}  // namespace

bool addCurrentDocument(OutboundTransmittal& transmittal) {
    if (GetDocKey(glb_CurrentDoc).DWGNO.isEmpty()) return false;
    if (!fnFileExists(glb_CurrentDoc.DWGFILE)) {
        ask::message("The document selected has no file", ask::Icon::Exclamation);
        return false;
    }
    transmittal.subAddDocToTransmittal(glb_CurrentDoc);
    return true;
}

void subAddSelectedDocs(OutboundTransmittal& transmittal, StatusLine& status) {
    addFromDesk(transmittal, DeskDocs::Selected, status);
}

void subAddDesktopDocs(OutboundTransmittal& transmittal, StatusLine& status) {
    addFromDesk(transmittal, DeskDocs::All, status);
}

void subAddRelatedDocs(OutboundTransmittal& transmittal, RelatedDocs kind) {
    QList<DocKey> related;
    for (const TransEntry& entry : transmittal.entries())
        for (const DocKey& key : relatedTo(entry.document, kind))
            if (!related.contains(key)) related.append(key);
    transmittal.addDocuments(knownDocuments(related));
}
