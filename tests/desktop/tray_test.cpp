#include <gtest/gtest.h>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/search/personal.h"
#include "desktop/state.h"
#include "desktop/tray_loader.h"
#include "docfiles/state.h"
#include "foundation/status_line.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "register/activity.h"
#include "register/change.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "startup/state.h"
#include "support/data_set.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"},
    parapet{"BR-200-B", "01", "MAIN"}, notes{"BR-300-A", "01", "MAIN"}, oldDeck{"BR-100-A", "01", "ARCH"},
    scan{"OLD-1", "01", "SCAN"};

/// A data set with documents on the first tray, and a person who may edit.
class Tray : public testing::Test {
protected:
    Tray() {
        glb_IntCurrentDesktop = 0;
        glb_blnSecEditDoc = true;
    }
    ~Tray() override {
        glb_blnSecEditDoc = glb_blnSecIssuedDocOnly = false;
        glb_UserDeskSettings = {};
        glb_IntCurrentDesktop = 0;
    }

    void put(const QList<DocKey>& documents) {
        for (const DocKey& one : documents)
            EXPECT_TRUE(AddToDeskTable({.DWGNO = one.DWGNO, .SHEETNO = one.SHEETNO, .DBSOURCE = one.DBSOURCE},
                                       "DESKTABLE0"));
    }

    QList<TrayRow> load(const Subitems& subitems = {}) {
        QList<TrayRow> rows;
        loaded =
            LoadDesktop(0, columns, Outlines(), subitems, [&](const QList<TrayRow>& some) { rows += some; });
        return rows;
    }
    static QList<DocKey> keys(const QList<TrayRow>& rows) {
        QList<DocKey> documents;
        for (const TrayRow& row : rows) documents.append(row.document);
        return documents;
    }

    TestDataSet data;
    ScriptedPerson person;
    const DeskColumns columns = LoadTitleGridKeys("DRAW", "DRAWING");
    bool loaded = false;
};

}  // namespace

TEST(DeskColumns, AlwaysNameTheDocument) {
    const DeskColumns plain(
        {{"TITLE", "Title"}, {"DWGNO", "Number"}, {"REV", "Rev"}, {"PUBLISHABLE", "Web"}, {"", ""}});
    EXPECT_EQ(plain.headings(), "<|<|<|<|<|Title|Number|Rev|<Web|<|");
    EXPECT_EQ(plain.dwgNo(), 6);
    EXPECT_EQ(plain.sheetNo(), 10) << "not in the layout";
    EXPECT_TRUE(plain.all()[10].hidden);
    DocRecord document;
    document.REV = 7;
    document.REVDESCRIPTION = "C";
    EXPECT_EQ(plain.all()[7].text(document), "C") << "the legend, not the counter";

    const DeskColumns shortNumbers({{"DWGNO", "Number"}, {"SHORTDWGNO", "No"}, {"SHEETNO", "Sht"}});
    EXPECT_TRUE(shortNumbers.all()[shortNumbers.dwgNo()].hidden);
    EXPECT_FALSE(shortNumbers.all()[shortNumbers.sheetNo()].hidden);
}

TEST(DeskColumns, ShowAPictureForTheProgramOrElseTheFile) {
    DeskColumns columns({});
    QStringList pictures(19, "ONLINE");
    columns.setPictures(pictures + QStringList{"DWG", "WRITER"});
    EXPECT_EQ(columns.fnAppIconIndex(" Writer ", ".DWG"), 20);
    EXPECT_EQ(columns.fnAppIconIndex("", ".dwg"), 19);
    EXPECT_EQ(columns.fnAppIconIndex("ONLINE", ".XYZ"), 18);
}

