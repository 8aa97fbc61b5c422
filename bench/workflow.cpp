#include "bench.h"
#include "foundation/user.h"
#include "platform/database/register.h"
#include "support/data_set.h"
#include "workflow/lists.h"
#include "workflow/start.h"

namespace {

/// Every note has a document of its own; one in a hundred still waits for one of 50 people.
const QString filling =
    "INSERT INTO [WORKFLOWDOCS] ([DocId],[Type],[Complete],[Rejected],[TesserEnabled],[Waiting],[Document]) "
    "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 99999) "
    "SELECT 'IN' || i, 'ISN', -(i % 100 > 0), 0, 0, iif(i % 100, ' ', 'USER' || (i / 100 % 50) || ' '), "
    "printf('P-%06d,01,MAIN', i) FROM n";

/// The same notes in the data set and in a file that the bare library reads.
class ManyNotes {
public:
    ManyNotes() {
        m_data.databases.connection("MAIN").execute(filling);
        sqlite3_open(qPrintable(m_folder.filePath("notes.db")), &m_bare);
        const QString statements =
            "CREATE TABLE [WORKFLOWDOCS] ([DocId],[Type],[Complete],[Rejected],[TesserEnabled],"
            "[Waiting] TEXT COLLATE NOCASE,[Document],[LastAction]);"
            "CREATE INDEX [WAITING] ON [WORKFLOWDOCS] ([Waiting]);" +
            filling;
        if (sqlite3_exec(m_bare, qPrintable(statements), nullptr, nullptr, nullptr) != SQLITE_OK)
            throw std::runtime_error(sqlite3_errmsg(m_bare));
    }
    ~ManyNotes() { sqlite3_close(m_bare); }

    void read(const char* statement) {
        qsizetype size = 0;
        Bare rows(m_bare, statement);
        while (rows.step())
            for (int column = 0; column < sqlite3_column_count(rows.get()); ++column)
                size += rows.text(column).size();
        if (size == 0) throw std::runtime_error("nothing was read");
    }

private:
    TestDataSet m_data;
    QTemporaryDir m_folder;
    sqlite3* m_bare = nullptr;
};

}  // namespace

BENCH("The issue gate among 100,000 workflow notes", 2) {
    ManyNotes notes;
    const DocRecord document{
        .DWGNO = "P-054321", .ISSUE = "IN-WORKFLOW", .SHEETNO = "01", .DBSOURCE = "MAIN"};
    return bench::ratio(
        [&] {
            if (!ReturnActiveWorkFlow(document, workflow::issueNote).approved())
                throw std::runtime_error("the approval was not found");
        },
        [&] { notes.read("SELECT * FROM [WORKFLOWDOCS] WHERE [Document] LIKE '%P-054321,01,MAIN%'"); });
}

BENCH("Whether any of 100,000 workflow notes waits for a user or his groups", 2) {
    ManyNotes notes;
    glb_UserGroups = QStringList{"DESIGN", "USER7"};
    constexpr int times = 200;
    return bench::ratio(
        [] {
            for (int i = 0; i < times; ++i)
                if (!CheckWorkflowWaiting("ENGINEER")) throw std::runtime_error("nothing waits");
        },
        [&] {
            for (int i = 0; i < times; ++i)
                notes.read(
                    "SELECT [Waiting] FROM [WORKFLOWDOCS] WHERE [Waiting] IN ('ENGINEER ','DESIGN ','USER7 "
                    "')");
        });
}
