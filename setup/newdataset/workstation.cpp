#include "newdataset/workstation.h"

#include "platform/database/data_file.h"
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

void joinDataSet(const DataSet& set) {
    Databases databases(set);
    if (!files::folderExists(set.dataPath) || !isCurrent(databases))
        throw Failure("There is no data set of this version in " + set.centralPath +
                      (set.onServer() ? " and on that server" : "; one on a server needs --server"));
    createFolders(set);
    const QString own = set.localPath + '\\' + databaseFileName(LogicalDb::Desktop);
    if (!files::exists(own)) {
        database::createFile(own, database::Use::ThisMachine);
        databases.createTables("DESKTOP");
        for (const rows::Table& table : rows::readAll("start"))
            if (table.database == "DESKTOP") databases.insert("DESKTOP", table);
        findApplications(databases);
    }
    writeFirstLayout(set);
    const QVariant offered = databases.connection("DESKTOP").value(
        "SELECT count(*) FROM [DATASET2K] WHERE [NAME] = ? AND [DATAPATH] = ?", {set.name, set.dataPath});
    if (offered.toInt() == 0) offerDataSet(databases, set);
}
