// A contractor's delivery of fifty files that waits to be received, and an earlier one on record.

#include "newdataset/sample/share.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

const QString contractor = QStringLiteral("Dunnock Steelwork");

/// The side file names no project: that is for whoever receives the delivery to choose.
void deliver(const QString& folder, Drawing drawing, const DocRecord& record) {
    drawing.title.number = record.DWGNO;
    drawing.title.revision = record.REVDESCRIPTION;
    const QString base = folder + record.DWGNO;
    files::write(base + record.EXT, drawFile(drawing, record.EXT));
    files::writeLines(base + ".V_I", {"Vellumark Title File", "DWGNO", record.DWGNO, "SHEETNO",
                                      record.SHEETNO, "REVD", record.REVDESCRIPTION, "TITLE", record.TITLE,
                                      "DRGTYPE", record.DRGTYPE, "EXT", record.EXT});
}

void recordEarlierDelivery(const Sample& sample, const QList<const Planned*>& documents) {
    const DocRecord& first = documents.first()->record;
    sample.databases.insert("CRVDB", "INTRANSTBL",
                            {"TransID", "Date", "Project", "Register", "From", "EXTERNALID", "Comments",
                             "ImportedBy", "FileOptions", "ImportTo"},
                            {"1", first.DATE, first.PROJECT, first.DRAWINGREGISTER, contractor, "DS-0412",
                             "First issue for construction", "MANAGER", "Auto", "MAIN"});
    for (const Planned* document : documents) {
        const DocRecord& record = document->record;
        sample.databases.insert(
            "CRVDB", "INTRANSENTRIES",
            {"TransID", "Dwgno", "Sheetno", "Revd", "origfile", "Doctype", "Actioned", "received"},
            {"1", record.DWGNO, record.SHEETNO, record.REVDESCRIPTION, record.DWGNO + record.EXT, record.EXT,
             true, first.DATE});
    }
}

void addDelivery(const Sample& sample) {
    QList<const Planned*> structural, issued;
    for (const Planned& one : sample.documents) {
        const DocRecord& record = one.record;
        if (!one.current || record.DRAWINGREGISTER != u"STRUCTURAL" || record.SHEETNO != u"01") continue;
        if (record.EXT != u".PDF" && record.EXT != u".SVG") continue;
        structural.append(&one);
        if (record.ISSUE == u"ISSUED" && (issued.isEmpty() || record.PROJECT == issued[0]->record.PROJECT))
            issued.append(&one);
    }
    if (sample.small || issued.isEmpty()) return;
    recordEarlierDelivery(sample, issued);

    const QString folder = sample.set.localPath + "\\Delivery\\";
    files::createFolder(folder);
    const QStringList types = {".PDF", ".DXF", ".SVG"};
    for (int n = 0; n < 47; ++n) {
        const Planned& model = *structural[n % structural.size()];
        Drawing drawing = model.drawing;
        drawing.seed += n + 1;
        deliver(folder, drawing,
                {.DWGNO = QString("DS-%1-A").arg(8001 + n),
                 .TITLE = model.record.TITLE + QString(", shop drawing %1").arg(n + 1),
                 .EXT = types[n % types.size()],
                 .REVDESCRIPTION = "A",
                 .SHEETNO = "01",
                 .DRGTYPE = model.record.DRGTYPE});
    }
    // One that is registered already, one that is known by its name alone, and one that has no number.
    deliver(folder, issued.first()->drawing, issued.first()->record);
    files::write(folder + "DS-8100_01_B.PDF", drawFile(issued.last()->drawing, ".PDF"));
    files::writeLines(folder + "Cover note.TXT",
                      {contractor, "Our reference DS-0457", "Shop drawings for approval."});
}

const SampleShare share("delivery", addDelivery);

}  // namespace
