#include <QDataStream>
#include <QScopedValueRollback>

#include "foundation/provided.h"
#include "foundation/schema_upkeep.h"
#include "foundation/user.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/session/at_work.h"
#include "platform/clock/clock.h"
#include "register/activity.h"
#include "register/trustees.h"
#include "startup/user_profile.h"
#include "submissions/applications.h"
#include "submissions/applications_fixture.h"
#include "submissions/attachments.h"
#include "submissions/contact.h"
#include "submissions/counters.h"
#include "submissions/providers.h"
#include "submissions/publish_requests.h"
#include "submissions/publish_tables.h"
#include "submissions/server_logs.h"
#include "submissions/tasks.h"
#include "support/both_kinds.h"

namespace {

using ask::Answer;

DocKey key(const QString& number) {
    return {number, "01", "MAIN"};
}

DocRecord document(const QString& number) {
    return findDocument(number, "01", "MAIN").value();
}

QString tasks() {
    return contentOf("TASKLIST", "TESSER", "[TASKID],[SUBID],[TaskType],[TaskSubType]");
}

class SubmissionsOnBoth : public OnBothKinds {
protected:
    SubmissionsOnBoth() {
        addApplications(data);
        LoadUserProfile("MANAGER");
        clocks::hold(QDateTime({2026, 3, 5}, {14, 30, 9}));
    }
    ~SubmissionsOnBoth() override { clocks::hold({}); }

    QString registering(const QString& number, const QList<Answer>& answers = {Answer::Yes, Answer::Yes}) {
        person.answers = answers;
        requestRegistration(document(number));
        return said(person);
    }

    ScriptedPerson person;
};

class SubmissionRules : public testing::Test {
protected:
    SubmissionRules() { addApplications(data); }