TEST_F(Tray, ShowsWhatTheRegistersSay) {
    EXPECT_EQ(LoadTitleGridKeys("GONE", "DRAWING").headings(), columns.headings());
    put({scan, parapet, deck, oldDeck});
    SaveDeskDocMark(deck, true);
    (void)Createfold("BR-200-B", "01", "BRIDGE", "MAIN");
    (void)Createfold("BR-100-B", "01", "BRIDGE", "MAIN");
    EXPECT_TRUE(Addtofold(deck, parapet));
    data.databases.connection("MAIN").execute(
        "UPDATE [NEWMAIN] SET [USE] = 'BY ENGINEER', [TITLE] = 'Para' || char(9) || 'pet' WHERE [DWGNO] = "
        "'BR-200-B'");
    data.databases.connection("SCAN").execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) VALUES ('OLD-1','01')");

    const QList<TrayRow> rows = load();
    ASSERT_EQ(keys(rows), (QList<DocKey>{oldDeck, deck, parapet, scan}));
    EXPECT_TRUE(
        rows[1].texts.startsWith("\tTrue\t18\t1\tMAIN\tBR-100-B\t01\tB\tDeck, plan\tISSUED\tBRIDGE\tPlan\t"))
        << rows[1].texts.toStdString();
    EXPECT_TRUE(rows[2].texts.startsWith("\tFalse\t18\t3\tMAIN\tBR-200-B\t01\tB\tPara pet\t"));
    EXPECT_TRUE(rows[0].texts.startsWith("\tFalse\t18\t10\tARCH\t"));
    EXPECT_TRUE(rows[1].folder);
    EXPECT_FALSE(rows[2].folder) << "it is one, but holds nothing";
    EXPECT_TRUE(rows[3].underlined);
    EXPECT_FALSE(rows[0].underlined);
    EXPECT_TRUE(person.messages.isEmpty());

    EXPECT_EQ(deskRow(*ReadRdb("BR-200-B", "01", "MAIN"), columns, false)->texts, rows[2].texts);
}

TEST_F(Tray, GoesOnToTheRevisionThatHasReplacedADocument) {
    DocKey replaced = oldDeck;
    replaced.DBSOURCE = "MAIN";  // as it was when it was put there
    put({replaced, notes});
    SubSelectAllDeskDocs();
    EXPECT_EQ(keys(load()), (QList<DocKey>{deck, notes}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{deck, notes}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList<DocKey>{notes}) << "nobody has chosen the new one";
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(
        person.messages[0].text.endsWith("\r\nBR-100-A Sht. 01 has been replaced by BR-100-B Sht. 01"));

    put({replaced});
    EXPECT_EQ(keys(load()), (QList<DocKey>{deck, notes})) << "it lies there already";
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(Tray, LosesOnlyWhatARegisterDoesNotHave) {
    const DocKey gone{"GONE-1", "01", "MAIN"}, archived{"GONE-2", "01", "ARCH"};
    put({gone});
    EXPECT_TRUE(load().isEmpty());
    EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty());

    put({deck, gone, oldDeck, archived, notes});
    data.databases.connection("ARCH").execute("DROP TABLE [NEWMAIN]");
    EXPECT_EQ(keys(load()), (QList<DocKey>{deck, notes}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{oldDeck, deck, notes, gone, archived}))
        << "another revision may have replaced it";
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].title, "Database Read Error");

    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(keys(load()), QList<DocKey>{deck}) << "the notes are only registered";
    glb_blnSecIssuedDocOnly = false;
    EXPECT_EQ(keys(load()), (QList<DocKey>{deck, notes})) << "they stayed in the tray for who may see them";
}

TEST_F(Tray, ShowsDocumentsOfARegisterThatLacksAFieldOfTheLayout) {
    put({deck, oldDeck});
    data.databases.connection("ARCH").catalogue().dropColumn("NEWMAIN", "DRGTYPE");
    EXPECT_EQ(keys(load()), (QList<DocKey>{oldDeck, deck}));
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Tray, ShowsADocumentWithANumberThatNoColumnCanHold) {
    put({deck, parapet});
    database::Connection& main = data.databases.connection("MAIN");
    main.execute("PRAGMA ignore_check_constraints = 1");  // as other programs may write it
    main.execute("UPDATE [NEWMAIN] SET [REV] = -9223372036854775808, [UI] = 9e99 WHERE [DWGNO] = 'BR-200-B'");
    EXPECT_EQ(keys(load()), (QList<DocKey>{deck, parapet}));
    EXPECT_EQ(findDocuments({deck, parapet}).size(), 2);
    ASSERT_TRUE(ReadRdb("BR-200-B", "01", "MAIN"));
    const DocRecord read = *ReadRdb("BR-200-B", "01", "MAIN");
    DocRecord wanted = read;
    wanted.REV = 2;
    EXPECT_TRUE(changeDocument(read, wanted));
    EXPECT_EQ(ReadRdb("BR-200-B", "01", "MAIN")->REV, 2);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Tray, KeepsQuietAboutWhatAPersonMayNotKnow) {
    put({deck, sections, parapet});
    AddReference(sections, notes);
    AddReference(parapet, deck);
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {.Exist = true});
    SetDocTrustee("ENGINEER", "P", "BR-300-A", "01", {.Exist = true});
    glb_ServerSettings.DocumentSecurity = true;
    const Subitems references{.references = true};
    const auto seenBy = [&](const QString& user) {
        glb_strUserName = user;
        return keys(load(references));
    };
    EXPECT_EQ(seenBy("READER"), (QList<DocKey>{sections, parapet}));
    EXPECT_FALSE(deskRow(*ReadRdb("BR-100-B", "01", "MAIN"), columns, false));
    EXPECT_EQ(seenBy("ENGINEER"), (QList<DocKey>{deck, sections, notes, parapet, deck}))
        << "it stayed in the tray";

    // Who can't be told what he may see sees nothing of it.
    data.databases.connection("MAIN").execute("DROP TABLE [SECURITYTBL]");
    EXPECT_TRUE(seenBy("ENGINEER").isEmpty());
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 3);
}

