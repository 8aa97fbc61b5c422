#include <QCoreApplication>
#include <QElapsedTimer>
#include <QFile>

#include "bench.h"
#include "config/settings.h"
#include "desktop/search/search.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "foundation/connections.h"
#include "platform/ask/ask.h"
#include "platform/database/register.h"
#include "platform/files/files.h"
#include "support/data_set.h"

namespace {

/// Wants all that was found.
class TakesAll : public ask::Person {
public:
    TakesAll() { ask::answeredBy(this); }
    ~TakesAll() override { ask::answeredBy(nullptr); }
    ask::Answer message(const ask::Message& message) override {
        return message.buttons == ask::Buttons::Ok ? ask::Answer::Ok : ask::Answer::No;
    }
    std::optional<QString> input(const ask::Input&) override { return {}; }
    QStringList files(const ask::FileChoice&) override { return {}; }
};

/// The desktop of an engineer, on a register of 500,000 documents.
class LargeRegister {
public:
    LargeRegister() {
        database::Connection& main = m_data.databases.connection("MAIN");
        main.execute("DELETE FROM [NEWMAIN]");
        main.execute(
            "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[REVDESCRIPTION],[TITLE],[ISSUE],[PROJECT],[DRGTYPE],"
            "[DATE],[APP],[EXT],[USE],[ONLINE],[DRGNO],[FILEDESC]) "
            "WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < 499999) "
            "SELECT printf('P-%05d-%02d', i / 50, i % 50), '01', 'B', 'General arrangement of ' || "
            "CASE i % 500 WHEN 7 THEN 'weir' ELSE 'pump house' END || ' number ' || (i % 5000), 'ISSUED', "
            "'PROJECT ' || (i / 1700), 'Plan', date('2001-01-01', (i / 60) || ' days') || ' 08:30:00', "
            "'PDF', "
            "'.PDF', 'NO', 'ONLINE', printf('D%06d', i), printf('X:\\Documents\\D%06d', i) FROM n");
        LoadUserProfile("ENGINEER");
        LoadUserSettings("ENGINEER");
        m_desktop.open();
    }
    ~LargeRegister() {
        m_desktop.unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_UserDeskSettings = {};
    }

    /// From the press of the button to the rows on the desk.
    void search(const Condition& wanted, int documents) {
        m_desktop.context().search([&] { return SQLSearchByADO("MAIN", wanted); });
        QCoreApplication::processEvents();
        const DeskGrid& grid = m_desktop.desk().grid();
        if (grid.rowCount() - grid.firstRow() != documents) throw std::runtime_error("documents were lost");
    }

private:
    TestDataSet m_data;
    TakesAll m_person;
    Folfound& m_desktop = Form::of<Folfound>();
};

}  // namespace

BENCH("Search: 1,000 of 500,000 documents by a word in the title, against the bare statement", 2) {
    LargeRegister desktop;
    sqlite3* file = nullptr;
    sqlite3_open(QFile::encodeName(files::native(databaseFile(LogicalDb::Main))).constData(), &file);
    const double ratio =
        bench::ratio([&] { desktop.search(columnContains("TITLE", "weir"), 1000); },
                     [&] {
                         Bare row(file,
                                  "SELECT [DWGNO],[SHEETNO],[PARTNO],[PROJECT] FROM [NEWMAIN] WHERE [TITLE] "
                                  "LIKE '%weir%'");
                         QStringList found;
                         while (row.step())
                             for (int column = 0; column < 4; ++column) found.append(row.text(column));
                         if (found.size() != 4000) throw std::runtime_error("the two did not find the same");
                     });
    sqlite3_close(file);
    return ratio;
}

BENCH("Search: 50 of 500,000 documents by the start of the number, in parts of 100 ms", 1) {
    LargeRegister desktop;
    QElapsedTimer time;
    time.start();
    constexpr int turns = 20;
    for (int i = 0; i < turns; ++i)
        desktop.search(columnBeginsWith("DWGNO", QString("P-%1").arg(5000 + i, 5, 10, QChar('0'))), 50);
    return double(time.elapsed()) / turns / 100;
}
