#include <gtest/gtest.h>

#include <QElapsedTimer>

#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/activity.h"
#include "register/distribution.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/read.h"
#include "register/references.h"
#include "register/state.h"
#include "register/trays.h"
#include "register/trustees.h"
#include "support/both_kinds.h"
#include "support/data_set.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/trips_made.h"

namespace {

int count(const QString& table, const QString& source, const QString& condition = "1 = 1") {
    const BorrowedTable rows(table, source);
    return rows->value("SELECT COUNT(*) FROM " + rows.quoted() + " WHERE " + condition).toInt();
}

const DocKey deck{"BR-100-B", "01", "MAIN"}, parapet{"BR-200-B", "01", "MAIN"},
    notes{"BR-300-A", "01", "MAIN"}, oldDeck{"BR-100-A", "01", "ARCH"};

}  // namespace

TEST(Folders, HoldEachDocumentOnce) {
    const TestDataSet data;
    EXPECT_TRUE(Createfold(deck.DWGNO, deck.SHEETNO, "BRIDGE", "MAIN"));
    EXPECT_FALSE(Createfold(deck.DWGNO, deck.SHEETNO, "BRIDGE", "MAIN"));
    EXPECT_TRUE(Addtofold(deck, parapet));
    EXPECT_TRUE(Addtofold(deck, {parapet.DWGNO, parapet.SHEETNO, "ARCH"}));
    EXPECT_TRUE(Addtofold({deck.DWGNO, deck.SHEETNO, ""}, notes));
    EXPECT_TRUE(Addtofold(deck, oldDeck));

    EXPECT_TRUE(fnIsFolder(deck.DWGNO, deck.SHEETNO, "MAIN"));
    EXPECT_FALSE(fnIsFolder(parapet.DWGNO, parapet.SHEETNO, "MAIN"));
    EXPECT_FALSE(fnHasDwgGotChildren(parapet.DWGNO, parapet.SHEETNO, "MAIN"));
    EXPECT_EQ(ReturnFolderSubEntries(deck), (QList<DocKey>{notes, parapet, oldDeck}));
    EXPECT_EQ(ReturnParentFolders(parapet), QList<DocKey>{deck});
    EXPECT_EQ(ReturnFolderEntries(parapet), (QList<DocKey>{notes, parapet, deck, oldDeck}));
}

TEST(References, SayWhereTheDocumentLies) {
    const TestDataSet data;
    AddReference(deck, {"BR-200-B", "01", ""});
    AddReference(deck, {"BR-200-B", "01", "MAIN"});
    AddReference(deck, {"", "01", ""});
    {
        const BorrowedTable references("REFERENCE", "MAIN");
        references->execute(
            "INSERT INTO [REFERENCE] ([DWGNO],[SHEETNO],[REFDWGNO],[REFSHEETNO]) VALUES (?,?,?,?)",
            {deck.DWGNO, deck.SHEETNO, "BR-100-A", "01"});
    }
    EXPECT_EQ(ReturnRefs(deck), (QList<DocKey>{parapet, {"BR-100-A", "01", "ARCH"}}));
}

