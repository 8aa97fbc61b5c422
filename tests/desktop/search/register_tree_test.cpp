#include "desktop/search/register_tree.h"

#include <gtest/gtest.h>

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/search/search.h"
#include "foundation/user.h"
#include "lifecycle/archive/relations.h"
#include "register/state.h"
#include "startup/state.h"
#include "support/data_set.h"
#include "support/database_server.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

const DocKey deck{"BR-100-B", "01", "MAIN"}, sections{"BR-100-B", "02", "MAIN"},
    parapet{"BR-200-B", "01", "MAIN"}, hall{"SC-100-A", "01", "MAIN"}, scan{"OLD-1", "01", "SCAN"};

class RegisterTrees : public testing::Test {
protected:
    RegisterTrees() { glb_IntCurrentDesktop = 0; }
    ~RegisterTrees() override {
        glb_blnSecIssuedDocOnly = false;
        glb_ServerSettings = {};
    }

    database::Connection& main() { return data.databases.connection("MAIN"); }
    void define(const QString& tree, const QString& type, const QList<std::array<const char*, 3>>& rows) {
        for (const auto& [container, name, description] : rows)
            data.databases.insert("CRVDB", "REGTREE",
                                  {"Regtreename", "TYPE", "CONTAINER", "NAME", "DESCRIPTION"},
                                  {tree, type, container, name, description});
    }
    static QStringList texts(const std::optional<QList<FieldValue>>& values) {
        QStringList all;
        for (const FieldValue& value : values.value()) all.append(value.text);
        return all;
    }

    TestDataSet data;
    ScriptedPerson person;
};

}  // namespace

TEST_F(RegisterTrees, AreReadAsTheSiteDefinedThemAndEndWhereTheyLeadBack) {
    define("Handover", "REG",
           {{"NONE", "TEXTS", "Texts"},
            {"NONE", "DRAWINGS", "Drawings"},
            {"drawings", "STEEL", "Steelwork"},
            {"STEEL", "PLATES", "Plates"},
            {"PLATES", "Drawings", "Back at the top"}});
    define("Round", "FIELD", {{"NONE", "ONE", "PROJECT"}, {"ONE", "TWO", "TYPO"}, {"TWO", "one", "ISSUE"}});
    EXPECT_EQ(registerTreeNames(), (QStringList{"By Project", "Handover", "Round"}));

    QStringList folders;
    const RegisterTree handover = readRegisterTree("Handover");
    for (const RegisterFolder& folder : handover.folders)
        folders.append(folder.parent + '/' + folder.caption + (folder.empty ? "." : ""));
    EXPECT_EQ(handover.kind, RegisterTree::Kind::Folders);
    EXPECT_EQ(folders, (QStringList{"/Drawings", "/Texts.", "DRAWINGS/Steelwork", "STEEL/Plates."}));

    const RegisterTree round = readRegisterTree("Round");
    EXPECT_EQ(round.levels, (QStringList{"PROJECT", "TYPO", "ISSUE"}));
    EXPECT_EQ(knownLevels(round.levels, "MAIN"), QStringList{"PROJECT"});
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "The register has no field \"TYPO\"");
    EXPECT_EQ(readRegisterTree("Gone").kind, RegisterTree::Kind::None);

    // The program would end when it lets go of one that never ends.
    for (const char* type : {"REG", "FIELD"}) {
        main().execute(
            "WITH [n]([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 1000) INSERT INTO "
            "[REGTREE] ([Regtreename],[TYPE],[CONTAINER],[NAME],[DESCRIPTION]) SELECT 'Deep ' || ?,?,"
            "CASE [i] WHEN 1 THEN 'NONE' ELSE ? || ([i] - 1) END, ? || [i],'PROJECT' FROM [n]",
            {type, type, type, type});
        const RegisterTree deep = readRegisterTree(QString("Deep ") + type);
        EXPECT_EQ(deep.folders.size() + deep.levels.size(), 100);
    }
}

TEST_F(RegisterTrees, AValueFindsItsDocumentsWhateverItsSpelling) {
    main().execute("UPDATE [NEWMAIN] SET [DRGTYPE] = 'O''Néill*A' WHERE [DWGNO] = 'BR-100-B'");
    main().execute("UPDATE [NEWMAIN] SET [DRGTYPE] = ' o''nÉill*a' WHERE [DWGNO] = 'BR-200-B'");
    main().execute("UPDATE [NEWMAIN] SET [DRGTYPE] = NULL WHERE [DWGNO] = 'BR-300-A'");
    const auto projects = readFieldValues("MAIN", "PROJECT");
    ASSERT_EQ(texts(projects), (QStringList{"BRIDGE", "SCHOOL"}));
    const auto types = readFieldValues("MAIN", "DRGTYPE", projects->first().documents);
    ASSERT_EQ(texts(types).size(), 2) << "and Detail, of an older parapet";

    const auto neill = std::find_if(types->begin(), types->end(),
                                    [](const FieldValue& value) { return value.text.contains('*'); });
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(SQLSearchByADO("MAIN", neill->documents));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList{deck, sections, parapet}));

    // Numbers, dates and switches are found again, too.
    for (const QString field : {"REV", "DATE", "ARCHIVE"}) {
        const auto values = readFieldValues("MAIN", field);
        ASSERT_FALSE(values->isEmpty()) << qUtf8Printable(field);
        person.answers = {ask::Answer::Yes};
        EXPECT_TRUE(SQLSearchByADO("MAIN", values->first().documents)) << qUtf8Printable(field);
    }
    EXPECT_EQ(texts(readFieldValues("ARCH", "DRGTYPE")), QStringList{"Plan"});
}

