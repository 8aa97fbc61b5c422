#include "docfiles/report_heading.h"

#include "config/state.h"
#include "foundation/text.h"
#include "platform/clock/clock.h"

report::Document reportAbout(const DocRecord& document, const QString& header, const QString& title) {
    report::Document pages(header);
    pages.titleBlock(glb_strCompany, title);
    pages.paragraph();
    pages.fields(
        "<+20%|<+30%|<+20%|<+30%;",
        {{"Dctno", fnSafeTrim(document.DWGNO), "Date", values::format(clocks::now(), u"dd-mm-yyyy")},
         {"Revision", fnSafeTrim(document.REVDESCRIPTION), "Sheet No.", fnSafeTrim(document.SHEETNO)}});
    pages.paragraph();
    return pages;
}