    TestDataSet data;
    ScriptedPerson person;
};

TEST_P(SubmissionsOnBoth, QueuesEachRequestOnceAndWholeOrNotAtAll) {
    change("COUNTERS", "TESSER", "UPDATE @ SET [TASKID] = NULL");
    change("TASKDOC", "TESSER", "DROP TABLE @");
    glb_strUserName = "ENGINEER";
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("ENGINEER", "P", "SUB1-1-1/A", "01", {.Exist = true, .View = true});
    EXPECT_TRUE(registering("SUB1-1-1/A").startsWith("You do not have the rights to change"));
    glb_strUserName = "MANAGER";
    EXPECT_TRUE(registering("BR-300-A").startsWith("You can only register via"));
    EXPECT_TRUE(registering("SUB1/PP-A").startsWith("Please select the actual Application form"));
    EXPECT_TRUE(registering("BR-100-B").startsWith("This document doesnt have a Submission ID"));
    EXPECT_TRUE(
        registering("SUB1-1-1/A", {Answer::Yes, Answer::No}).startsWith("This Submission already has"));
    EXPECT_EQ(tasks(), "");

    registering("SUB2-1-1/A");
    registering("SUB1-1-1/A");
    change("TASKLIST", "TESSER", "UPDATE @ SET [SUBID] = 'sub2' WHERE [TASKID] = '1'");
    change("TASKDOC", "TESSER", "UPDATE @ SET [DWGNO] = 'sub2-1-1/a'");
    for (const char* again : {"SUB2-1-1/A", "SUB1-0012-1/A"})
        EXPECT_TRUE(registering(again).endsWith("Please process it in Tesser Server !!")) << again;
    addResultTask(document("SUB1-1-1/A"), "APPROVED");
    addResultTask(document("BR-100-B"), "REJECTED");
    EXPECT_EQ(tasks(), "1 sub2 SYNC MANAGER; 2 SUB1 BC-SYNC MANAGER; 3 SUB1 RESULT APPROVED");
    EXPECT_EQ(contentOf("TASKDOC", "TESSER", "*"), "1 sub2-1-1/a 01 MAIN");

    const QScopedValueRollback<bool> submissionsOn(glb_blnTesser, true);
    ForLifeCycle provider;
    const Provided<Publishing> publishing(provider);
    leaveOldNumber({"SUB2-1-1/A", "01", "SCAN"}, {"S-7", "01", "MAIN"});  // a scan had that number, too
    leaveOldNumber({"SUB2-1-1/A", "01", "MAIN"}, {"SUB2-1-1/B", "01", "MAIN"});
    EXPECT_EQ(contentOf("TASKDOC", "TESSER", "*"), "1 SUB2-1-1/B 01 MAIN") << "the server still finds it";

    change("TASKLIST", "TESSER", "DELETE FROM @");
    fnRenameField("TESSER", "TASKDOC", "DBSOURCE", "OTHER");
    EXPECT_TRUE(registering("SUB2-1-1/A").contains("subCreateTask:"));
    EXPECT_EQ(tasks(), "") << "a task without its document";

    for (const int days : {-3, -1, -2})
        change("ERRORLOG", "TESSER",
               "INSERT INTO @ ([ERRORTYPE],[ERRORDESCRIPTION],[ERRORTIME]) VALUES (?,?,?)",
               {"SUBCHECK", "Submissions Check Complete", clocks::now().addDays(days)});
    requestCheckForApplications();
    const QString first = said(person);
    EXPECT_TRUE(first.startsWith("The last check was done at 04/03/2026 14:30\r\n") &&
                first.endsWith("|Request Completed"));
    requestCheckForApplications();
    EXPECT_TRUE(
        said(person).startsWith("A request to check submissions already exists, created 05/03/2026 14:30"));
    EXPECT_EQ(tasks(), "4 NA CHECKSUBS MANAGER");

    change("TASKLIST", "TESSER", "DELETE FROM @");
    change("COUNTERS", "TESSER", "DELETE FROM @");
    requestCheckForApplications();
    EXPECT_TRUE(said(person).endsWith("no task id, so nothing was requested"));
    EXPECT_EQ(tasks(), "");
}

TEST_P(SubmissionsOnBoth, ReadsOlderTablesAndMakesMissingOnes) {
    {
        const BorrowedTable settings("GENERALSETTINGS", "TESSER"), log("SUBMISSIONLOG", "TESSER");
        for (const char* column : {"NOTIFY", "SendReceipts"})
            settings->catalogue().dropColumn(settings.name(), column);
        log->catalogue().dropColumn(log.name(), "PPREF");
    }
    LoadGeneralSettings();
    EXPECT_EQ(said(person), "");
    EXPECT_EQ(glb_strBcIDField, "VMUSER10");
    EXPECT_TRUE(glb_blnRegisterInVellumark && !glb_strTesserTempDir.isEmpty());
    EXPECT_TRUE(fnDoesFieldExist("TESSER", "GENERALSETTINGS", {"NOTIFY"}, false));

    change("SUBMISSIONLOG", "TESSER", "INSERT INTO @ ([SUBID],[BCREF],[MAILADDRESS]) VALUES (?,?,?)",
           {"SUB1", "26/1", "smtp:a@b;" + QString(100, ' ') + "c@d"});
    fnRenameField("TESSER", "SUBMISSIONLOG", "BCREF", "VMREFERENCE");
    EXPECT_EQ(LoadSubLog({}, "26/1").value().SUBID, "SUB1");
    EXPECT_EQ(fnGetAppContactEmail(key("SUB1-1-1/A")), "a@b; c@d");
    EXPECT_EQ(fnGetAppContactEmail(key("SUB2-1-1/A")), "");

    for (const char* table : {"PublishTag", "PublishRequest"}) change(table, "MAIN", "DROP TABLE @");
    const DocKey main = key("X"), archived{"X", "01", "ARCH"};
    for (const DocKey& one : {main, main, archived}) subSetPublishTag(one, true);
    subSetPublishTag(archived, false);
    EXPECT_EQ(contentOf("PublishTag", "MAIN", "*"), "X 01 MAIN");
    EXPECT_EQ(arePublishable({archived, key("x")}), (QList{false, true}));
    AddPublishRequest(main, "", "26/1", false);
    change("PublishRequest", "MAIN", "UPDATE @ SET [FAILED] = ?", {true});
    for (int twice = 0; twice < 2; ++twice) AddPublishRequest(main, "", "26/2", true);
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID],[COMMENT],[PUB_BY],[FAILED],[UNPUB]"),
              "26/2 05:03:2026 14:30:09 MANAGER False True");
    // Who prevents publishing takes back what was asked for, but nothing that is to be withdrawn, also if it
    // was to be published anew instead.
    for (const bool unpublish : {true, false}) {
        person.answers = {ask::Answer::No};  // it would stay on the site under the other applicant's case
        AddPublishRequest(main, "", "26/3", unpublish);
        AddPublishRequest(main, "", "26/2", unpublish);
        subSetPublishTag(main, false);
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID],[UNPUB]"), "26/2 True");
    }
    change("PublishRequest", "MAIN", "DELETE FROM @");  // the submission server has done it
    AddPublishRequest(main, "", "26/2", false);
    subSetPublishTag(main, false);
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID]"), "");

    person.messages.clear();
    EXPECT_EQ(fnFindDocBySubID({}, "26/1").size(), 1);
    EXPECT_EQ(subGetNewAttNo(key("SUB1-1-1/A"), "A"), "SUB1-13-1/A");
    // Many offices deal with no applications.
    for (const char* statement : {"DELETE FROM @", "DROP TABLE @"}) {
        change("GENERALSETTINGS", "TESSER", statement);
        LoadGeneralSettings();
    }
    EXPECT_EQ(said(person), "");
}