TEST_F(Tray, AsksBeforeALongLoad) {
    put({deck, sections, parapet});
    glb_UserDeskSettings.Truncate = 3;
    EXPECT_EQ(load().size(), 3);
    EXPECT_TRUE(person.messages.isEmpty());

    glb_UserDeskSettings.Truncate = 2;
    person.answers = {ask::Answer::Yes, ask::Answer::No, ask::Answer::Cancel};
    EXPECT_EQ(load().size(), 2);
    EXPECT_EQ(load().size(), 3);
    EXPECT_EQ(load().size(), 0);
    EXPECT_FALSE(loaded);
    EXPECT_FALSE(glb_blnBusy);
    EXPECT_EQ(person.messages[0].text,
              "There are  3 documents about to load to your\r\n desktop. Truncate to 2 ?");
    EXPECT_EQ(person.messages[0].title, "Large Number of Drawings to Load");
    EXPECT_EQ(person.messages[0].buttons, ask::Buttons::YesNoCancel);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 3);

    glb_blnWholeList = true;
    EXPECT_EQ(load().size(), 3);
    EXPECT_EQ(person.messages.size(), 3) << "the search has asked";
    EXPECT_EQ(load().size(), 0) << "this load is another one";

    // What somebody may not see is no question, and leaves its place to others.
    person.messages.clear();
    glb_strUserName = "READER";
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "01", {.Exist = true});
    EXPECT_EQ(keys(load()), (QList<DocKey>{sections, parapet}));
    EXPECT_TRUE(person.messages.isEmpty());
    put({notes});
    person.answers = {ask::Answer::Yes};
    EXPECT_EQ(keys(load()), (QList<DocKey>{sections, parapet}));
    EXPECT_TRUE(person.messages.constLast().text.startsWith("There are  3 documents"));
}

TEST_F(Tray, StopsWhenThePersonMeansIt) {
    const QString many = " SELECT printf('X-%04d', i), '01' FROM n";
    const QString numbers = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1500)";
    data.databases.connection("MAIN").execute("INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) " + numbers + many);
    desktopDb().execute("INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DISPLAY]) " + numbers +
                        " SELECT printf('X-%04d', i), '01', -1 FROM n");
    glb_UserDeskSettings.Truncate = 1500;
    for (const auto& [answer, documents] : {std::pair{ask::Answer::No, 1500}, {ask::Answer::Yes, 1000}}) {
        person.answers = {answer};
        qsizetype rows = 0;
        EXPECT_TRUE(LoadDesktop(0, columns, Outlines(), {}, [&](const QList<TrayRow>& some) {
            if (rows == 0) glbInterrupt = true;
            rows += some.size();
        }));
        EXPECT_EQ(rows, documents);
    }
    ASSERT_EQ(person.messages.size(), 2);
    EXPECT_EQ(person.messages[0].text, "Are you sure you wish to interrupt the load");
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 1500);
}