TEST(References, AreThoseThatTheDrawingProgramListed) {
    const TestDataSet data;
    AddReference(deck, notes);
    const DocRecord document = *ReadRdb(deck.DWGNO, deck.SHEETNO, "MAIN");
    EXPECT_TRUE(ImportRfaReferences(document));
    EXPECT_EQ(ReturnRefs(deck), QList<DocKey>{notes}) << "without a list they stay";

    const QString archived = ReadRdb("BR-100-A", "01", "ARCH")->DWGFILE;
    files::writeLines(document.FILEDESC + ".RFA",
                      {archived.toLower(), "", "BR-200-B,01,MAIN", "C:\\Logos\\TOWN.PNG", ",02"});
    EXPECT_TRUE(ImportRfaReferences(document));
    const QList<DocKey> references = ReturnRefs(deck);
    ASSERT_EQ(references.size(), 3);
    EXPECT_TRUE(isExternal(references[0]));
    EXPECT_EQ(references.mid(1), (QList<DocKey>{parapet, {"BR-100-A", "01", "ARCH"}}));

    // The drawing goes on naming what has been archived or moved where it lay before.
    files::writeLines(document.FILEDESC + ".RFA", {"C:\\Elsewhere\\" + GetFileNameOfPath(archived),
                                                   "BR-200-B,01,ARCH", "C:\\Logos\\TOWN.PNG"});
    EXPECT_TRUE(ImportRfaReferences(document));
    EXPECT_EQ(ReturnRefs(deck), references);

    // Parts of building models have files with the same ending.
    const ScriptedPerson person;
    files::write(document.FILEDESC + ".RFA", QByteArray("\xD0\xCF\x11\xE0\0\0\nDoor,01\n\0\n", 17));
    EXPECT_TRUE(ImportRfaReferences(document));
    EXPECT_EQ(ReturnRefs(deck), references);

    // A list from outside may be of any length, and nobody else can store meanwhile.
    QStringList endless;
    for (int number = 0; number < 100'000; ++number) endless.append(QString::number(number));
    files::writeLines(document.FILEDESC + ".RFA", endless);
    EXPECT_FALSE(ImportRfaReferences(document));
    files::write(document.FILEDESC + ".RFA", QByteArray(5 << 20, '\n'));
    EXPECT_FALSE(ImportRfaReferences(document));
    EXPECT_EQ(ReturnRefs(deck), references);
}

TEST(References, TakeFewTripsHoweverManyAreListed) {
    TestDataSet data;
    const MovedToServer server(data);
    const DocRecord document = *ReadRdb(deck.DWGNO, deck.SHEETNO, "MAIN");
    QStringList lines = {ReadRdb("BR-100-A", "01", "ARCH")->DWGFILE};
    for (int number = 0; number < 300; ++number)
        lines += {QString("N-%1-A,01").arg(number), QString("C:\\Plans\\%1.DWG").arg(number)};
    files::writeLines(document.FILEDESC + ".RFA", lines);
    const TripsMade trips;
    EXPECT_TRUE(ImportRfaReferences(document));
    EXPECT_LT(trips.toServer(), 20) << trips;
    EXPECT_EQ(ReturnRefs(deck).size(), 302);
}

TEST(Trustees, AreRemovedOneByOneOrAllTogether) {
    const TestDataSet data;
    const ScriptedPerson person;
    SetDocTrustee("ENGINEER", "P", deck.DWGNO, deck.SHEETNO, {true, true});
    SetDocTrustee("ENGINEER", "G", deck.DWGNO, deck.SHEETNO, {true, true, true});
    SetDocTrustee("READER", "P", deck.DWGNO, deck.SHEETNO, {true});
    SetDocTrustee("all", "P", deck.DWGNO, deck.SHEETNO, {true});
    EXPECT_THROW(SetDocTrustee("ALL", "P", deck.DWGNO, deck.SHEETNO, {true}), Failure);
    EXPECT_THROW(SetProjectTrustee("ALL", "G", "BRIDGE", {true}), Failure);
    EXPECT_EQ(count("SECURITYTBL", "MAIN", "[PERSON] = 'ENGINEER' AND [TYPE] = 'P'"), 1);

    const QList<Trustee> trustees = docTrustees(deck.DWGNO, deck.SHEETNO);
    ASSERT_EQ(trustees.size(), 3);
    EXPECT_EQ(trustees[0].name, "ENGINEER");
    EXPECT_EQ(trustees[0].rights, (TrusteeRights{true, true, true}));

    RemoveDocTrustees("all", deck.DWGNO, deck.SHEETNO);
    EXPECT_EQ(person.messages.last().text, "1 Trustees Removed");
    RemoveDocTrustees("ALL", deck.DWGNO, deck.SHEETNO);
    EXPECT_EQ(person.messages.last().text, "2 Trustees Removed");
}

TEST(Trustees, OfTheRevisionInForceAreThoseOfItsChange) {
    const TestDataSet data;
    const ScriptedPerson person;
    const auto editors = [](const QString& number) {
        QStringList names;
        for (const Trustee& one : docTrustees(number, "01"))
            names.append(one.name + (one.rights.Edit ? "+edit" : ""));
        names.sort();
        return names.join(' ');
    };
    const QString old = "BR-200-A", change = "BR-200-B";
    SetDocTrustee("READER", "P", old, "01", {true, true});
    EXPECT_EQ(editors(change), "READER") << "whoever is locked out stays so";
    SetDocTrustee("CHECKERS", "G", change, "01", {true, true, true});
    RemoveDocTrustees("READER", change, "01");
    EXPECT_EQ(editors(old), "READER") << "never the other way round";
    SetDocTrustee("READER", "P", old, "01", {true, true, true});
    EXPECT_EQ(editors(change), "CHECKERS+edit READER+edit");
    RemoveDocTrustees("READER", old, "01");
    EXPECT_EQ(editors(change), "CHECKERS+edit");

    // Both were protected, and somebody has opened the change alone.
    SetDocTrustee("READER", "P", old, "01", {true, true});
    RemoveDocTrustees(allTrustees, change, "01");
    SetDocTrustee("ENGINEER", "P", old, "01", {true, true, true});
    EXPECT_EQ(editors(change), "ENGINEER+edit READER") << "nobody may be shut out by it";
    RemoveDocTrustees(allTrustees, old, "01");
    EXPECT_EQ(editors(change), "");

    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [TMPOS] = 'BR-100-A' WHERE [DWGNO] = 'BR-100-B'");
    SetDocTrustee("READER", "P", "BR-100-A", "01", {true, true});
    EXPECT_EQ(editors("BR-100-B"), "") << "the archived one has been replaced already";
}

TEST(History, MovesToTheArchiveOnlyWhatTheArchiveTook) {
    const TestDataSet data;
    const ScriptedPerson person;
    EXPECT_TRUE(AddHistoryItem(deck, {"0", "A", "01-02-2024", "ENGINEER", "First Issue", ""}));
    EXPECT_TRUE(AddHistoryItem(deck, {"A", "B", "01-03-2024", "ENGINEER", "Wider deck", ""}));
    EXPECT_TRUE(AddHistoryItem(deck, {"X", " B ", "02-03-2024", "MANAGER", "WIDER DECK", ""}));
    EXPECT_TRUE(AddHistoryItem(deck, {"X", "B", "02-03-2024", "MANAGER", "WIDER DECK", ""}));
    const QList<HistoryItem> steps = historyOf(deck);
    EXPECT_EQ(steps.last().Revfrom, "X") << "a blank makes it another revision, and the key of a row stays";
    EXPECT_TRUE(HistDupe(deck, {"BR-100-C", "1.", "MAIN"}));
    EXPECT_EQ(historyOf({"BR-100-C", "1.", "MAIN"}).size(), 2);

    {
        const BorrowedTable archive("HISTORY", "ARCH");
        archive->catalogue().renameColumn("HISTORY", "reason", "why");
    }
    EXPECT_FALSE(HistArch(deck.DWGNO, "01"));
    EXPECT_EQ(historyOf(deck).size(), steps.size()) << "nothing may leave the register without a copy";
    EXPECT_FALSE(person.messages.isEmpty());

    const BorrowedTable archive("HISTORY", "ARCH");
    archive->catalogue().renameColumn("HISTORY", "why", "reason");
    EXPECT_TRUE(HistArch(deck.DWGNO, "01"));
    EXPECT_EQ(historyOf(deck).size(), 0);
    EXPECT_EQ(count("HISTORY", "ARCH", "[DWGNO] = 'BR-100-B'"), 2);
}

TEST(History, NamesAllChangeNotesOfARelease) {
    const TestDataSet data;
    QStringList notes;
    for (int number = 1; number <= 30; ++number) notes += "CN-" + QString::number(1000 + number);
    ASSERT_TRUE(AddHistoryItem(deck, {"A", "B", "01-03-2024", "ENGINEER", "WIDER", notes.join(';')}));
    const HistoryItem step = historyOf(deck).last();
    EXPECT_EQ(step.WfId.split(';') + step.reason.section(": ", 1).split(';'), notes);
}

TEST(History, GoesFromRevisionToRevisionWhateverTheyAreCalled) {
    const TestDataSet data;
    const struct {
        const char *steps, *order;
    } cases[] = {{"10>11 9>10 0>9 11>C1 C1>C2", "9 10 11 C1 C2"},
                 {">11 >9 >10", "9 10 11"},
                 {">C 0>A C>D A>B", "A B C D"},
                 {"B>A A>B B>C", "B A C"}};
    int sheet = 10;
    for (const auto& [steps, order] : cases) {
        const DocKey document{deck.DWGNO, QString::number(++sheet), "MAIN"};
        for (const QString& step : QString(steps).split(' '))
            ASSERT_TRUE(AddHistoryItem(document,
                                       {.Revfrom = step.section('>', 0, 0), .Revto = step.section('>', 1)}));
        QStringList found;
        for (const HistoryItem& step : historyOf(document)) found += step.Revto;
        EXPECT_EQ(found.join(' '), order);
    }
    // Any number of them is shown at once.
    BorrowedTable("HISTORY")->execute(
        "WITH [n]([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 4000) "
        "INSERT INTO [HISTORY] ([Dwgno],[Sheetno],[Revfrom],[Revto]) SELECT ?,'99',[i],[i] + 1 FROM [n]",
        {deck.DWGNO});
    QElapsedTimer since;
    since.start();
    EXPECT_EQ(historyOf({deck.DWGNO, "99", "MAIN"}).size(), 4000);
    EXPECT_LT(since.elapsed(), 5000);
}

TEST(History, BelongsToAllRevisionsOfANumber) {
    const TestDataSet data;
    EXPECT_TRUE(AddHistoryItem(deck, {"0", "B", "01-02-2024", "ENGINEER", QString(400, 'x'), ""}));
    EXPECT_TRUE(
        AddHistoryItem({"BR-1000-A", "01", "MAIN"}, {"0", "A", "01-02-2024", "ENGINEER", "First Issue", ""}));
    const struct {
        const char *number, *sheet, *legend;
        bool has;
    } cases[] = {{"BR-100-C", "01", "C", true},    {"BR-100-C", "02", "C", false},
                 {"BR-100-B", "01", "", true},     {"BR-10-A", "01", "A", false},
                 {"BR-1000-10", "01", "10", true}, {"BR-1000", "01", "", false}};
    for (const auto& [number, sheet, legend, has] : cases) {
        DocRecord document;
        document.DWGNO = number;
        document.SHEETNO = sheet;
        document.REVDESCRIPTION = legend;
        EXPECT_EQ(fnBaseDwgHasHistory(document), has) << number << ' ' << sheet;
    }
}

TEST(History, OfDevelopmentLosesNothingOnTheWayToTheArchive) {
    const TestDataSet data;
    for (const char* note : {"first life", "second life"}) {
        EXPECT_TRUE(AddDevHistoryItem(deck, {"1", "01-02-2024", "10:00:00", "ENGINEER", note}));
        EXPECT_TRUE(AddDevHistoryItem(deck, {"1", "01-02-2024", "11:00:00", "ENGINEER", "too late"}));
        EXPECT_TRUE(DevHistArch(deck.DWGNO, deck.SHEETNO));
    }
    EXPECT_EQ(count("DEVHISTORY", "MAIN"), 0);
    EXPECT_EQ(count("DEVHISTORY", "ARCH", "[reason] = 'first life' OR [reason] = 'second life'"), 2);
}

TEST(Distribution, NobodyHasBeenSentTheNextRevisionYet) {
    const TestDataSet data;
    clocks::hold(QDateTime({2024, 6, 20}, {9, 0}));
    // Its maker may write the sheet in another way.
    const DocKey next{"BR-100-C", "1.", "MAIN"};
    EXPECT_TRUE(AddDistributionItem(next, {"READER", "19/06/2024"}));
    EXPECT_TRUE(AddDistributionItem(next, {"TOWN", "19/06/2024", "The draft", false, true, "T-0"}));
    for (const DistributionItem& item : {DistributionItem{"CLIENT", "01/02/2024", "Sent", true, true, "T-1"},
                                         {"client", "01/03/2024", "Sent again", false, true, "T-2"},
                                         {"TOWN", "01/02/2024", "Sent", false, true, "T-1"},
                                         {"TOWN", "01/03/2024", "Wants two copies"},
                                         {"READER", "01/03/2024"}})
        EXPECT_TRUE(AddDistributionItem(deck, item));
    const QList<DistributionItem> sent = LoadDistributionList(deck);
    EXPECT_TRUE(DistDupe(deck, next));

    QStringList waiting;
    for (const DistributionItem& item : LoadDistributionList(next))
        if (!item.Actioned && !item.Returned && item.TransID.isEmpty())
            waiting.append(item.Name.toUpper() + ' ' + item.Date + ' ' + item.Comment);
    EXPECT_EQ(waiting,
              (QStringList{"CLIENT 20/06/2024 ", "READER 19/06/2024 ", "TOWN 20/06/2024 Wants two copies"}));
    EXPECT_EQ(LoadDistributionList(deck).size(), sent.size());
    clocks::hold({});
}

TEST(Distribution, SaysWhatWasSentWhereTheDocumentIsByThen) {
    const TestDataSet data;
    const DocKey archivedMeanwhile{"BR-100-A", "01", "MAIN"}, recycledMeanwhile{"BR-999-A", "01", "MAIN"};
    for (const QString transmittal : {"T-9", ""}) {  // a print has none
        ASSERT_TRUE(AddDistributionItem({"BR-100-A", "01", "ARCH"}, {.Name = "CLIENT"}));
        EXPECT_TRUE(AddDistributionItems({archivedMeanwhile, recycledMeanwhile, deck},
                                         {.Name = "CLIENT", .Actioned = true, .TransID = transmittal}));
        const QString sent = "[NAME] = 'CLIENT' AND [ACTIONED] <> 0 AND [TRANSID] = '" + transmittal + '\'';
        EXPECT_EQ(count("DISTRIBUTION", "ARCH", "[DWGNO] = 'BR-100-A' AND " + sent), 1);
        EXPECT_EQ(count("DISTRIBUTION", "ARCH", "[DWGNO] = 'BR-100-A' AND [ACTIONED] = 0"), 0);
        EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[DWGNO] = 'BR-100-B' AND " + sent), 1);
        EXPECT_EQ(count("DISTRIBUTION", "MAIN", sent), 1);
    }
}

TEST(Distribution, WhoeverWasListedWithHisNameAndAddressNoLongerWaitsOnceHeHasBeenSentIt) {
    const TestDataSet data;
    ASSERT_TRUE(AddDistributionItem(deck, {.Name = "Jo Smith <jo@x.example>"}));
    EXPECT_TRUE(AddDistributionItems({deck}, {.Name = "jo@x.example", .Actioned = true, .TransID = "T-9"}));
    EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[DWGNO] = 'BR-100-B' AND [ACTIONED] = 0"), 0);
}

TEST(Distribution, KeepsSeveralRowsOfOnePerson) {
    const TestDataSet data;
    const ScriptedPerson person;
    for (int copy = 0; copy < 2; ++copy)
        EXPECT_TRUE(AddDistributionItem(deck, {"CLIENT", "01/02/2024", "Sent"}));
    EXPECT_FALSE(AddDistributionItem(deck, {"*DELETE*", "01/02/2024", ""}));
    EXPECT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(AddDistributionItem(deck, {"READER", "01/02/2024", "Sent"}));
    const BorrowedTable rows("DISTRIBUTION", "MAIN");
    const int id = rows->value("SELECT MAX([ID]) FROM [DISTRIBUTION] WHERE [NAME] = 'CLIENT'").toInt();
    EXPECT_TRUE(AddDistributionItem(deck, {"CLIENT", "01/02/2024", "Came back", true, true, "", id}));
    EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[NAME] = 'CLIENT'"), 2);
    EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[COMMENT] = 'Came back' AND [RETURNED] = -1"), 1);
    DeleteDistributionItem(deck, "CLIENT");
    EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[DWGNO] = 'BR-100-B'"), 1);
    DeleteDistributionItem(deck, "*DELETE*");
    EXPECT_EQ(count("DISTRIBUTION", "MAIN", "[DWGNO] = 'BR-100-B'"), 0);
}

TEST(Transmittals, GetTheirDateAndCreator) {
    const TestDataSet data;
    {
        const BorrowedTable table("TRANSTBL");
        table->catalogue().dropColumn("TRANSTBL", "FAO");
    }
    TransHeader header{.Transid = "T-900"};
    SaveTransHeader(header);
    EXPECT_EQ(header.By, "MANAGER");
    EXPECT_TRUE(header.Date.isValid());
    header.FAO = "The Town Clerk";
    SaveTransHeader(header);
    EXPECT_EQ(count("TRANSTBL", "MAIN", "[TRANSID] = 'T-900' AND [FAO] = 'The Town Clerk'"), 1);
}

TEST(ActivityLog, SumsTheTimeOfEditing) {
    const TestDataSet data;
    const ScriptedPerson person;
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "01", "", "Checked In", "TIMING", 1.0 / 24));
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "01", "", "Checked In", "TIMING", 0.5 / 24));
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "01", "", "Abandon Changes", "ABORT", 3));
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "02", "", "Checked In", "TIMING", 0.25));
    EXPECT_FALSE(AddLogEntry("", "01", "", "Checked In", "TIMING", 9));
    EXPECT_TRUE(AddLogEntry(deck.DWGNO, "01", "", "User deleted a file",
                            "File was deleted from the Properties Dialogue"));
    EXPECT_DOUBLE_EQ(GetDocUsageTime(deck.DWGNO, "01"), 0.0625);
    EXPECT_DOUBLE_EQ(GetDocUsageTime(deck.DWGNO, "01", "READER"), 0);
    EXPECT_DOUBLE_EQ(GetProjectUsageTime("BRIDGE"), 0.3125);
    EXPECT_EQ(count("LOGTBL", "LOGDB", "[OPERATION] = 'File was deleted from the Prop'"), 1);

    const BorrowedTable log("LOGTBL", "LOGDB");
    log->execute("DROP TABLE [LOGTBL]");
    EXPECT_FALSE(AddLogEntry(deck.DWGNO, "01", "", "Issued", "Issued"));
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_TRUE(
        person.messages[0].text.startsWith("Vellumark has been unable to write to the log database."));
}