ON_FILES_AND_SERVER(SubmissionsOnBoth);

TEST_F(SubmissionRules, WhoStartsWithoutTheSettingsIsToldThatApplicationsHaveNoReferences) {
    change("GENERALSETTINGS", "TESSER", "DROP TABLE @");
    change("GENERALSETTINGS", "TESSER", "CREATE VIEW @ AS SELECT * FROM [MOVED AWAY]");
    LoadGeneralSettings();
    EXPECT_EQ(glb_strBcIDField, "");
    EXPECT_TRUE(said(person).contains("before you deal with applications")) << said(person).toStdString();
}

TEST_F(SubmissionRules, IdsAreThePrefixAndTheNextNumber) {
    change("COUNTERS", "TESSER", "UPDATE @ SET [SUBID] = 41, [SUBPREFIX] = ' SUB ', [TASKID] = 9");
    const char* cases[][2] = {{"SUB", "SUB42"}, {"task", "10"}, {"CHASE", "1"}, {"OTHER", ""}};
    for (const auto& [kind, id] : cases) EXPECT_EQ(GetRecID(kind), id);
    EXPECT_EQ(GetTesserPrefix("sub").value().last, 42);
}

TEST_F(SubmissionRules, AddedDocumentsAreNumberedAfterTheHighest) {
    const char* cases[][2] = {
        {"SUB1/PP-A", "SUB1-15-1/B"}, {"SUB2-1-1/A", "SUB2-14-1/B"}, {"SUB_-7-1/A", "SUB_-3-1/B"}};
    change("NEWMAIN", "ARCH", "UPDATE @ SET [DWGNO] = 'SUB2-9-1/A'");
    change("TRANSENTRIES", "MAIN", "INSERT INTO @ ([TRANSID],[DWGNO]) VALUES ('T1','SUB2-10-1/A')");
    EXPECT_TRUE(AddLogEntry("SUB2-11-1/A", "01", "", "Document was sent to recycle", "Recycle"));
    for (const auto& [application, number] : cases)
        EXPECT_EQ(subGetNewAttNo(key(application), "B", 2), number);
    EXPECT_EQ(additionTo({.ISSUE = "ISSUED", .TMPOS = "SUB1-0-1/A"}, "C:\\Reply.PDF").TMPOS, "");
    EXPECT_EQ(subGetNewAttNo(key("OLD-1"), "A"), "");
    EXPECT_TRUE(said(person).startsWith("Couldn't create a new document number"));
}

