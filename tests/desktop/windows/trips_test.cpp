#include <QFileInfo>
#include <QTimer>

#include "desktop/search/personal.h"
#include "desktop/search/search.h"
#include "desktop/windows/detail_panel.h"
#include "desktop/windows/information_panel.h"
#include "foundation/please_wait.h"
#include "parts/where_used.h"
#include "platform/files/files.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "startup/start.h"
#include "support/both_kinds.h"
#include "support/desktop.h"
#include "support/trips_made.h"

namespace {

/// The desktop of an office of a hundred people, whose database server and share lie at the other end of a
/// long line.
class FarFromServer : public DesktopTest {
protected:
    FarFromServer() {
        for (int each = 1; each <= 100; ++each)
            execute("INSERT INTO [NAMESTBL] ([NAME],[USERTYPE],[REDLINEEXT]) VALUES (?, 'VMUSER', ?)",
                    {QString("PERSON%1").arg(each), extensionOf(each)});
    }
    ~FarFromServer() override { glb_blnTesser = false; }

    /// The look for mail comes at its own times: it doesn't count.
    static Folfound& openDesktop() {
        Folfound& window = DesktopTest::openDesktop();
        window.findChild<QTimer*>("mailtimer")->stop();
        return window;
    }
    static QString extensionOf(int each) { return QString(".%1").arg(each, 3, 10, QChar('0')); }
    static void execute(const QString& statement, const database::Values& values = {}) {
        openedConnectionTo(LogicalDb::Main).execute(statement, values);
    }
    static void click(const DocKey& document) {
        DeskGrid& grid = Form::of<Folfound>().desk().grid();
        const int row = grid.rowsOf(document).value(0, -1);
        ASSERT_GE(row, 0) << document.DWGNO.toStdString();
        grid.setCurrentRow(row);
        Q_EMIT grid.cellClicked(row, DeskColumns::Configured);
        waits::until([] { return glb_intViewStatus != 0; }, std::chrono::seconds(10));
        ASSERT_TRUE(CurrentDocument::is(document));
    }
    /// How often each file of the share was asked for that isn't there.
    static QHash<QString, int> missing(const TripsMade& trips) {
        QHash<QString, int> times;
        for (const QString& path : trips.of(trips::Kind::File))
            if (path.startsWith(files::native(glb_strCentralPath)) && !QFileInfo::exists(path)) ++times[path];
        return times;
    }
    static QStringList textsOfFirstRow() {
        const DeskGrid& grid = Form::of<Folfound>().desk().grid();
        QStringList texts;
        for (int column = 0; column < grid.columnCount(); ++column)
            texts.append(grid.text(grid.firstRow(), column));
        return texts;
    }
    static int rows() {
        const DeskGrid& grid = Form::of<Folfound>().desk().grid();
        return grid.lastRow() - grid.firstRow() + 1;
    }

    MovedToServer server{data};
};

/// A person who logs on as soon as he is asked. What happened before doesn't count.
class LogsOn : public LogOnWindow {
public:
    explicit LogsOn(TripsMade& trips) : m_trips(trips) {}
    End ask(const QString&, const QString&) override {
        m_trips.beginAgain();
        return logOnWith("MANAGER", "manager") ? End::LoggedOn : End::Left;
    }
    void close() override {}

private:
    TripsMade& m_trips;
};

/// Nobody waits for its end.
class ShownOnce : public Desktop {
public:
    void show(const QString& reference) override { provided<Desktop>()->show(reference); }
    [[nodiscard]] bool isOpen() const override { return false; }
};

TEST_F(FarFromServer, LogsOnInFewTrips) {
    DataSet set = data.set;
    set.server = server.source();
    chooseDataSet(set);
    TripsMade trips;
    LogsOn logOn(trips);
    ShownOnce desktop;
    Main({.logOn = logOn,
          .desktop = &desktop,
          .sessions = provided<EditSessions>(),
          .submissions = provided<Submissions>()},
         {});
    ASSERT_TRUE(Form::loaded<Folfound>());
    EXPECT_LE(trips.toServer(), 18) << trips;
    for (const auto& [path, times] : missing(trips).asKeyValueRange())
        EXPECT_EQ(times, 1) << path.toStdString();
}

TEST_F(FarFromServer, SelectsADocumentInFewTrips) {
    const DocKey deck{"BR-100-B", "01", "MAIN"}, parapet{"BR-200-B", "01", "MAIN"};
    const QString file = ReadRdb(deck.DWGNO, deck.SHEETNO, "MAIN")->FILEDESC;
    for (const DocKey& one : {deck, parapet})
        QImage(40, 30, QImage::Format_RGB32)
            .save(files::native(ReadRdb(one.DWGNO, one.SHEETNO, "MAIN")->DWGFILE), "PNG");
    files::write(file + extensionOf(50), "Markup");
    const QString folder = files::native(file.left(file.lastIndexOf('\\')));
    for (int i = 0; i < 20'000; ++i) QFile(folder + QString("/D%1.PDF").arg(i)).open(QFile::WriteOnly);

    execute("UPDATE [NAMESTBL] SET [SecViewMarkup] = -1, [SecViewPart] = -1, [SecViewPartL] = -1");
    glb_blnTesser = true;
    glb_ServerSettings.WORKFLOW = glb_ServerSettings.PartsEnabled = true;
    Folfound& window = openDesktop();
    selectDocument(parapet.DWGNO);
    selectDocument(deck.DWGNO);
    glb_UserDeskSettings.AutoView = true;
    window.information().tabs().setCurrent(InformationPanel::Details);
    TabStrip& details = window.detail().tabs();
    ASSERT_TRUE(details.offered(DetailPanel::PartsList));
    TripsMade trips;
    for (int tab = 0; tab < details.count(); ++tab) {
        if (!details.offered(tab)) continue;
        details.setCurrent(tab);
        click(parapet);
        trips.beginAgain();
        click(deck);
        EXPECT_LE(trips.toServer(), tab == DetailPanel::PartsList ? 7 : 6) << tab << trips;
        EXPECT_LE(missing(trips).size(), 3) << tab << trips;
        EXPECT_LE(trips.of(trips::Kind::Folder).size(), 1) << tab << trips;
    }

    // Where projects and documents have trustees.
    glb_strUserName = "ENGINEER";
    glb_ServerSettings.DocumentSecurity = glb_ServerSettings.ProjectSecurity = true;
    details.setCurrent(DetailPanel::History);
    click(parapet);
    trips.beginAgain();
    click(deck);
    EXPECT_LE(trips.toServer(), 8) << trips;
}

TEST_F(FarFromServer, LoadsATrayInFewTripsAndAsItIsNow) {
    execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[TITLE],[PROJECT],[ISSUE],[EXT]) "
        "SELECT CONCAT('T-', [seq]), '01', 'Old', 'BRIDGE', 'ISSUED', '.PDF' FROM [seq_1_to_5000]");
    Folfound& window = openDesktop();
    glb_UserDeskSettings.Truncate = 10'000;
    int filled = 0;
    const auto load = [&](int documents) {
        database::Transaction whole(desktopDb());
        for (; filled < documents; ++filled)
            desktopDb().execute(
                "INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DBSOURCE],[DISPLAY]) VALUES (?, '01', 'MAIN', "
                "-1)",
                {QString("T-%1").arg(filled + 1)});
        whole.commit();
        window.desk().load();
        return rows();
    };
    EXPECT_EQ(load(20), 20);
    const auto colleague = openedConnectionTo(LogicalDb::Main).another();
    colleague->open();
    for (const int documents : {20, 500, 5000}) {
        const QString title = QString("Changed at %1").arg(documents);
        colleague->execute("UPDATE [NEWMAIN] SET [TITLE] = ? WHERE [DWGNO] = 'T-1'", {title});
        TripsMade trips;
        EXPECT_EQ(load(documents), documents);
        EXPECT_LE(trips.toServer(), 3 * ((documents + 999) / 1000)) << documents << trips;
        EXPECT_TRUE(textsOfFirstRow().contains(title));
    }
}

