#include "newdataset/workstation.h"

#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/failure.h"

void writeFirstLayout(const DataSet& set) {
    const auto write = [&](const QString& name, const QStringList& lines) {
        const QString file = set.localPath + '\\' + name;
        if (!files::exists(file)) files::writeLines(file, lines);
    };
    // The desktop's place is left to the program (four zeros); the panes' shares follow.
    write("SCREEN.DAT", {"0", "0", "0", "0", "0.4", "0.64", "0.6", "0.64", "0.36"});
    // Left, top, width and height in twips, and whether Document Info is shown. The window is fitted to the
    // screen, and so fills any.
    write("Vm2kView.cfg", {"Vellumark - Viewer Settings", "0", "0", "60000", "45000", "False"});
}

void requireDataSet(Databases& databases, const DataSet& set) {
    const auto there = [&] {
        if (!files::exists(set.dataPath + '\\' + databaseFileName(LogicalDb::Main))) return false;
        database::Connection& main = databases.connection("CRVDB");
        const QStringList tables = main.catalogue().tables();
        for (const char* table : {"NAMESTBL", "NEWMAIN", "PROJECTBL"})
            if (!tables.contains(table, Qt::CaseInsensitive)) return false;
        // Its manager comes last: without one it was never made whole.
        return main.value("SELECT count(*) FROM [NAMESTBL]").toInt() > 0;
    };
    if (!there())
        throw Failure("There is no data set in " + set.centralPath +
                      (set.onServer() ? " and on that server" : "; one on a server needs --server"));
}

void joinDataSet(Databases& databases, const DataSet& set) {
    writeFirstLayout(set);
    const QVariant offered = databases.connection("DESKTOP").value(
        "SELECT count(*) FROM [DATASET2K] WHERE [NAME] = ? AND [DATAPATH] = ?", {set.name, set.dataPath});
    if (offered.toInt() == 0) offerDataSet(databases, set);
}
