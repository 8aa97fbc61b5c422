#include "workflow/buttons.h"

#include "workflow/transitions.h"

namespace workflow {

QHash<QString, bool> mainButtons(int tab, const WorkflowNote& note, int entry) {
    const bool shown = tab == SignOffTab && !note.doc.DocId.isEmpty();
    const bool acts = shown && mayAct(note, entry);
    return {{"SIGNOFF", acts},
            {"REJECT", acts},
            {"RESUBMIT", shown && mayResubmit(note.doc)},
            {"SEARCH", tab == SearchTab},
            {"SEARCHCLEAR", tab == SearchTab},
            {"PRINT", shown},
            {"DELETE", shown && mayDelete(note.doc)}};
}

QHash<QString, bool> attachmentButtons(const WorkflowDocRecord& doc, bool attachmentSelected) {
    const bool changes = mayChangeAttachments(doc);
    return {{"ADDSINGLE", changes}, {"ADDSELECTED", changes},     {"ADDDESKTOP", changes},
            {"ADDOTHER", changes},  {"VIEW", attachmentSelected}, {"DELETE", changes && attachmentSelected}};
}

}  // namespace workflow
