#include "transmittals/outbound/adding.h"

#include <QScopeGuard>

#include "desktop/desk_documents.h"
#include "foundation/file_helpers.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "platform/ask/afterwards.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/revisions.h"
#include "register/state.h"
#include "startup/result_security.h"

namespace {

void addFromDesk(OutboundTransmittal& transmittal, DeskDocs which, StatusLine& status) {
    QList<DocKey> gone;
    const QList<DocRecord> documents = stillThere(onlyKnown(GetDeskDocs(which)), &gone);
    tellOfGone("These documents have not been added to the transmittal", gone);
    const auto over = qScopeGuard([&] { status.progress(0, {}); });
    QList<DocRecord> withFile;
    QList<ask::Message> told;
    qsizetype done = 0;
    for (const DocRecord& document : documents) {
        if (status.stopWanted()) break;
        const int percent = int(100 * done++ / documents.size());
        status.progress(percent, QString("%1%").arg(percent));
        if (fnFileExists(document.DWGFILE))
            withFile.append(document);
        else
            told.append({.text = "The Document No." + document.DWGNO + " Sht." + document.SHEETNO +
                                 "\r\nDoes not have a file. It can't be attached",
                         .icon = ask::Icon::Exclamation});
    }
    ask::tellTogether(told);
    transmittal.addDocuments(withFile);
}

QList<DocKey> relatedTo(const DocKey& document, RelatedDocs kind) {
    if (kind == RelatedDocs::Folders) return ReturnFolderEntries(document);
    if (kind == RelatedDocs::SubFolders) return ReturnFolderSubEntries(document);
    QList<DocKey> references = ReturnRefs(document);
    references.removeIf(isExternal);
    return references;
}

/// What is filed or referred to may have been replaced since, or put into the archive. Somebody may want to
/// send just that, but not without knowing.
void tellOfArchived(const QList<DocRecord>& added) {
    QList<DocKey> keys;
    for (const DocRecord& document : added)
        if (isInRegister(document, u"ARCH")) keys.append(GetDocKey(document));
    const QList<std::optional<DocKey>> instead = replacementsOf(keys);
    QStringList archived;
    for (qsizetype at = 0; at < keys.size(); ++at)
        archived.append(keys[at].DWGNO + " Sht. " + keys[at].SHEETNO +
                        (instead[at] ? ", replaced by " + instead[at]->DWGNO : QString()));
    if (!archived.isEmpty())
        ask::message("These documents were added from the archive:\r\n\r\n" + firstOf(archived).join("\r\n") +
                         "\r\n\r\nRemove those that should not be sent any more.",
                     ask::Icon::Exclamation);
}

}  // namespace

bool addCurrentDocument(OutboundTransmittal& transmittal) {
    if (GetDocKey(glb_CurrentDoc).DWGNO.isEmpty()) return false;
    DocRecord document = glb_CurrentDoc;
    if (!fnFileExists(document.DWGFILE)) {
        // A colleague may have moved or replaced it since it was selected.
        QList<DocKey> gone;
        const QList<DocRecord> now = stillThere({GetDocKey(document)}, &gone);
        tellOfGone("This document has not been added to the transmittal", gone);
        if (now.isEmpty()) return false;
        document = now.first();
    }
    if (!fnFileExists(document.DWGFILE)) {
        ask::message("The document selected has no file\r\n\r\n" + fnSafeTrim(document.DWGFILE) +
                         " could not be found",
                     ask::Icon::Exclamation);
        return false;
    }
    transmittal.subAddDocToTransmittal(document);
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
    QList<DocRecord> documents = stillThere(onlyKnown(related));
    const QList<TransEntry> before = transmittal.entries();
    transmittal.addDocuments(documents);
    documents.removeIf([&](const DocRecord& document) {
        const auto isIt = [&](const TransEntry& entry) { return entry.document == GetDocKey(document); };
        return std::ranges::any_of(before, isIt) || std::ranges::none_of(transmittal.entries(), isIt);
    });
    tellOfArchived(documents);
}