TEST_F(Tray, OpensDocumentsInTheOrderOfTheKinds) {
    put({parapet, notes});
    AddReference(parapet, scan);
    AddReference(parapet, oldDeck);
    AddReference(parapet, {"GONE-1", "01", "MAIN"});
    AddReference(parapet, {"EXTERNAL", "", "MAIN"});
    AddReference(notes, {"BR-200-B", "", "MAIN"});
    (void)Createfold("BR-100-B", "01", "BRIDGE", "MAIN");
    for (const DocKey& member : {parapet, sections, oldDeck, DocKey{"GONE-1", "01", "MAIN"}})
        EXPECT_TRUE(Addtofold(deck, member));
    EXPECT_TRUE(Addtofold({"GONE-2", "01", "MAIN"}, parapet));
    data.databases.connection("MAIN").execute(
        "UPDATE [REFERENCE] SET [REFSHEETNO] = '01' WHERE [DWGNO] = 'BR-300-A'");

    const auto shape = [](const QList<TrayRow>& rows) {
        QStringList shown;
        for (const TrayRow& row : rows)
            shown.append(QString(row.level, '-') + row.document.DWGNO + ' ' + row.document.SHEETNO);
        return shown;
    };
    SaveDeskDocMark(parapet, true);
    const Subitems all{.references = true, .folders = true, .whereReferenced = true};
    const QList<TrayRow> rows = load(all);
    EXPECT_EQ(shape(rows), (QStringList{"BR-200-B 01", "--BR-100-B 01", "----BR-200-B 01", "----BR-100-B 02",
                                        "----BR-100-A 01", "-BR-100-A 01", "-OLD-1 01", "-BR-300-A 01",
                                        "BR-300-A 01", "-BR-200-B 01"}));
    for (const TrayRow& row : rows)
        EXPECT_EQ(row.texts.startsWith("\tTrue"), row.document == parapet) << "wherever it stands";
    EXPECT_FALSE(rows[0].back.isValid());
    EXPECT_EQ(rows[5].back, glb_UserDeskSettings.RefColour);
    EXPECT_EQ(rows[1].back, glb_UserDeskSettings.FolderColour);
    EXPECT_EQ(rows[7].back, glb_UserDeskSettings.WhereRefColour);

    const DocRecord folder = *ReadRdb("BR-100-B", "01", "MAIN");
    const QStringList contents{QString(12, '-') + "BR-200-B 01", QString(12, '-') + "BR-100-B 02",
                               QString(12, '-') + "BR-100-A 01"};
    EXPECT_EQ(shape(Outlines().open(Subitem::Folders, folder, 10, false, columns)), contents);
    ASSERT_TRUE(ArchiveFolder("BR-100-B", "01"));
    DocRecord archived = folder;
    archived.DBSOURCE = "ARCH";
    EXPECT_EQ(shape(Outlines().open(Subitem::Folders, archived, 10, false, columns)), contents);
    EXPECT_TRUE(Outlines().open(Subitem::Folders, folder, 11, false, columns).isEmpty());
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Truncating parts indent at level 10");
}

TEST_F(Tray, ShowsALargeFolderClosedBelowEachOfItsDocuments) {
    const QString many = "WITH [n]([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 300) ";
    database::Connection& main = data.databases.connection("MAIN");
    main.execute(many + "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO]) SELECT 'MANY-' || [i],'01' FROM [n]");
    main.execute(many +
                 "INSERT INTO [FOLDERTBL] ([FDWGNO],[FSHEETNO],[FDBSOURCE],[CDWGNO],[CSHEETNO],"
                 "[CDBSOURCE]) SELECT 'MANY-1','01','MAIN','MANY-' || [i],'01','MAIN' FROM [n]");
    desktopDb().execute(many +
                        "INSERT INTO [DESKTABLE0] ([DWGNO],[SHEETNO],[DBSOURCE],[DISPLAY]) SELECT 'MANY-' || "
                        "[i],'01','MAIN',-1 "
                        "FROM [n]");
    glb_UserDeskSettings.Truncate = 1000;
    EXPECT_EQ(load({.folders = true}).size(), 600);
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_EQ(load({.folders = true}).size(), 600);
    EXPECT_EQ(person.messages.size(), 1) << "told once is enough";
}

TEST_F(Tray, HasADrawingOrItsScanAsItWasTicked) {
    const DocKey scan{deck.DWGNO, deck.SHEETNO, "SCAN"};
    put({deck});
    for (const DocKey& one : {scan, deck, scan}) {
        SaveDeskDocMark(one, true);
        EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList<DocKey>{one});
        for (const DocKey& other : {scan, deck}) {
            EXPECT_EQ(fnIsDeskDocSelected(other), other == one);
            EXPECT_EQ(DeskTicks().has(other), other == one);
        }
    }
    SaveDeskDocMark(deck, false);
    removeFromDesk(0, {deck});
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList<DocKey>{scan}) << "that was the other one";
    put({deck});
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList<DocKey>{deck});
    EXPECT_TRUE(GetDeskDocs(DeskDocs::Selected).isEmpty()) << "nobody has ticked that one";
}

