#include "maintenance/inspection_note.h"

#include "config/state.h"
#include "detail/text_chunks.h"
#include "platform/ask/ask.h"

namespace {

// In twips: space to write by hand.
constexpr int signatureHeight = 700, commentHeight = 4200;

/// Pieces of five lines run down the first of three columns, then down the second and the third.
void addInstructions(report::Document& note, const QString& instructions) {
    const QStringList pieces = SplitTextBy5Lines(instructions);
    const auto rows = qsizetype(values::roundHalfEven(double(pieces.size()) / 3 + 0.5));
    report::Table table{.columns = report::columns(u"<+33%|<+33%|<+33%;"),
                        .headings = {report::Row{"Inspection Details", "", ""}},
                        .rules = report::Rules::None};
    for (qsizetype n = 0; n < rows; ++n) {
        const QStringList cells = {pieces.value(n), pieces.value(n + rows), pieces.value(n + 2 * rows)};
        if (cells.join(QString()).trimmed().isEmpty()) continue;
        table.rows.append(report::Row(cells));
        table.rows.last().fontSize = 7;
    }
    note.newPage();
    note.table(table);
}

}  // namespace

report::Document inspectionNote(const EquipmentRecord& item, int schedule, bool withInstructions) {
    QString code, due, last;
    InspectCode known;
    if (schedule > 0) {
        code = item.schedule(schedule).CODE;
        due = dayText(item.schedule(schedule).NEXT);
        last = dayText(item.schedule(schedule).LAST);
        known = GetInspectCodeInfo(code).value_or(InspectCode());
    }

    report::Document note(ask::productName + " Inspection Note for Item " + item.ITEM);
    note.setPaper(QPageSize(QPageSize::A4));
    note.setFontSize(10);
    note.titleBlock(glb_strCompany, "Inspection Note");
    const auto add = [&](const QString& format, const report::Row& captions, report::Row texts,
                         int height = 0) {
        texts.height = height;
        note.paragraph();
        note.table(format, captions, QList<report::Row>{texts}, report::Rules::Cells);
    };
    const QString quarters = "<+25%|<+25%|<+25%|<+25%;";
    add("<+25%|<+50%|<+25%;", {"Unique Item No.", "Desc", "Blma"}, {item.ITEM, item.DESC, item.BLMA});
    add(quarters, {"Serial", "Supplier", "Received", "Installed"},
        {item.SERIAL, item.SUPP, dayText(item.REC), dayText(item.INST)});
    add(quarters, {"Size", "Critical", "Req Insp.", "Set"},
        {item.SIZE, item.isCritical() ? "Yes" : "No", item.INSP ? "Yes" : "no", item.SET});
    add(quarters, {"Insp.Due", "Insp.Code/Frq(Wks)", "Last Insp", "Dwgno/Sht."},
        {due, QString(code + '/' + known.FREQ), last, QString(item.DWGNO + " sht. " + item.SHEETNO)});
    add("<+50%|<+25%|<+25%;", {"Inspected By", "Inspection Date", "Pass"}, {"", "", ""}, signatureHeight);
    add("<+50%|<+50%;", {"Item Details", "Inspection Comments"}, {item.DETAIL, ""}, commentHeight);
    if (withInstructions) addInstructions(note, known.DESC);
    return note;
}
