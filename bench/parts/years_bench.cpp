#include "bench.h"
#include "config/state.h"
#include "desktop/search/personal.h"
#include "foundation/user.h"
#include "parts/where_used.h"
#include "platform/database/register.h"
#include "platform/files/files.h"
#include "register/state.h"
#include "register/trays.h"
#include "support/data_set.h"

// What asks for much that has gathered over the years, beside the one query that could answer it.

namespace {

const QString numbered =
    " WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < %1) SELECT ";

/// The same file, read by the bare library.
class BareFile {
public:
    explicit BareFile(database::Connection& ours) {
        sqlite3_open(QFile::encodeName(files::native(ours.source())).constData(), &m_database);
    }
    ~BareFile() { sqlite3_close(m_database); }

    void read(const QByteArray& statement, int rows) {
        Bare answer(m_database, statement);
        int read = 0;
        while (answer.step()) read += !answer.text(0).isEmpty();
        if (read != rows) throw std::runtime_error("the bare query found " + std::to_string(read));
    }

private:
    sqlite3* m_database = nullptr;
};

}  // namespace

BENCH("Where Used for a part in 10,000 lists", 15) {
    constexpr int lists = 10'000;
    TestDataSet data;
    auto& parts = data.databases.connection("PARTSDB");
    auto& documents = data.databases.connection("MAIN");
    parts.execute("INSERT INTO [PARTSLISTBL] ([Dwgno],[Sheetno],[PartNo])" + numbered.arg(lists - 1) +
                  "printf('L-%06d', i), '01', 'Q-1' FROM n");
    documents.execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[PARTNO],[PROJECT])" +
                      numbered.arg(lists - 1) + "printf('L-%06d', i), '01', 'P', 'BRIDGE' FROM n");
    BareFile bareParts(parts), bareDocuments(documents);
    glb_strUserName = "ENGINEER";
    return bench::ratio(
        [] {
            if (whereUsed("Q-1").size() != lists) throw std::runtime_error("lists were lost");
        },
        [&] {
            bareParts.read("SELECT [Dwgno],[Sheetno] FROM [PARTSLISTBL] WHERE [PartNo] = 'Q-1'", lists);
            bareDocuments.read("SELECT [DWGNO],[SHEETNO],[PARTNO] FROM [NEWMAIN] WHERE [DWGNO] LIKE 'L-%'",
                               lists);
        },
        3);
}

BENCH("The last 25 documents of a person with 30,000 log rows", 20) {
    TestDataSet data;
    auto& log = data.databases.connection("LOGDB");
    log.execute(
        "INSERT INTO [LOGTBL] ([DWGNO],[SHEETNO],[USER],[ETIME])" + numbered.arg(29'999) +
        "printf('L-%03d', i % 100), '01', 'ENGINEER', datetime('2020-01-01', i || ' minutes') FROM n");
    data.databases.connection("MAIN").execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[PROJECT])" +
                                              numbered.arg(99) +
                                              "printf('L-%03d', i), '01', 'BRIDGE' FROM n");
    BareFile bare(log);
    glb_strUserName = "ENGINEER";
    glb_IntCurrentDesktop = recentTray;
    return bench::ratio([] { (void)SearchLastUsedDocs(25); },
                        [&] {
                            bare.read(
                                "SELECT [DWGNO],[SHEETNO] FROM [LOGTBL] WHERE [USER] = 'ENGINEER' ORDER BY "
                                "[ETIME] DESC LIMIT 1000",
                                1000);
                        });
}