TEST_F(SubmissionRules, AReferenceIsFoundInFoldersFurtherUpAndCirclesEnd) {
    EXPECT_TRUE(Addtofold(key("SUB1-0012-1/A"), key("BR-300-A")));
    EXPECT_TRUE(Addtofold(key("BR-300-A"), key("BR-100-B")));
    EXPECT_TRUE(Addtofold(key("BR-100-B"), key("BR-300-A")));
    EXPECT_EQ(subGetRelatedBoID(key("BR-100-B")), "26/1");
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = ''");
    EXPECT_EQ(subGetRelatedBoID(key("BR-100-B")), "");

    // A letter can be taken off the web site after its application was archived, and isn't published there
    // when it has come into another one.
    change("NEWMAIN", "ARCH", "UPDATE @ SET [VMUSER10] = '26/7' WHERE [DWGNO] = 'BR-100-A'");
    EXPECT_TRUE(Addtofold({"BR-100-A", "01", "ARCH"}, key("SC-100-A")));
    EXPECT_EQ(subGetRelatedBoID(key("SC-100-A")), "") << "it may have been taken out of it since";
    EXPECT_EQ(subGetRelatedBoID(key("SC-100-A"), true), "26/7");
    EXPECT_TRUE(Addtofold(key("BR-300-A"), key("SC-100-A")));
    EXPECT_EQ(subGetRelatedBoID(key("SC-100-A"), true), "");

    // Anybody can write to a shared database.
    const auto addChain = [](const QString& table, const QString& columns) {
        change(table, "MAIN",
               "WITH RECURSIVE [each]([n]) AS (SELECT 1 UNION ALL SELECT [n] + 1 FROM [each] WHERE [n] < "
               "20000) INSERT INTO @ " +
                   columns + " FROM [each]");
    };
    addChain("NEWMAIN", "([DWGNO],[SHEETNO]) SELECT [n], '01'");
    addChain("FOLDERTBL",
             "([FDWGNO],[FSHEETNO],[FDBSOURCE],[CDWGNO],[CSHEETNO],[CDBSOURCE]) "
             "SELECT [n] + 1, '01', 'MAIN', [n], '01', 'MAIN'");
    EXPECT_EQ(subGetRelatedBoID(key("1")), "") << "as often as somebody deletes what lies so deep";
}

TEST_F(SubmissionRules, WhatIsAddedToAClosedApplicationBelongsToItsLastForm) {
    const DocRecord plan = document("SUB1-0012-1/A");
    DocRecord form = document("SUB1-1-1/A");
    change("NEWMAIN", "MAIN", "DELETE FROM @ WHERE [DWGNO] = 'SUB1-1-1/A'");
    change("FOLDERTBL", "MAIN", "DELETE FROM @");
    form.DBSOURCE = "ARCH";
    for (const char* legend : {"A", "1"}) {  // corrected, and then approved
        form.DWGNO = QString("SUB1-1-1/") + legend;
        form.REVDESCRIPTION = legend;
        ASSERT_TRUE(fnSaveDoc(form, SaveMode::New));
        ASSERT_TRUE(Addtofold(GetDocKey(form), GetDocKey(plan)));
        ++form.REV;
    }
    EXPECT_EQ(formOf(plan).DWGNO, "SUB1-1-1/1");

    DocRecord next = plan;
    next.DWGNO = "SUB1-0012-1/B";
    next.REVDESCRIPTION = "B";
    next.ISSUE = "RELEASED_FOR_CHANGE";
    ASSERT_TRUE(fnSaveDoc(next, SaveMode::New));
    change("NEWMAIN", "MAIN", "UPDATE @ SET [ISSUE] = 'ISSUED_' WHERE [DWGNO] = 'SUB1-0012-1/A'");
    EXPECT_EQ(formOf(next).DWGNO, "SUB1-1-1/1");
}

