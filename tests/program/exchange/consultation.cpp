#include "foundation/paths.h"
#include "foundation/status_line.h"
#include "program/exchange/two_offices.h"
#include "program/life/plots.h"
#include "register/read.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/outbound/copy_out.h"

namespace exchange {

namespace {

using Files = QMap<QString, QByteArray>;  ///< contents by name or path

struct Silent : StatusLine {
    void show(const QString&) override {}
    void progress(int, const QString&) override {}
};

QString namesIn(const Files& files) {
    return QStringList(files.keys()).join(", ");
}

void copyOut(const QList<DocRecord>& drawings, const QString& folder,
             const std::function<void()>& meanwhile) {
    OutboundTransmittal transmittal;
    transmittal.subCreateNewTransmittal();
    transmittal.addDocuments(drawings);
    transmittal.setTo("[PARLEY_FOLDER=" + folder + ']');
    transmittal.setMessage("For your comments");
    meanwhile();
    Silent line;
    subCopyFilesToFolder(transmittal, line);
}

/// The drawings of an office, and what people have drawn beside them.
Files present(TwoOffices& offices) {
    Files files;
    for (const DocRecord& one : offices.ownDrawings())
        for (const QString& file : {one.DWGFILE, one.FILEDESC + ".XCM"})
            if (files::exists(file)) files[file] = files::read(file);
    return files;
}

QString compare(const Files& before) {
    QString fault;
    for (const auto& [file, content] : before.asKeyValueRange())
        if (file.endsWith(".XCM") ? !remarksIn(file).contains(remarksIn(content))
                                  : !files::exists(file) || files::read(file) != content)
            fault += file + " isn't what it was before the consultation came back\n";
    return fault;
}

}  // namespace

QString consultation(TwoOffices& offices, const std::function<void()>& meanwhile) {
    QList<DocRecord> drawings = offices.ownDrawings();
    drawings.removeIf([&](const DocRecord&) { return offices.chance.oneIn(2); });
    if (drawings.isEmpty()) return {};
    const QString folder = "C:\\Out\\" + offices.newLine() + '\\';
    copyOut(drawings, folder, meanwhile);

    QString fault;
    Files expected, has;
    QMap<QString, QSet<QString>> remarks;  // by the sheets without their revisions
    for (const DocRecord& one : drawings)
        if (const auto now = findDocument(one.DWGNO, one.SHEETNO, "MAIN")) {
            const QString name = now->DRGNO + now->EXT;
            expected[name] = files::read(now->DWGFILE);
            if (!offices.chance.oneIn(2)) continue;
            const QString file = folder + now->DRGNO + ".XCM";
            offices.drawRemark(file);
            remarks[drawingOf(one)] += remarksIn(file);
            if (now->EXT == ".DWG" && offices.chance.oneIn(2))  // and on a print
                files::write(folder + now->DRGNO + ".PDF",
                             life::withRemarks(life::asPlotted(expected[name])));
        }
    for (const QString& name : files::list(folder))
        if (expected.contains(name) || !(name.endsWith(".XCM") || name.endsWith(".PDF")))
            has[name] = files::read(folder + name);
    offices.say("gives " + namesIn(has) + " to a consultant");
    if (has != expected) return "The folder has " + namesIn(has) + ", not " + namesIn(expected) + '\n';
    if (has.isEmpty()) return {};  // all of them have been replaced meanwhile
    QStringList writtenOn;         // by who has no program for markups
    for (const QString& name : expected.keys())
        if (offices.chance.oneIn(3)) {
            files::write(folder + name, expected[name] + " and remarks");
            writtenOn += name;
        }
    meanwhile();
    const Files before = present(offices);
    Delivery delivery;
    delivery.addToApplication(drawings.first());
    delivery.receiveConsultation(folder.chopped(1));
    const auto [imported, failed] = delivery.RunImport();
    offices.say(QString("%1 came back, %2 failed").arg(imported).arg(failed));
    fault = compare(before);
    for (const QString& name : writtenOn)
        if (!offices.isLeftOut(name)) fault += "Nobody was told of the remarks in " + name + '\n';
    for (const DocRecord& one : offices.ownDrawings())
        if (statusOf(one) != Status::IssuedUnderChange &&
            !remarksIn(one.FILEDESC + ".XCM").contains(remarks.value(drawingOf(one))))
            fault += "The consultant's remarks on " + one.DWGNO + " haven't arrived\n";
    return fault;
}

}  // namespace exchange
