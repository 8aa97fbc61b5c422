// The sample's parts lists: a pump set holds pumps and valves, and a pump its spares, each on its own
// drawing.

#include "newdataset/sample/share.h"
#include "platform/files/lines.h"

namespace {

struct Item {
    const char *label, *partNo;
    int quantity;
};

const QMap<QString, QList<Item>> listsByPart = {
    {"PA-200", {{"1", "PB-201", 2}, {"2", "SB-101", 2}, {"3", "SB-110", 2}, {"4", "PP-250", 14}}},
    {"PB-201", {{"1", "PB-210", 1}, {"2", "PB-211", 2}, {"3", "BP-302", 1}}},
    {"BP-301", {{"1", "FX-501", 6}, {"2", "FX-502", 6}, {"3", "FX-503", 12}}},
    {"BP-302", {{"1", "FX-510", 4}, {"2", "FX-503", 4}}},
    {"FD-402", {{"1", "BP-302", 1}, {"ND", "FX-510", 2}}}};

/// Extracting it changes one quantity, adds a valve and asks for a part that the catalogue lacks.
const QStringList drawnList = {R"("1","PB-201",2)",  R"("2","SB-101",4)", R"("3","SB-110",2)",
                               R"("4","PP-250",14)", R"("5","SB-102",1)", R"("6","LS-601",2)"};

void addList(Databases& databases, const DocRecord& document, const QString& partNo) {
    for (const Item& item : listsByPart.value(partNo))
        databases.insert(document.DBSOURCE == "ARCH" ? "ARCHDB" : "PARTSDB", "PARTSLISTBL",
                         {"Dwgno", "Sheetno", "Dwlabel", "PartNo", "Quantity"},
                         {document.DWGNO, document.SHEETNO, item.label, item.partNo, item.quantity});
}

const Planned* pumpSetDrawing(const QList<Planned>& documents) {
    for (const Planned& document : documents)
        if (const DocRecord& record = document.record; document.current && record.DBSOURCE == "MAIN" &&
                                                       document.drawing.look == "pipes" &&
                                                       record.PARTNO.isEmpty())
            return &document;
    return nullptr;
}

void fill(const Sample& sample) {
    Databases& databases = sample.databases;
    for (const Planned& document : sample.documents)
        addList(databases, document.record, document.record.PARTNO);
    databases.connection("CRVDB").execute(
        "UPDATE " + databases.table("CRVDB", "USERSETTINGS") +
        " SET [PartsDeep] = 3, [defaultpartslist] = 'COSTED' WHERE [USERNAME] = 'MANAGER'");

    const Planned* top = pumpSetDrawing(sample.documents);
    if (!top) return;
    const DocRecord& drawing = top->record;
    databases.connection("CRVDB").execute("UPDATE " + databases.table("CRVDB", "NEWMAIN") +
                                              " SET [PARTNO] = 'PA-200' WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                                          {drawing.DWGNO, drawing.SHEETNO});
    addList(databases, drawing, "PA-200");
    files::writeLines(drawing.FILEDESC + ".PLO", drawnList);
}

const SampleShare share("parts", fill);

}  // namespace