TEST_F(Tray, KeepsTicks) {
    put({deck, parapet});
    SaveDeskDocMark(notes, false);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{deck, parapet})) << "nothing was ticked";
    SaveDeskDocMark(notes, true);
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList<DocKey>{notes});
    EXPECT_TRUE(fnIsDeskDocSelected({"BR-300-A", "01", "MAIN"}));
    EXPECT_FALSE(fnIsDeskDocSelected({"BR-100-B", "01", "MAIN"}));

    desktopDb().execute("UPDATE [DESKTABLE0] SET [DISPLAY] = 0");
    leaveOnlySelected(0);
    EXPECT_EQ(keys(load()), QList<DocKey>{notes});
    SubClearAllDeskDocs();
    removeSelected(0);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 1);
    SubSelectAllDeskDocs();
    removeSelected(0);
    EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty());
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Tray, OfPartsAndItemsHasOtherKeys) {
    const auto count = [](const char* table) {
        return desktopDb().value(QString("SELECT COUNT(*) FROM ") + table).toInt();
    };
    desktopDb().execute("INSERT INTO [PARTSEARCH] ([PARTNO]) VALUES ('P-1'),('P-2'),('P-3')");
    desktopDb().execute("INSERT INTO [DESKMAINT] ([ITEM]) VALUES ('PUMP'),('FAN'),('LIFT')");
    SaveDeskPartMark("P-1", true);
    SaveDeskItemMark("FAN", true);
    removeSelected(4);
    leaveOnlySelected(5);
    EXPECT_EQ(count("[PARTSEARCH]"), 2);
    EXPECT_EQ(count("[DESKMAINT] WHERE [ITEM] = 'FAN'"), 1);
    removeFromDesk(4, "P-2");
    removeFromDesk(5, "FAN");
    EXPECT_EQ(count("[PARTSEARCH]"), 1);
    EXPECT_EQ(count("[DESKMAINT]"), 0);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Tray, OfRecentDocumentsKeepsItsTicks) {
    const auto use = [](const DocKey& document, const char* day) {
        clocks::hold(values::date(QString(day)));
        EXPECT_TRUE(AddLogEntry(document.DWGNO, document.SHEETNO, "", "Checked In", "TIMING"));
    };
    use(scan, "01-03-2024");
    use(deck, "02-03-2024");
    use(notes, "03-03-2024");
    use(deck, "04-03-2024");
    glb_strUserName = "READER";
    use(parapet, "05-03-2024");
    glb_strUserName = "MANAGER";
    clocks::hold({});

    glb_IntCurrentDesktop = 3;
    SearchLastUsedDocs(2);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{deck, notes}));
    SaveDeskDocMark(deck, true);
    SearchLastUsedDocs(25);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{deck, notes, scan}));
    EXPECT_EQ(GetDeskDocs(DeskDocs::Selected), QList<DocKey>{deck});

    glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "READER";
    SetDocTrustee("ENGINEER", "P", "BR-200-B", "01", TrusteeRights::all());
    SearchLastUsedDocs(25);
    EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty());
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Tray, SaysHowFarItIs) {
    struct Line : StatusLine {
        Provided<StatusLine> here{*this};
        void show(const QString& message) override { messages.append(message); }
        void progress(int done, const QString& caption) override {
            messages.append(caption + QString::number(done));
        }
        QStringList messages;
    } line;
    put({deck, notes});
    load();
    EXPECT_EQ(line.messages, (QStringList{"Loading Desktop", "Loading 2 documents to your desktop", "0%0",
                                          "Finished loading desktop", "0"}));
}

TEST_F(Tray, IsTheSameOnAServer) {
    const ServerDatabase server;
    database::Connection direct(database::Kind::Server);
    direct.open(server.source());
    for (const char* table : {"NEWMAIN", "FOLDERTBL", "REFERENCE"})
        for (const char* source : {"MAIN", "ARCH"})
            direct.catalogue().createTable(singleDatabaseName(source, table),
                                           data.databases.columns(source, table));
    direct.catalogue().createTable("LOGTBL-LOG", data.databases.columns("LOGDB", "LOGTBL"));
    CloseAllConnections();
    glb_strDbKind = "ADOSQL";
    fnSaveProvider(server.source(), "%", "_", "AUTO");
    OpenDatabases();

    direct.execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[TITLE]) VALUES "
        "('BR-100-B','01','Deck'),('BR-300-A','01','Notes')");
    direct.execute(
        "INSERT INTO [NEWMAIN-ARCH] ([DWGNO],[SHEETNO],[TITLE]) VALUES ('BR-100-A','01','Old deck')");
    EXPECT_TRUE(Addtofold(notes, deck));
    AddReference(deck, oldDeck);
    put({deck, notes, parapet});
    const QList<TrayRow> rows = load({.references = true, .folders = true});
    EXPECT_EQ(keys(rows), (QList<DocKey>{deck, notes, deck, oldDeck, notes}));
    EXPECT_TRUE(rows[4].folder);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{deck, notes}));

    EXPECT_TRUE(AddLogEntry("BR-300-A", "01", "", "Checked In", "TIMING"));
    SearchLastUsedDocs(25);
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList<DocKey>{notes});
    EXPECT_TRUE(person.messages.isEmpty());
    glb_strProvider.clear();
}