TEST(Trays, HoldEachDocumentOnceAndFindItsRegister) {
    const TestDataSet data;
    glb_IntCurrentDesktop = 2;
    QString source;
    EXPECT_TRUE(AddToDeskTray(deck.DWGNO, "01", "", source));
    EXPECT_EQ(source, "MAIN");
    EXPECT_FALSE(AddToDeskTray(deck.DWGNO, "01", "", source));
    EXPECT_TRUE(
        AddToDeskTable({.DWGNO = "OLD-1", .SHEETNO = "01", .PROJECT = "BRIDGE", .ACCESS = -1}, "DESKTABLE2"));
    EXPECT_TRUE(AddToDeskTable({.DWGNO = "BR-100-A", .SHEETNO = "01", .DBSOURCE = "ARCHDB"}, "DESKTABLE4"));
    const auto in = [](const QString& table, const QString& condition) {
        return desktopDb().value("SELECT COUNT(*) FROM [" + table + "] WHERE " + condition).toInt();
    };
    EXPECT_EQ(in("DESKTABLE2", "[DBSOURCE] = 'SCAN' AND [SELECTED] = 0 AND [DISPLAY] <> 0"), 1);
    EXPECT_EQ(in("DESKTABLE0", "[DBSOURCE] = 'ARCH'"), 1);

    EXPECT_TRUE(RemoveFromDeskTray("OLD-1", "01", ""));
    EXPECT_EQ(in("DESKTABLE2", "1 = 1"), 1);
    EXPECT_TRUE(RemoveFromDeskTray("", "", ""));
    EXPECT_EQ(in("DESKTABLE2", "1 = 1"), 1) << "nothing names no document";
    EXPECT_THROW(EmptyDeskTable("DESKTABLE2; DROP"), Failure);
    ClearDeskTray(2);
    EXPECT_EQ(in("DESKTABLE2", "1 = 1"), 0);
    glb_IntCurrentDesktop = 0;
}
