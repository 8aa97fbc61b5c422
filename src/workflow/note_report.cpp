#include "workflow/note_report.h"

#include "config/state.h"

namespace workflow {

QString typeWord(const WorkflowDocRecord& doc) {
    if (doc.is(changeRequest)) return "Change Request";
    if (doc.is(changeNote)) return "Change Note";
    return doc.is(issueNote) ? "Issue Note" : "";
}

QString dateAndTime(const QDateTime& when) {
    return values::format(when, u"dd/mm/yyyy hh:nn:ss");
}

report::Document noteReport(const WorkflowDocRecord& doc, const report::Table& states,
                            const report::Table& attachments) {
    const QString word = typeWord(doc);
    const QString title = word.isEmpty() ? QString() : glb_strCompany.trimmed() + ' ' + word;
    report::Document report(title);
    report.table("^+100%;", {title}, {}, report::Rules::None);
    report.paragraph();
    report.fields("<+50%|<+50%;", {{QString(word + " ID "), doc.DocId},
                                   {"Created By", doc.SubMit},
                                   {"Date Created", dateAndTime(doc.DateSubMit)},
                                   {"Current State", doc.WorkflowState},
                                   {"Last Modified", dateAndTime(doc.LastAction)}});
    report.paragraph();
    report.table("<100%;", {QString(word + " Details")}, {report::Row{doc.ComApply}}, report::Rules::Frame);
    report.paragraph();
    report.table(states);
    report.paragraph();
    report.table("^100%;", {"Documents Effected"});
    report.table(attachments);
    return report;
}

}  // namespace workflow
