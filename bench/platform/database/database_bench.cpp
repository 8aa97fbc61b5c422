#include <malloc.h>

#include "bench.h"
#include "platform/database/data_file.h"
#include "platform/database/record_set.h"
#include "platform/database/register.h"

using namespace database;

namespace {

constexpr char tenColumns[] =
    "SELECT [DWGNO], [SHEETNO], [TITLE], [PROJECT], [DRAWNBY], [APPROVED], [ISSUE], [REV], [ARCHIVE], [DATE] "
    "FROM [NEWMAIN] WHERE rowid <= 100000";

/// Both sides count what they read, so that none can leave a part of it out.
void expectSame(qsizetype one, qsizetype other) {
    if (one != other || one == 0) throw std::runtime_error("the two did not do the same work");
}

}  // namespace

BENCH("Database file: reading 100,000 rows of ten columns", 1.5) {
    qsizetype ours = 0, bare = 0;
    Connection connection(Kind::File);
    connection.open(Register::get().path());
    const double ratio = bench::ratio(
        [&] {
            ours = 0;
            Reader rows = connection.read(tenColumns);
            while (rows.next()) {
                for (const QStringView name :
                     {u"DWGNO", u"SHEETNO", u"TITLE", u"PROJECT", u"DRAWNBY", u"APPROVED", u"ISSUE"})
                    ours += rows.text(name).size();
                ours += rows.integer(u"REV") + rows.boolean(u"ARCHIVE") + rows.date(u"DATE").date().day();
            }
        },
        [&] {
            bare = 0;
            Bare rows(Register::get().bare(), tenColumns);
            while (rows.step()) {
                for (int column = 0; column < 7; ++column) bare += rows.text(column).size();
                bare += sqlite3_column_int64(rows.get(), 7) + (sqlite3_column_int(rows.get(), 8) != 0) +
                        QDateTime::fromString(rows.text(9), Qt::ISODate).date().day();
            }
        });
    expectSame(ours, bare);
    return ratio;
}

BENCH("Database file: 10,000 look-ups, each borrowing the connection", 2) {
    constexpr int lookUps = 10'000;
    const auto number = [](int i) { return Register::number(int((i * 7919LL) % Register::rows)); };
    qsizetype ours = 0, bare = 0;
    Connection connection(Kind::File);
    Bare statement(Register::get().bare(),
                   "SELECT [TITLE], [PROJECT], [REV] FROM [NEWMAIN] WHERE [DWGNO] = ? AND [SHEETNO] = ?");
    const double ratio = bench::ratio(
        [&] {
            ours = 0;
            for (int i = 0; i < lookUps; ++i) {
                connection.open(Register::get().path());
                {
                    Reader row = connection.read(
                        "SELECT [TITLE], [PROJECT], [REV] FROM [NEWMAIN] WHERE [DWGNO] = ? AND [SHEETNO] = ?",
                        {number(i), "1"});
                    if (row.next())
                        ours += row.text(u"TITLE").size() + row.text(u"PROJECT").size() + row.integer(u"REV");
                }
                connection.close();
            }
        },
        [&] {
            bare = 0;
            for (int i = 0; i < lookUps; ++i) {
                statement.bind(1, number(i));
                statement.bind(2, "1");
                if (statement.step())
                    bare += statement.text(0).size() + statement.text(1).size() +
                            sqlite3_column_int64(statement.get(), 2);
                statement.reset();
            }
        });
    expectSame(ours, bare);
    return ratio;
}

// As documents are saved: the row is looked up, every column is set, and the row is on the disk before the
// next one begins.
BENCH("Database file: saving 1,000 document rows, each durable", 1.3) {
    constexpr int turns = 1000, rows = 1;
    int ourRow = 0, bareRow = 0, round = 0;
    Connection connection(Kind::File);
    connection.open(Register::get().path());
    sqlite3* database = Register::get().bare();
    Bare find(database, "SELECT rowid, * FROM [NEWMAIN] WHERE [DWGNO] = ? AND [SHEETNO] = ?");
    const QStringList names = Register::texts();
    Bare save(database,
              ("UPDATE [NEWMAIN] SET [" + names.join("] = ?, [") + "] = ? WHERE rowid = ?").toUtf8());
    const auto value = [&](const QString& name) { return name + QString::number(round); };
    return bench::ratio(
        [&] {
            ++round;
            for (int i = 0; i < rows; ++i) {
                RecordSet record(connection, "NEWMAIN", "[DWGNO] = ? AND [SHEETNO] = ?",
                                 {Register::number(ourRow++), "1"});
                for (const QString& name : names) record.set(name, value(name));
                record.update();
            }
        },
        [&] {
            ++round;
            for (int i = 0; i < rows; ++i) {
                find.bind(1, Register::number(bareRow++));
                find.bind(2, "1");
                find.step();
                const qint64 key = sqlite3_column_int64(find.get(), 0);
                find.reset();
                int at = 0;
                for (const QString& name : names) save.bind(++at, value(name));
                sqlite3_bind_int64(save.get(), at + 1, key);
                save.step();
                save.reset();
            }
        },
        turns);
}

#ifdef __GLIBC__
BENCH("Database file: memory for reading 500,000 rows against 5,000", 1.1) {
    Connection connection(Kind::File);
    connection.open(Register::get().path());
    const auto most = [&](int count) {
        releaseFiles();
        const size_t before = mallinfo2().uordblks;
        size_t highest = 0;
        Reader rows = connection.read("SELECT * FROM [NEWMAIN] WHERE rowid <= ?", {count});
        for (int i = 0; rows.next(); ++i)
            if (i % 1000 == 0) highest = std::max(highest, mallinfo2().uordblks);
        return double(highest) - double(before);
    };
    (void)most(Register::rows);  // fills the library's page cache, which has a fixed size
    const double few = most(5'000);
    return (most(Register::rows) + 1e5) / (few + 1e5);
}
#endif