TEST_F(RegisterTrees, ShowNoValueOfWhatMayNotBeSeen) {
    main().execute(
        "INSERT INTO [SECPROJECT] ([PROJECT],[NAME],[TYPE],[exist]) VALUES ('SCHOOL','EVA','P',-1)");
    main().execute(
        "INSERT INTO [SECURITYTBL] ([DWGNO],[SHEETNO],[PERSON],[TYPE],[exist]) VALUES "
        "('BR-300-A','01','EVA','P',-1), ('BR-100-B','01','EVA','P',-1), ('BR-200-A','01','READER','P',-1)");
    main().execute("UPDATE [NEWMAIN] SET [DRGTYPE] = 'Model' WHERE [DWGNO] = 'SC-100-A'");
    glb_strUserName = "READER";
    EXPECT_EQ(texts(readFieldValues("MAIN", "PROJECT")), (QStringList{"BRIDGE", "SCHOOL"}));

    glb_ServerSettings.ProjectSecurity = glb_ServerSettings.DocumentSecurity = true;
    EXPECT_EQ(texts(readFieldValues("MAIN", "PROJECT")), QStringList{"BRIDGE"});
    EXPECT_EQ(texts(readFieldValues("MAIN", "DRGTYPE")), (QStringList{"Detail", "Section"}));
    glb_blnSecIssuedDocOnly = true;
    EXPECT_EQ(texts(readFieldValues("MAIN", "ISSUE")), (QStringList{"ISSUED", "ISSUED_"}));
    glb_blnSecIssuedDocOnly = false;
    glb_strUserName = "MANAGER";
    EXPECT_EQ(texts(readFieldValues("MAIN", "PROJECT")), (QStringList{"BRIDGE", "SCHOOL"}));
}

TEST_F(RegisterTrees, AFolderHoldsADocumentOnceAndBringsWhatTheRegisterHas) {
    fileInFolder({parapet, deck, scan}, "STEEL");
    fileInFolder({deck}, "STEEL");
    fileInFolder({hall}, "OTHER");
    EXPECT_EQ(main().value("SELECT COUNT(*) FROM [TREEGROUP]").toInt(), 4);

    person.answers = {ask::Answer::No, ask::Answer::Yes};
    EXPECT_FALSE(LoadTreeGroupDocs("STEEL", "MAIN"));
    EXPECT_TRUE(GetDeskDocs(DeskDocs::All).isEmpty());
    EXPECT_TRUE(LoadTreeGroupDocs("STEEL", "MAIN"));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList{deck, parapet}));
    EXPECT_TRUE(person.messages[0].text.contains("2 item(s)"));
    EXPECT_FALSE(LoadTreeGroupDocs("EMPTY", "MAIN"));
    EXPECT_TRUE(person.messages.constLast().text.startsWith("Vellumark was unable to find any items"));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All).size(), 2);

    // What is archived is found in its folders there.
    fileInFolder({{"BR-100-A", "01", "MAIN"}}, "STEEL");
    EXPECT_EQ(ArchiveTreeGroup("BR-100-A", "01"), 0);
    person.answers = {ask::Answer::Yes};
    EXPECT_TRUE(LoadTreeGroupDocs("STEEL", "ARCH"));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), (QList<DocKey>{{"BR-100-A", "01", "ARCH"}}));
}

TEST_F(RegisterTrees, AreTheSameOnAServer) {
    const ServerDatabase server;
    database::Connection direct(database::Kind::Server);
    direct.open(server.source());
    for (const char* table : {"NEWMAIN", "REGTREE", "TREEGROUP"})
        direct.catalogue().createTable(singleDatabaseName("MAIN", table),
                                       data.databases.columns("MAIN", table));
    CloseAllConnections();
    glb_strDbKind = "ADOSQL";
    fnSaveProvider(server.source(), "%", "_", "AUTO");
    OpenDatabases();
    direct.execute(
        "INSERT INTO [NEWMAIN] ([DWGNO],[SHEETNO],[PROJECT],[DRGTYPE],[REV]) VALUES "
        "('BR-100-B','01','BRIDGE','Plan',1), ('BR-200-B','01','Bridge','Detail',2), "
        "('SC-100-A','01','SCHOOL','Plan',2), ('SC-200-A','01',NULL,'Plan',2)");

    const auto projects = readFieldValues("MAIN", "PROJECT");
    ASSERT_EQ(projects->size(), 2);
    const auto types = readFieldValues("MAIN", "DRGTYPE", projects->first().documents);
    EXPECT_EQ(texts(types), (QStringList{"Detail", "Plan"}));
    person.answers = {ask::Answer::Yes, ask::Answer::Yes};
    EXPECT_TRUE(SQLSearchByADO("MAIN", types->last().documents));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList{deck});
    fileInFolder({parapet, parapet}, "STEEL");
    EXPECT_TRUE(LoadTreeGroupDocs("STEEL", "MAIN"));
    EXPECT_EQ(GetDeskDocs(DeskDocs::All), QList{parapet});
    glb_strProvider.clear();
}