TEST_F(SubmissionRules, ALetterToAPrivateApplicationIsAsPrivate) {
    LoadUserProfile("MANAGER");
    for (const char* folder : {"SUB1-1-1/A", "BR-100-B"})
        SetDocTrustee("ENGINEER", "P", folder, "01", TrusteeRights::all());
    const std::pair<const char*, int> cases[] = {{"SUB1-1-1/A,01,MAIN", 2}, {"BR-100-B,01,MAIN", 0}};
    for (const auto& [folder, trustees] : cases) {
        DocRecord letter = document("BR-300-A");
        letter.SEEDFILE = letter.DWGFILE;
        letter.DWGNO = QString("LETTER-%1-A").arg(trustees);
        // It begins as a copy of the last one.
        ASSERT_TRUE(subRegisterDoc(letter, {.folder = folder, .original = {key("BR-300-A"), true}}))
            << said(person).toStdString();
        EXPECT_EQ(docTrustees(letter.DWGNO, "01").size(), trustees) << folder;
    }
}

TEST_F(SubmissionRules, ASearchShowsOnlyWhatTheUserMaySeeAndTrustsNoFieldName) {
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/1' WHERE [DWGNO] IN ('BR-300-A', 'SC-100-A')");
    change("NEWMAIN", "SCAN", "UPDATE @ SET [VMUSER10] = '26/1'");
    change("SECURITYTBL", "MAIN",
           "INSERT INTO @ ([Dwgno],[Sheetno],[Person],[Type],[exist],[View]) VALUES (?,?,?,?,?,?)",
           {"SC-100-A", "01", "ENGINEER", "P", true, true});
    glb_ServerSettings.DocumentSecurity = true;
    glb_strUserName = "READER";
    QStringList numbers;
    for (const DocRecord& found : fnFindDocBySubID({}, "26/1")) numbers.append(found.DWGNO);
    EXPECT_EQ(numbers, (QStringList{"SUB1-1-1/A", "OLD-1"}));

    for (const char* field : {"", "DWGNO] <> '' OR [VMUSER10"}) {
        glb_strBcIDField = field;
        EXPECT_TRUE(fnFindDocBySubID({}, "26/1").isEmpty());
        EXPECT_TRUE(said(person).startsWith("fnFindDocBySubID:")) << field;
    }
}

/// A cabinet of one file.
QByteArray cabinetOf(const QByteArray& name, const QByteArray& content, bool compressed = false) {
    // A compressed block is a signature and a deflate stream, without the size, header and checksum around
    // it.
    const QByteArray block = compressed ? "CK" + qCompress(content).mid(6).chopped(4) : content;
    const auto dataAt = quint32(36 + 8 + 16 + name.size() + 1);
    const auto size = quint16(content.size()), blockSize = quint16(block.size());
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out.writeRawData("MSCF", 4);
    out << 0u << dataAt + 8 + blockSize << 0u << 44u << 0u << quint16(0x0103) << quint16(1) << quint16(1)
        << 0u << quint16(0);
    out << dataAt << quint16(1) << quint16(compressed);  // the folder
    out << quint32(size) << 0u << 0u << 0u;              // the file
    out.writeRawData(name.constData(), int(name.size() + 1));
    out << 0u << blockSize << size;  // its one block, without a checksum
    return bytes + block;
}

using at_work::SessionTest;

TEST_F(SessionTest, WhatIsHalfWrittenIsntPublishedInPlaceOfWhatWasMeant) {
    const QScopedValueRollback submissionsOn(glb_blnTesser, true);
    ForLifeCycle site;
    const Provided<Publishing> provided{site};
    subSetPublishTag(GetDocKey(minutes()), true);
    ASSERT_TRUE(AddPublishRequest(GetDocKey(minutes()), "", "26/1", false));
    ASSERT_TRUE(open("/OPEN"));
    EXPECT_TRUE(at_work::checkIn());
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID]") + said(person), "26/1");
    edit("We refuse, bec");
    EXPECT_TRUE(at_work::checkIn());
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID]"), "");
    EXPECT_TRUE(said(person).contains("Choose Publish again once it is finished"));
    EXPECT_TRUE(fnIsDocPublishable(GetDocKey(minutes())));  // its signatures may publish it
}

