#include "detail/reports.h"

#include "config/state.h"
#include "docfiles/report_heading.h"
#include "foundation/capitals.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"

namespace {

QString now(QStringView pattern) {
    return values::format(clocks::now(), pattern);
}

QString askForMessage(const QString& report, const QString& title) {
    if (!ask::confirmed("Would you like to enter a message to put in the " + report, ask::Icon::Question,
                        title))
        return {};
    return capitalsOf(ask::input({"Enter your message", "Enter instructions"}).value_or(QString()));
}

report::Document listOf(const DocRecord& document, const QString& header, const QString& title,
                        const report::Row& message, const report::Table& list) {
    report::Document pages = reportAbout(document, header, title);
    pages.fields("<+30%|<+70%;", {message});
    pages.paragraph();
    pages.table(list);
    return pages;
}

}  // namespace

DetailReport partsListReport(const DocRecord& document, const report::Table& list) {
    return {listOf(document, "Vellumark Parts List", "Parts List", {"Instructions", ""}, list),
            {"Parts List", fnSafeTrim(document.DWGNO), glb_ServerSettings.partslistsheet, document}};
}

DetailReport distributionReport(const DocRecord& document, const report::Table& list) {
    const QString message = askForMessage("Issuelist", "Instructions");
    return {
        listOf(document, "Vellumark Distribution List", "Distribution List", {"Instructions", message}, list),
        {"Distribution List", fnSafeTrim(document.DWGNO), glb_ServerSettings.distlistsheet, document}};
}

DetailReport activityReport(const DocRecord& document, const report::Table& list) {
    const QString message = askForMessage("Activity Report", "Vellumark - Activity");
    const QString title = "Vellumark Activity Report";
    report::Document pages = listOf(document, title, title, {"Information", message}, list);
    pages.setHeaderFont({}, 6);
    return {pages, {"Document Activity", fnSafeTrim(document.DWGNO), now(u"ddmm"), document}};
}

DetailReport historyReport(const DocRecord& document, const report::Table& list) {
    const QString number = fnSafeTrim(document.DWGNO);
    report::Document pages("Vellumark History Report");
    pages.titleBlock(glb_strCompany, "Document History");
    pages.paragraph();
    pages.table("<+50%|<+50%;", {"Dwgno", "Report Date"},
                {{QString(number + " Sht. " + fnSafeTrim(document.SHEETNO)), now(u"dd-mm-yyyy")}});
    pages.paragraph();
    pages.table(list);
    return {pages, {"Document History", number, glb_ServerSettings.histlistsheet, document}};
}

DetailReport itemHistoryReport(const QString& item, const QString& description,
                               const QList<QStringList>& inspections) {
    report::Document pages("Vellumark Item History Report");
    pages.setHeaderFont({}, 6);
    pages.titleBlock(glb_strCompany, "Item History");
    pages.table("<+50%|<+50%;", {"Item No.", "Report Date"},
                {{QString(item + "  " + description.trimmed()), now(u"dd-mm-yyyy")}});
    pages.paragraph();
    report::Table list{.columns = report::columns(u"<+10%|<+10%|<+10%|<+20%|<+20%|<+30%;"),
                       .headings = report::fixedRows(u"Date|Pass|Code|BLMA|By|Comment;"),
                       .rows = {inspections.begin(), inspections.end()},
                       .elastic = true};
    pages.table(list);
    return {pages, {"History", item}};
}

DetailReport quickReport(const report::Table& list) {
    report::Document pages("Vellumark - Quick Print");
    pages.footer = "Vellumark -" + now(u"hh:nn:ss dd/mm/yyyy");
    pages.table(list);
    return {pages, {"Quick Print", "Quick Print"}};
}
