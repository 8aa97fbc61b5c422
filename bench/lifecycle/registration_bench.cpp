#include <QElapsedTimer>

#include "bench.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/import/check.h"
#include "platform/files/files.h"
#include "support/data_set.h"

namespace {

/// Milliseconds for checking and registering 1,000 files. One data set is open at a time, so the two
/// registers can't take turns.
double registerInto(int rows) {
    TestDataSet data;
    LoadUserProfile("MANAGER");
    glb_ServerSettings.RealNames = true;
    database::Connection& main = data.databases.connection("MAIN");
    main.execute("DELETE FROM [NEWMAIN]");
    if (rows > 0)
        main.execute(
            "INSERT INTO [NEWMAIN] "
            "([DWGNO],[SHEETNO],[REVDESCRIPTION],[TITLE],[ISSUE],[PROJECT],[DRGNO],[FILEDESC]) "
            "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < " +
            QString::number(rows) +
            ") "
            "SELECT printf('P-%06d-B', i), '01', 'B', 'Pump house ' || i, 'ISSUED', 'PROJECT ' || (i % 300), "
            "printf('P-%06d_01_B', i), printf('X:\\Projects\\P-%06d_01_B', i) FROM n");
    const QString file = "C:\\Incoming.PDF";
    files::write(file, QByteArray(20'000, 'x'));

    QElapsedTimer timer;
    timer.start();
    for (int n = 0; n < 1000; ++n) {
        DocRecord record{.DWGNO = QString("P-%1N-A").arg(n * 500, 6, 10, QChar('0')),
                         .TITLE = "Incoming",
                         .EXT = ".PDF",
                         .ISSUE = "REGISTERED",
                         .REVDESCRIPTION = "A",
                         .SHEETNO = "01",
                         .PROJECT = "BRIDGE",
                         .SEEDFILE = file};
        if (subCheckImportStatus(record).value().isConflict() || !subRegisterDoc(record))
            throw std::runtime_error("a file was not registered");
    }
    return double(timer.elapsed());
}

}  // namespace

BENCH("Registering 1,000 files into a register of 500,000 rows, against an empty one", 1.3) {
    return registerInto(500'000) / registerInto(0);
}
