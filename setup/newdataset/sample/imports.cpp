// A folder of files as they come from other offices, to be dropped on the desk.

#include "newdataset/sample/share.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"

namespace {

void writeDrawing(const QString& path, Drawing drawing, const QString& number, const QString& legend) {
    drawing.title.number = number + '-' + legend;
    drawing.title.revision = legend;
    ++drawing.seed;
    files::write(path, drawFile(drawing, path.right(4)));
}

void addImports(const Sample& sample) {
    const auto issued = std::ranges::find_if(sample.documents, [](const Planned& one) {
        const DocRecord& record = one.record;
        return one.current && record.ISSUE == u"ISSUED" && record.DRAWINGREGISTER == u"ARCHITECTURAL" &&
               record.EXT == u".PDF";
    });
    if (sample.small || issued == sample.documents.end()) return;
    const DocRecord& record = issued->record;
    const QString folder = sample.set.localPath + "\\To Import\\", code = record.DWGNO.section('-', 0, 0);
    files::createFolder(folder);
    files::writeLines(sample.set.centralPath + "\\EDITDWG.CFG", {});
    files::writeLines(folder + "VM-DEFAULT.DAT", {"Vellumark Title File", "PROJECT", record.PROJECT,
                                                  "REGISTER", record.DRAWINGREGISTER});

    // One that is known by its name, one with a side file, and the next revision of a registered one.
    writeDrawing(folder + code + "-7001_01_A.PDF", issued->drawing, code + "-7001", "A");
    writeDrawing(folder + "Kiosk.SVG", issued->drawing, code + "-7002", "A");
    files::writeLines(folder + "Kiosk.V_I",
                      {"Vellumark Title File", "DWGNO", code + "-7002-A", "SHEETNO", "01", "REVD", "A",
                       "TITLE", "Kiosk, plan", "DRGTYPE", "Plan", "EXT", ".SVG"});
    const QString stem = record.DWGNO.section('-', 0, -2),
                  next = QChar(record.REVDESCRIPTION.front().unicode() + 1);
    writeDrawing(folder + stem + '_' + record.SHEETNO + '_' + next + ".PDF", issued->drawing, stem, next);
}

const SampleShare share("imports", addImports);

}  // namespace
