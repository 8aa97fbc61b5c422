// The sample's plant: the items of the pumping station, on its flow diagrams. Some are always overdue.

#include "newdataset/sample/share.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"

namespace {

struct Code {
    QString code;
    int weeks;
    QStringList steps;
};

const QList<Code> codes = {
    {"VIS",
     4,
     {"Look for leaks, rust and loose fixings.", "Listen for unusual noise.",
      "Check that labels can be read."}},
    {"PMP",
     26,
     {"Isolate the pump and lock off its starter.", "Close the suction and delivery valves.",
      "Drain the casing.", "Check the oil in the seal chamber; renew it if cloudy.",
      "Clear the impeller of rags.", "Measure the gap at the wear ring.", "Grease both bearings.",
      "Check the coupling's alignment.", "Open the valves and vent the casing.",
      "Run for ten minutes; note current and pressure.", "Feel the bearings for heat.",
      "Return the pump to automatic."}},
    {"ELE", 52, {"Isolate and prove dead.", "Measure the insulation resistance.", "Tighten all terminals."}},
    {"VLV", 13, {"Work the valve over its whole travel.", "Grease the spindle.", "Check the gland."}},
    {"CAL",
     26,
     {"Compare with the reference at zero, half and full scale.", "Adjust, and note the readings."}},
    {"LFT", 52, {"Examine hook, chain and brake.", "Lift the test load.", "Renew the tag."}}};

struct Kind {
    QString description, size, setting, supplier;
    bool critical;
    QStringList codes;
};

const QList<Kind> kinds = {{"Duty pump", "150 mm", "", "Calder Pumps", true, {"VIS", "PMP", "ELE"}},
                           {"Standby pump", "150 mm", "", "Calder Pumps", true, {"PMP", "ELE"}},
                           {"Sluice valve", "200 mm", "", "Renn & Sons", false, {"VLV"}},
                           {"Relief valve", "50 mm", "6 bar", "Renn & Sons", true, {"VLV", "CAL"}},
                           {"Flow meter", "200 mm", "", "Osterflow", false, {"CAL"}},
                           {"Level switch", "N/A", "2.4 m", "Wick Control", false, {}},
                           {"Chain hoist", "1 t", "", "Tarn Lifting", false, {"LFT"}}};

const std::pair<const char*, const char*> systems[] = {
    {"foul water", "NP-FW"}, {"storm water", "NP-SW"}, {"sludge", "NP-SL"}};

QDateTime inDays(int days) {
    return clocks::now().date().addDays(days).startOfDay();
}

DocRecord flowDiagram(const Sample& sample, const QString& system) {
    for (const Planned& document : sample.documents)
        if (document.current && document.record.DBSOURCE == "MAIN" &&
            document.record.TITLE.contains(system + " flow diagram"))
            return document.record;
    return {};
}

/// Gives the days since the last inspection.
int addHistory(Databases& databases, int number, const QString& blma, const Code& code) {
    const int interval = code.weeks * 7;
    const int since = number % 4 == 1 && code.weeks < 52 ? interval + 2 * number : 1 + number * 37 % interval;
    for (int earlier = 2; earlier >= 0; --earlier) {
        const bool failed = earlier == 1 && number % 3 == 1;
        databases.insert(
            "PLINTHDB", "HISTORY", {"ITEM", "Code", "BLMA", "I_Date", "Name", "pass", "Comment"},
            {QString::number(number), code.code, blma, inDays(-since - earlier * interval), "PLANT",
             failed ? "N" : "Y", failed ? "Weeping at a joint; gasket renewed" : "In order"});
    }
    return since;
}

void addItem(Databases& databases, int number, const Kind& kind, const QString& system, const QString& blma,
             const DocRecord& drawing) {
    QStringList columns = {"ITEM", "DESC", "BLMA", "Size", "Set",    "Supp",  "Serial", "Spec",
                           "Rec",  "Inst", "Insp", "Crit", "Detail", "Dwgno", "Sheetno"};
    database::Values row = {
        QString::number(number),
        QString(kind.description + ", " + system),
        blma,
        kind.size,
        kind.setting,
        kind.supplier,
        QString(kind.supplier.left(2).toUpper() + QString::number(40000 + number * 613)),
        "S1",
        inDays(-1260),
        inDays(-1200 + number),
        !kind.codes.isEmpty(),
        kind.critical ? "Y" : "N",
        kind.critical ? "Tell the control room before isolating.\r\nSpares are in store 2." : "N/A",
        drawing.DWGNO,
        drawing.SHEETNO};
    for (const Code& code : codes) {
        const qsizetype slot = kind.codes.indexOf(code.code) + 1;
        if (slot == 0) continue;
        const int since = addHistory(databases, number, blma, code);
        for (const QString column : {"Code", "Freq", "Next", "Last"})
            columns.append(column + QString::number(slot));
        row +=
            database::Values{code.code, double(code.weeks), inDays(code.weeks * 7 - since), inDays(-since)};
    }
    databases.insert("PLINTHDB", "EQUIPMENT", columns, row);
}

void fill(const Sample& sample) {
    files::write(sample.set.centralPath + "\\PLINTH.DAT", {});
    for (const Code& code : codes)
        sample.databases.insert("PLINTHDB", "INSPECT", {"CODE", "DESC", "FREQ"},
                                {code.code, code.steps.join("\r\n"), double(code.weeks)});
    int number = 0;
    for (const auto& [system, area] : systems) {
        const DocRecord drawing = flowDiagram(sample, system);
        int place = 100;
        for (const Kind& kind : kinds)
            addItem(sample.databases, ++number, kind, system, QString("%1-%2").arg(area).arg(++place),
                    drawing);
    }
}

const SampleShare share("maintenance", fill);

}  // namespace