TEST_F(FarFromServer, FindsWhereAPartIsUsedInFewTrips) {
    const QString fill = "([DWGNO],[SHEETNO],[PARTNO]) SELECT CONCAT('L-', [seq]), '01', ";
    execute("INSERT INTO [PARTSLISTBL-PARTS] " + fill + "'Q-1' FROM [seq_1_to_200]");
    execute("INSERT INTO [NEWMAIN] " + fill + "CONCAT('P-', [seq]) FROM [seq_1_to_100]");
    execute("INSERT INTO [NEWMAIN-ARCH] " + fill + "'OLD' FROM [seq_101_to_199]");
    openDesktop();
    const TripsMade trips;
    const auto rows = whereUsed("Q-1");
    EXPECT_LE(trips.toServer(), 9) << trips;
    ASSERT_EQ(rows.size(), 200);
    EXPECT_TRUE(rows.contains(QStringList({"L-100", "01", "P-100"})));
    EXPECT_TRUE(rows.contains(QStringList({"L-101", "01", "OLD"})));
    EXPECT_TRUE(rows.contains(QStringList({"L-200", "01", ""}))) << "its document is gone";
}

TEST_F(FarFromServer, AsksForTheNewestOfWhatAPersonDidAndForAllOnlyWhereThatIsTooLittle) {
    // Two years of work with thirty documents, then 2000 steps with one.
    execute(
        "INSERT INTO [LOGTBL-LOG] ([DWGNO],[SHEETNO],[USER],[ETIME]) SELECT CONCAT('T-', [seq] % 30), '01', "
        "'MANAGER', '2024-01-01' + INTERVAL [seq] MINUTE FROM [seq_1_to_3000]");
    execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) SELECT CONCAT('T-', [seq]), '01' FROM [seq_0_to_29]");
    openDesktop();
    const auto questions = [](int wanted) {
        const TripsMade trips;
        EXPECT_TRUE(SearchLastUsedDocs(wanted));
        return trips.of(trips::Kind::Statement).filter("LOGTBL");
    };
    EXPECT_EQ(questions(25).size(), 1);
    EXPECT_TRUE(questions(25).first().endsWith(" LIMIT 1000"));
    execute(
        "INSERT INTO [LOGTBL-LOG] ([DWGNO],[SHEETNO],[USER],[ETIME]) SELECT 'T-1', '01', 'MANAGER', "
        "'2025-01-01' + INTERVAL [seq] MINUTE FROM [seq_1_to_2000]");
    EXPECT_EQ(questions(25).size(), 2);
    EXPECT_EQ(desktopDb().value("SELECT count(*) FROM [TempDesktop]"), 25);
}

TEST_F(FarFromServer, SearchesInFewTrips) {
    Folfound& window = openDesktop();
    TripsMade trips;
    const auto search = [&] {
        trips.beginAgain();
        window.desk().fill(
            [] { return SQLSearchByADO("MAIN", columnContains("TITLE", "Deck"), {.asks = false}); });
        EXPECT_EQ(rows(), 2);
    };
    search();
    search();
    EXPECT_LE(trips.toServer(), 7) << trips;
    EXPECT_TRUE(trips.of(trips::Kind::Connection).isEmpty()) << trips;
    CloseAllConnections();
    search();
    EXPECT_EQ(trips.of(trips::Kind::Connection).size(), 2) << "the search's own was closed, too" << trips;
}

}  // namespace
