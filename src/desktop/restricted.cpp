#include "desktop/restricted.h"

#include "desktop/services.h"
#include "docfiles/application_papers.h"
#include "foundation/provided.h"
#include "foundation/text.h"
#include "register/document_state.h"
#include "register/folders.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "startup/state.h"

namespace {

/// Whoever keeps an application from somebody hardly means its form alone.
QString noteOnOpenPapers(const DocRecord& document) {
    if ((submissionIdOf(document) + backOfficeIdOf(document)).isEmpty()) return {};
    QStringList open;
    const DocKey form = GetDocKey(document);
    for (const DocKey& paper : openToOthers(ReturnFolderSubEntries(form), form))
        open += paper.DWGNO + " Sht. " + paper.SHEETNO;
    return open.isEmpty() ? QString()
                          : "These papers in the folder of " + sheetName(document) +
                                " have other trustees than that, or none. People who don't find it can "
                                "still read them:\r\n" +
                                firstOf(open).join("\r\n");
}

/// Nor does he think of the public.
QString noteOnWebSite(const DocRecord& document) {
    auto* submissions = provided<DeskSubmissions>();
    return glb_blnTesser && submissions && submissions->onWebSite({GetDocKey(document)}).first().mayBePublic
               ? sheetName(document) +
                     " may be on the web site, or get there by an earlier request.\r\nTo keep it from the "
                     "public, too, choose Publisher > Single > UnPublish."
               : QString();
}

}  // namespace

QStringList notesOnRestricted(const DocRecord& document, bool wasOpen) {
    QStringList notes{noteOnOpenPapers(document), wasOpen ? noteOnWebSite(document) : QString()};
    notes.removeAll(QString());
    return notes;
}
