// Somebody stores in rows what no column is meant for (strange_rows.h), and a colleague presses everything
// that there is to press in his windows. STRANGE="" tells how long each took.

#include "support/strange_rows.h"
#include "program/windows/office_site.h"
#include "program/windows/walker.h"
#include "register/trays.h"
#include "support/new_seeds.h"

namespace {

/// Goes on with whatever is selected.
struct AnyDocument : Walker::Errand {
    AnyDocument() { clock.start(); }
    bool isSelected(const QString&) override { return true; }
    void renew() override {}
    void done(const QString& pressed) override {
        last = pressed.toStdString();
        const qint64 took = clock.restart();
        if (qEnvironmentVariableIsSet("STRANGE")) std::cerr << took << ' ' << last << '\n';
    }
    QElapsedTimer clock;
    std::string last;
};

void fillTrays() {
    for (int tray = 0; tray <= recentTray; ++tray)
        for (const char* number : {"BR-300-A", "BR-100-B", "BR-200-B"})
            desktopDb().execute("INSERT INTO [" + deskTable(tray) +
                                    "] ([DWGNO],[SHEETNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS])"
                                    " VALUES (?,'01','MAIN','BRIDGE',-1,-1,-1)",
                                {number});
}

/// Of each seed, other columns.
std::string spoilRows(quint64 seed) {
    constexpr int atOnce = 8, prime = 397;
    CloseAllConnections();
    CloseTesser();
    QList<strange_rows::Column> columns =
        strange_rows::columns(files::native(glb_strDataPath), {"BR-300-A", "01", "MAIN"});
    columns.removeIf([](const auto& one) { return one.file.contains(QRegularExpression("ARCHDB|SCANDB")); });
    life::Chance chance(seed);
    std::string told;
    for (quint64 one = seed * atOnce; one < (seed + 1) * atOnce; ++one) {
        const strange_rows::Column& column = columns[qsizetype(one * prime % quint64(columns.size()))];
        QStringList others;
        for (const strange_rows::Column& other : columns)
            if (other.file == column.file && other.table == column.table) others += other.name;
        const strange_rows::Change change = strange_rows::spoil(column, others, chance);
        if (strange_rows::run(change)) told += change.told() + '\n';
    }
    return told;
}

/// What he can't do or leave isn't looked at: rows may keep him from that.
void walkAmong(quint64 seed) {
    OfficeSite site{false};
    site.allowEverything();
    editTextsWith("true");
    files::createFolder("C:\\In");
    files::write("C:\\In\\Outside.TXT", "from outside");
    qputenv("HOME", QFile::encodeName(files::native("C:\\In")));
    fillTrays();
    const std::string rows = spoilRows(seed);
    AnyDocument errand;
    try {
        Walker person;
        person.logOn("MANAGER");
        person.fileToChoose = files::native("C:\\In\\Outside.TXT");
        person.folderToChoose = files::native("C:\\In");
        person.walk("rows", errand);
    } catch (const std::exception& failure) {
        const QString why = failure.what();
        EXPECT_FALSE(why.contains("vlmarkdesk hangs") || why.contains("vlmarkdesk crashed"))
            << "Seed " << seed << " after " << errand.last << '\n'
            << why.left(1000).toStdString() << '\n'
            << rows;
    }
    EXPECT_FALSE(QFile::exists(QFileInfo(files::driveFolder('C')).path() + "/ran")) << rows;
}

}  // namespace

TEST(StrangeRows, LetTheWindowsGoOn) {
    const FilesInMemory files;
    walkAmong(1);
}

TEST(NewLife, WalksAmongStrangeRows) {
    playNewSeeds(walkAmong);
}