TEST(SubmissionAttachments, ExpandStaysInItsFolderAndCountsOnlyWhatItWrote) {
    const TestDrives drives;
    files::createFolder("C:\\WORK\\A1");
    const QByteArray whole = cabinetOf("PLAN.XML", "new");
    const struct {
        QString name, expected;
        QByteArray cabinet;
        bool expands;
    } cases[] = {{"A1", "PLAN.XML", whole, true},
                 {"A1", "PLAN.XML", cabinetOf("PLAN.XML", "new", true), true},
                 {"A1", "PLAN.XML", cabinetOf("PLAN.XML", "new", true).chopped(2), false},
                 {"A1", "PLAN.XML", cabinetOf("..\\..\\PLAN.XML", "new"), true},
                 {"A1", "PLAN.XML", cabinetOf("OTHER.XML", "new"), false},
                 {"A1", "PLAN.XML", whole.chopped(2), false},
                 {"..", "PLAN.XML", whole, false}};
    for (const auto& one : cases) {
        files::write("C:\\WORK\\A1\\PLAN.XML", "old");
        files::write("C:\\WORK\\IN.CAB", one.cabinet);
        clsAttachment list;
        const clsAttachment::Selection first{.index = list.Add(one.name, "C:\\WORK\\IN.CAB", "a 1.cab")};
        list.SetAttachValue(first, &AttachmentItem::FileName, one.expected);
        EXPECT_EQ(list.Expand(first, "C:\\WORK\\"), one.expands) << &one - cases;
        EXPECT_EQ(list.item(first).ExpandedFile, one.expands ? "C:\\WORK\\A1\\PLAN.XML" : "");
        EXPECT_EQ(files::read("C:\\WORK\\A1\\PLAN.XML"), one.expands ? "new" : "old");
        EXPECT_FALSE(files::exists("C:\\PLAN.XML"));
    }
}

TEST(SubmissionAttachments, AreFoundByFileNameOrPlace) {
    clsAttachment list;
    for (const QString name : {"a", "b", "c"}) list.Add(name, {}, name + ".txt");
    EXPECT_EQ(list.Add("B.TXT", {}, "d.txt"), 0);
    EXPECT_EQ(list.Error(), "Exists");
    EXPECT_TRUE(list.Delete({"B.txt"}));
    EXPECT_FALSE(list.Delete({.index = 3}));
    for (const char* application : {"APP1", "app1", "APP2"}) list.AddApplication({.index = 2}, application);
    EXPECT_EQ(list.ReturnAttachNames({"c.txt"}), (QStringList{"APP1", "APP2"}));
}

TEST(SubmissionRunner, EndsAProgramThatTakesTooLong) {
    vmTesser runner;
    EXPECT_TRUE(runner.RunapCompletelySilentTimeOut({"sleep", {"600"}}, std::chrono::milliseconds(50)));
    EXPECT_TRUE(runner.Terminated);
    EXPECT_TRUE(runner.RunapCompletelySilentTimeOut({"true", {}}, std::chrono::minutes(1)));
    EXPECT_FALSE(runner.Terminated);
    EXPECT_FALSE(runner.RunapCompletelySilentTimeOut({"no such program", {}}, std::chrono::minutes(1)));
}

TEST(SubmissionContact, ComposesNameAndTelephone) {
    clsContact contact;
    contact.SurName = "Smith";
    contact.Tel_LocalTelNo = "123";
    EXPECT_EQ(contact.Name() + '|' + contact.Telephone(), "Smith|123");
    contact.title = "Mr";
    contact.ForeName = "John";
    contact.Tel_NationalTelCode = "0";
    contact.Tel_ExtensionNo = "4";
    EXPECT_EQ(contact.Name() + '|' + contact.Telephone(), "Mr.John Smith|0123 Ext.4");
}

}  // namespace
