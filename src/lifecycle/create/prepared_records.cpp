#include "lifecycle/create/prepared_records.h"

#include "config/doc_value.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/made_from.h"
#include "register/read.h"
#include "startup/operations.h"
#include "startup/state.h"

namespace {

QString fileOf(const DocRecord& document) {
    return fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT);
}

/// Whether a new document may be made from its file.
bool mayBeCopied(const DocRecord& document) {
    return !refused(objectionTo(Operation::View, document)) && !refused(objectionToPlace(fileOf(document)));
}

QString basedOnNote(const DocRecord& document) {
    return "Based on " + fnSafeTrim(document.DWGNO) + " sht. " + fnSafeTrim(document.SHEETNO);
}

/// Begins with what was typed the time before, and asks until the number is free.
QString askConfigurationNumber(const QString& legend) {
    static QString last;
    for (;;) {
        const QString number = numberAsTyped(ask::input({"Please Revise drawing number for new configuration",
                                                         "Vellumark New Configuration", last})
                                                 .value_or(QString()));
        if (number.isEmpty()) return {};
        last = number;
        if (objectionToNumber(number, "01").isEmpty()) {
            if (endsInRevision(number, "01", legend)) return number;
            continue;
        }
        const QString unfit = objectionToKey(number, "01");
        ask::message(unfit.isEmpty() ? "Dwgno :" + number + " Sht. 01Exists" : unfit, ask::Icon::Exclamation);
    }
}

}  // namespace

DocRecord nextSheetOf(const DocRecord& selected) {
    DocRecord sheet = madeFrom(selected, MadeAs::Sheet);
    sheet.SHEETNO = GetNextSheetNo(selected.DWGNO, selected.REVDESCRIPTION);
    const QString inTitle = " Sheet:-", ofSelected = inTitle + fnSafeTrim(selected.SHEETNO);
    sheet.TITLE = fnSafeTrim(selected.TITLE);
    if (sheet.TITLE.endsWith(ofSelected)) sheet.TITLE.chop(ofSelected.size());
    sheet.TITLE += inTitle + sheet.SHEETNO;
    for (QString* text : {&sheet.APP, &sheet.DSIZE, &sheet.SEEDFILE}) text->clear();
    return sheet;
}

std::optional<DocRecord> basedOn(const DocRecord& selected) {
    if (!mayBeCopied(selected)) return {};
    return DocRecord{.APP = selected.APP, .NOTES = basedOnNote(selected) + '.', .SEEDFILE = fileOf(selected)};
}

std::optional<DocRecord> newConfigurationOf(const DocRecord& selected) {
    if (!mayBeCopied(selected)) return {};
    const QString number = askConfigurationNumber(fnSafeTrim(selected.REVDESCRIPTION));
    if (number.isEmpty()) return {};
    return DocRecord{.DWGNO = number,
                     .TITLE = fnSafeTrim(selected.TITLE),
                     .EXT = selected.EXT,
                     .APP = selected.APP,
                     .NOTES = basedOnNote(selected),
                     .REVDESCRIPTION = selected.REVDESCRIPTION,
                     .DRAWINGREGISTER = selected.DRAWINGREGISTER,
                     .SHEETNO = "01",
                     .PROJECT = selected.PROJECT,
                     .DSIZE = selected.DSIZE,
                     .SEEDFILE = fileOf(selected)};
}

std::optional<DocRecord> draftOf(const DocRecord& selected) {
    if (!glb_blnSolidEdge) {
        ask::message("Not available in this configuration", ask::Icon::Information);
        return {};
    }
    if (!isOrAskSelected(selected)) return {};
    if (const QString type = fnSafeTrim(selected.EXT).toUpper(); type != u".PAR" && type != u".ASM") {
        ask::message("Not a valid Model file", ask::Icon::Information);
        return {};
    }
    auto draft = basedOn(selected);
    if (!draft) return {};
    draft->PROJECT = selected.PROJECT;
    draft->PARTNO = fnSafeTrim(selected.PARTNO);
    return draft;
}

bool isOrAskSelected(const DocRecord& selected) {
    const bool none = GetDocKey(selected).DWGNO.isEmpty();
    if (none) ask::message("Please select a document first", ask::Icon::Exclamation);
    return !none;
}
