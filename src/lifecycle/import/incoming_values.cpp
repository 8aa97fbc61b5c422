#include "lifecycle/import/incoming_values.h"

#include <QRegularExpression>

#include "config/field_defs.h"
#include "config/state.h"
#include "docfiles/incoming_files.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/text.h"
#include "lifecycle/create/register_document.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "register/document_marks.h"
#include "register/document_state.h"
#include "register/made_from.h"
#include "register/revisions.h"

namespace {

/// Without any, a register has "UNKNOWN".
QString notesOf(const DocRecord& document) {
    const QString notes = fnSafeTrim(document.NOTES);
    return notes == u"UNKNOWN" ? QString() : notes;
}

}  // namespace

QString sendersNotes(const DocRecord& received) {
    static const QRegularExpression hisImport(R"(\s*(Received: [\d/]+)? ?(\(Imported file on [\d/]+\))?$)");
    return notesOf(received).remove(hisImport);
}

QString importNotes(const DocRecord& incoming) {
    const QString day = values::format(clocks::now(), u"dd/mm/yyyy");
    return (notesOf(incoming) + " (Imported file on " + day + ')').trimmed();
}

QString notesWithOurs(const DocRecord& incoming, const DocRecord& ours) {
    static const QRegularExpression earlierImport(R"(\s*(Received: [\d/]+ )?\(Imported file on [\d/]+\)$)");
    const QString kept = notesOf(ours).remove(earlierImport);
    return kept.isEmpty() || notesOf(incoming).startsWith(kept) ? importNotes(incoming)
                                                                : kept + "\r\n" + importNotes(incoming);
}

void leaveTypeToBeChosen(DocRecord& received) {
    const QString type = fnSafeTrim(received.DRGTYPE);
    const auto field = GetFieldDefByName("DRGTYPE");
    if (!glb_ServerSettings.WORKFLOW || type.isEmpty() || !field || !field->FieldRequired ||
        !field->FieldEnabled || !fnGetDocWorkFlowName(received).isEmpty())
        return;
    const auto types = [](const QString& condition, const database::Values& values) {
        return TableQuestion{"DRGTYPETBL", "CRVDB", "[Drgtype]", condition, values};
    };
    const bool isUnknown = rowsAreThere({types("[Drgtype] = ?", {type}), types("[Workflow] > ' '", {})}) ==
                           QList<bool>{false, true};
    if (isUnknown) received.DRGTYPE.clear();
}

void takeTyped(DocRecord& record, const DocRecord& incoming, const QStringList& typed) {
    static const QStringList describing = {"TITLE",   "PROJECT",  "DRGTYPE",        "DATE",
                                           "DRAWNBY", "CUSTOMER", "PARTNO",         "SCALE",
                                           "DSIZE",   "NOSHEET",  "DRAWINGREGISTER"};
    for (const QString& name : typed)
        if (describing.contains(name) || name.startsWith("VMUSER"))
            docField(name)->set(record, docField(name)->value(incoming));
    if (typed.contains("NOTES")) record.NOTES = importNotes(incoming);
}

void takeFile(DocRecord& record, const DocRecord& incoming) {
    record.SEEDFILE = incoming.SEEDFILE;
    const QString type = GetExtension(record.SEEDFILE);
    if (!values::same(type, fnSafeTrim(record.EXT))) takeFileType(record, record.SEEDFILE);
}

void takeIssuer(DocRecord& record, const DocRecord& incoming) {
    if (!isIssued(record) && !record.ARCHIVE) return;
    record.ISSUEBY = fnSafeTrim(incoming.ISSUEBY);
    record.ISSDATE = incoming.ISSDATE;
    nameIssuer(record);
}

void takeStatus(DocRecord& record, const DocRecord& incoming) {
    record.ISSUE = statusOnArrival(fnSafeTrim(incoming.ISSUE));
    if (isIssued(record)) record.ISSUE = statusInForce(record);
    takeIssuer(record, incoming);
}
