// What an application receives: its applicants' papers, and what consultations bring back.

#include <QScopedValueRollback>

#include "config/state.h"
#include "docfiles/application_papers.h"
#include "foundation/provided.h"
#include "lifecycle/gates.h"
#include "lifecycle/import/check.h"
#include "platform/zip/zip.h"
#include "register/folders.h"
#include "register/history.h"
#include "register/save.h"
#include "register/trustees.h"
#include "transmittals/inbound/receiver.h"
#include "transmittals/services.h"
#include "viewer/file_settings.h"

using namespace receiving;

namespace {

struct NumberingApplications : Applications {
    QString fnGetAppContactEmail(const DocKey&) override { return {}; }
    QString applicationReference(const DocRecord&) override { return {}; }
    QString subGetNewAttNo(const DocKey&, const QString& suffix, int offset) override {
        return first == 0 ? QString() : QString("APP-%1-1/%2").arg(first + offset).arg(suffix);
    }
    int first = 2;  ///< none for a folder that isn't numbered as an application
};

/// Keeps what a document held when somebody forbade to publish it.
struct PublishingAll : Publishing {
    bool isPublishable(const QList<DocKey>&) override { return true; }
    bool mayBePublic(const QList<DocKey>&) override { return true; }
    QString backOfficeId(const DocRecord&, bool, const QString&) override { return {}; }
    bool AddPublishRequest(const DocRecord&, const QString&, bool) override { return true; }
    std::optional<QString> referenceFor(const DocRecord&, bool, const QString&) override { return {}; }
    void prevent(const DocRecord& document) override { prevented = files::read(document.DWGFILE); }
    bool takeBackRequest(const DocRecord&) override { return false; }
    void requestsFollow(const DocKey&, const DocKey&) override {}
    void staysOffWebSite(const DocKey&, const DocKey&) override {}
    QByteArray prevented;
};

class ReceivingForAnApplication : public Receiving {
protected:
    void SetUp() override {
        Receiving::SetUp();
        application = registered("BR-300-A");
        application.VMUSER4 = "S77";
        delivery.addToApplication(application);
    }

    NumberingApplications applications;
    const Provided<Applications> provided{applications};
    const QScopedValueRollback<QString> submission{glb_strSubIDField, "VMUSER4"};
    DocRecord application;
};

TEST_F(ReceivingForAnApplication, AConsultationBringsMarkupsBackAndNewDocuments) {
    const DocRecord marked = registered("BR-100-B"), unmarked = registered("BR-100-B", "02");
    ASSERT_TRUE(AddHistoryItem(GetDocKey(marked), {.Revfrom = "A", .Revto = "B", .reason = "Wider deck"}));
    const QByteArray drawing = files::read(marked.DWGFILE);
    for (const char* name : {"Service.XML", "Old.002", "Thumbs.db", "._Reply.docx", "~$Reply.docx"})
        file(name);
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(delivery.header().TransID, "1");

    for (const QString& name :
         QStringList{marked.DRGNO + ".PDF", marked.DRGNO + ".001", marked.DRGNO + ".XCM",
                     unmarked.DRGNO + ".PDF", "ConsultationComments.TXT", "Site.010"})
        file(name);
    const QString returned = "C:\\In\\" + unmarked.DRGNO + ".PDF";
    clsRxViewSettings(returned).Save();  // somebody has looked at it
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(ReadTransmittalInRec("2").value().From, "Parley Folder:C:\\In");
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "BR-100-B|BR-100-B|BR-100-B|APP-2-1/1|APP-3-1/1");
    delivery = Delivery();
    delivery.LoadGridXmitIn(*ReadTransmittalInRec("2"));
    EXPECT_EQ(runImport(), "4 imported, 1 failed");
    EXPECT_TRUE(told().contains("written his remarks into it")) << "somebody has changed the file itself";
    files::write(returned, files::read(unmarked.DWGFILE));
    delivery.CheckInXmitDocList();
    delivery.toggleTick(0);
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    EXPECT_EQ(told(), "");
    EXPECT_TRUE(delivery.rows().isEmpty());

    EXPECT_TRUE(files::exists(marked.FILEDESC + ".001") && files::exists(marked.FILEDESC + ".XCM"));
    EXPECT_EQ(files::read(marked.DWGFILE), drawing);
    EXPECT_EQ(historyOf(GetDocKey(marked)).value(0).reason, "Wider deck");
    EXPECT_EQ(ReturnFolderSubEntries(GetDocKey(application)).size(), 2);
    const DocRecord site = registered("APP-3-1/1");
    EXPECT_EQ(site.TITLE + '|' + site.VMUSER4 + '|' + site.DRAWNBY,
              "Site.010 Added on 05/03/2007|S77|MANAGER");

    delivery.addToApplication(application);
    applications.first = 4;
    files::write("C:\\In\\ConsultationComments.TXT", "of the second round");
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(staged(3).DWGNO + '|' + staged(3).TITLE, "APP-2-1/1|Vellumark Parley Online Comments");
    const QByteArray earlier = files::read(registered("APP-2-1/1").DWGFILE);
    PublishingAll publishing;
    const Provided<Publishing> webSite{publishing};
    (void)runImport();
    EXPECT_EQ(publishing.prevented, earlier) << "the server may look at any moment";
    EXPECT_EQ(files::read(registered("APP-2-1/1").DWGFILE), "of the second round");
    const QString where = told().section("The earlier comments are at ", 1).section("\r\n", 0, 0).trimmed();
    EXPECT_EQ(files::read(where), earlier) << where.toStdString();
    // Somebody chooses the folder of the first one again.
    files::createFolder("C:\\First");
    files::copy(where, "C:\\First\\ConsultationComments.TXT");
    QFile first(files::native("C:\\First\\ConsultationComments.TXT"));
    ASSERT_TRUE(first.open(QFile::ReadWrite) &&
                first.setFileTime(QDateTime::currentDateTime().addDays(-7), QFile::FileModificationTime));
    first.close();
    delivery.receiveConsultation("C:\\First");
    EXPECT_TRUE(delivery.rows()[0].COMMENTS.startsWith("Earlier comments"));
    EXPECT_EQ(runImport(), "0 imported, 0 failed");
    EXPECT_EQ(files::read(registered("APP-2-1/1").DWGFILE), "of the second round");
    // Some pack them with what shows them.
    files::createFolder("C:\\Third");
    zips::pack({file("ConsultationComments.DOCX"), file("ConsultationComments.PDF")},
               "C:\\Third\\ConsultationComments.ZIP", {});
    delivery.receiveConsultation("C:\\Third");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(ReturnFolderSubEntries(GetDocKey(application)).size(), 2) << "nothing is registered twice";
}

TEST_F(Receiving, WhatTakesThePlaceOfAPublicFormIsNewToTheWebSite) {
    PublishingAll publishing;
    const Provided<Publishing> webSite{publishing};
    const QByteArray allowed = files::read(registered("BR-300-A").DWGFILE);
    delivery.receive({file("BR-300_01_A.TXT")});
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(publishing.prevented, allowed);
    EXPECT_TRUE(told().contains("isn't published until you choose Allow Publish"));
}

TEST_F(Receiving, WhoseReplacementFailsIsToldThatThePublicFormIsAllowedNoMore) {
    PublishingAll publishing;
    const Provided<Publishing> webSite{publishing};
    const QString ours = files::native(registered("BR-300-A").DWGFILE);
    const auto full = files::onTaking([&](const QString& path, files::Taking how) {
        if (path == ours && how == files::Taking::Changed) throw Failure("The disk is full");
    });
    delivery.receive({file("BR-300_01_A.TXT")});
    solve(0, solutions::replace);
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_FALSE(publishing.prevented.isEmpty());
    EXPECT_TRUE(told().contains("isn't published until you choose Allow Publish")) << told().toStdString();
}

TEST_F(ReceivingForAnApplication, RemarksMayComePackedWithTheirDrawing) {
    delivery.receive({file("Stair.DWG")});
    const QString number = delivery.rows()[0].DWGNO;
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord ours = registered(number);
    // The drawing that was sent for comment still lies beside the answers.
    const QString sent = "C:\\Back\\" + ours.DRGNO + ".DWG";
    files::createFolder("C:\\Back");
    files::copy(ours.DWGFILE, sent);
    zips::pack({sent, file(ours.DRGNO + ".003")}, sent + ".ZIP", {});
    delivery.receiveConsultation("C:\\Back");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(told(), "");
    EXPECT_TRUE(files::exists(ours.FILEDESC + ".003"));

    // Others write them into its plot.
    zips::pack({sent, file(ours.DRGNO + ".PDF")}, sent + ".ZIP", {});
    delivery.receiveConsultation("C:\\Back");
    EXPECT_EQ(runImport(), "0 imported, 2 failed");
    EXPECT_TRUE(told().contains(".PDF may hold remarks, and is left out"));
    solve(0, solutions::cancel);
    solve(1, solutions::nextSheet);
    EXPECT_EQ(runImport(), "2 imported, 0 failed");
    EXPECT_EQ(registered(number, "02").EXT, ".PDF");
}

TEST_F(ReceivingForAnApplication, CommentsReplaceNoDocument) {
    // Somebody has named them after the document that they are about, or after one of another application.
    const DocRecord plan = registered("BR-100-B");
    const QByteArray drawing = files::read(plan.DWGFILE);
    for (const char* ending : {".ConsultationComments.TXT", ".PDF.ConsultationComments.TXT"}) {
        file(plan.DRGNO + ending);
        delivery.receiveConsultation("C:\\In");
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << ending;
        files::remove("C:\\In\\" + plan.DRGNO + ending);
        EXPECT_EQ(files::read(registered("BR-100-B").DWGFILE), drawing) << ending;
    }
    EXPECT_EQ(ReturnFolderSubEntries(GetDocKey(application)).size(), 2);
}

TEST_F(ReceivingForAnApplication, CommentsReplaceNoneOnAnotherApplication) {
    delivery.receiveConsultation(file("ConsultationComments.TXT").section('\\', 0, -2));
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    const DocRecord ours = registered("APP-2-1/1");
    // They lie in the other one's folder as an example.
    DocRecord other = registered("BR-100-B");
    other.VMUSER4 = "S78";
    ASSERT_TRUE(Addtofold(GetDocKey(other), GetDocKey(ours)));
    delivery.addToApplication(other);
    applications.first = 4;
    files::write("C:\\In\\ConsultationComments.TXT", "on the other one");
    delivery.receiveConsultation("C:\\In");
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_EQ(files::read(ours.DWGFILE), "ConsultationComments.TXT");
    EXPECT_EQ(files::read(registered("APP-4-1/1").DWGFILE), "on the other one");
}

TEST_F(ReceivingForAnApplication, AnswersAboutAnotherOneAreAskedAbout) {
    file(registered("BR-100-B").DRGNO + ".PDF");
    file("ConsultationComments.TXT");
    ASSERT_TRUE(Createfold("BR-100-B", "01", "BRIDGE", "MAIN"));
    // The second one has come with the same submission, as a case of its own.
    for (const char* cameWith : {"S78", "S77"}) {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [VMUSER4] = ? WHERE [DWGNO] = 'BR-100-B'",
                                          {cameWith});
        for (const bool isWanted : {false, true}) {
            delivery.LoadGridXmitIn({});
            person.answers = {isWanted ? ask::Answer::Yes : ask::Answer::No};
            delivery.receiveConsultation("C:\\In");
            EXPECT_TRUE(told().contains("belongs to another application than BR-300-A")) << cameWith;
            EXPECT_EQ(delivery.header().TransID.isEmpty(), !isWanted) << cameWith;
        }
    }
}

TEST_F(ReceivingForAnApplication, NobodyDrawsOnOtherDrawingsThanThoseThatHeWasAskedAbout) {
    const DocRecord plan = registered("BR-100-B");
    for (const char* type : {".PDF", ".777"}) file(plan.DRGNO + type);
    for (const auto& [column, value] : {std::pair{"PROJECT", "SCHOOL"}, {"VMUSER4", "S78"}}) {
        const BorrowedTable documents("NEWMAIN");
        const QString where = " WHERE [DWGNO] = 'BR-100-B' AND [SHEETNO] = '01'", name = column;
        const QVariant before = documents->value("SELECT [" + name + "] FROM " + documents.quoted() + where);
        const auto set = [&](const QVariant& now) {
            documents->execute("UPDATE " + documents.quoted() + " SET [" + name + "] = ?" + where, {now});
        };
        set(value);
        person.answers = {ask::Answer::Yes};
        delivery.receiveConsultation("C:\\In");
        EXPECT_EQ(runImport(), "0 imported, 0 failed") << column;
        EXPECT_FALSE(files::exists(plan.FILEDESC + ".777")) << column;
        set(before);
    }
    for (const char* project : {"BRIDGE", "SCHOOL"}) {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [PROJECT] = ? WHERE [DWGNO] = 'BR-100-B'",
                                          {project});
        delivery.receiveConsultation("C:\\In");
        EXPECT_EQ(runImport(), "1 imported, 0 failed") << project;
        EXPECT_TRUE(files::exists(plan.FILEDESC + ".777"));
        files::remove(plan.FILEDESC + ".777");
        ASSERT_TRUE(Addtofold(GetDocKey(application), GetDocKey(plan)));  // the form has moved
    }
    // With a submission of its own it is an amended plan, or an example from another case.
    for (const char* number : {"BR-100-B", "BR-200-A"}) {
        BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [VMUSER4] = 'S78' WHERE [DWGNO] = ?",
                                          {number});
        const bool isExample = plan.DWGNO != number;
        ASSERT_TRUE(!isExample || Addtofold(GetDocKey(registered(number)), GetDocKey(plan)));
        person.answers = {ask::Answer::Yes};
        delivery.receiveConsultation("C:\\In");
        EXPECT_EQ(runImport(), isExample ? "0 imported, 0 failed" : "1 imported, 0 failed");
    }
}

TEST_F(ReceivingForAnApplication, LinksShowNobodyElsesFiles) {
    const DocRecord marked = registered("BR-100-B");
    files::write("C:\\Private.PDF", "salaries");
    files::createFolder("C:\\Back");
    const QString secret = files::native("C:\\Private.PDF"), folder = files::native("C:\\Back\\");
    files::write("C:\\Back\\" + marked.DRGNO + ".PDF", files::read(marked.DWGFILE));
    for (const QString& name : {QString("Plan.PDF"), marked.DRGNO + ".004"})
        ASSERT_TRUE(QFile::link(secret, folder + '/' + name));
    ASSERT_TRUE(QFile::copy(secret, folder + "/x\\..\\..\\Private.PDF"));
    delivery.receiveConsultation("C:\\Back");
    EXPECT_EQ(column(&ImportFileRecord::DWGNO), "BR-100-B");
    EXPECT_EQ(told(), "These are links to other folders, and are left out:\r\nPlan.PDF");
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().contains(".004 is a link")) << told().toStdString();
    EXPECT_FALSE(files::exists(marked.FILEDESC + ".004"));

    person.answers = {ask::Answer::No};
    delivery.receive({"C:\\Back\\Plan.PDF"});
    EXPECT_EQ(told(),
              "These are links to other folders:\r\nPlan.PDF\r\nTake in the files that they lead to ?");
    EXPECT_EQ(column(&ImportFileRecord::SHORTFILE), marked.DRGNO + ".PDF");

    // Another delivery is unpacked into the folder before this one is imported.
    files::write("C:\\Back\\Site.PDF", "from outside");
    delivery.receive({"C:\\Back\\Site.PDF"});
    files::remove("C:\\Back\\Site.PDF");
    ASSERT_TRUE(QFile::link(secret, folder + "/Site.PDF"));
    person.answers = {ask::Answer::No};
    EXPECT_EQ(runImport(), "0 imported, 1 failed");
    EXPECT_TRUE(told().startsWith("These are links to other folders:\r\nSite.PDF"));
}

TEST_F(ReceivingForAnApplication, NoPaperMayBeARevisionOfAnotherApplicants) {
    delivery.receive({file("Site plan Rev A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    DocRecord other = registered("BR-100-B");
    other.VMUSER4 = "S78";
    delivery.addToApplication(other);
    applications.first = 4;
    delivery.receive({file("Site plan Rev B.PDF")});
    EXPECT_EQ(delivery.rows().last().COMMENTS, isNew);
}

TEST_F(ReceivingForAnApplication, ASubmittedPlanStaysOnRecordWhenItIsAmended) {
    delivery.SetTransInValue("ISSUE", "REGISTERED");
    delivery.receive({file("Site plan Rev A.PDF")});
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    delivery.SetTransInValue("ISSUE", "ISSUED");
    delivery.receive({file("Site plan Rev B.PDF")});
    ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
    delivery.editSelected("SHORTDWGNO", "APP-2-1");
    solve(0, firstSolution(0));
    EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
    EXPECT_TRUE(findDocument("APP-2-1/B", "1", "MAIN") && findDocument("APP-2-1/A", "1", "ARCH"));

    delivery.SetTransInValue("ISSUE", "REGISTERED");
    for (const char* name : {"Site plan Rev C.PDF", "Site plan Rev D.PDF"}) {
        delivery.receive({file(name)});
        ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
        delivery.editSelected("SHORTDWGNO", "APP-2-1");
        solve(0, firstSolution(0));
        (void)runImport();
        EXPECT_TRUE(findDocument("APP-2-1/C", "1", "MAIN")) << name;
    }
}

TEST_F(ReceivingForAnApplication, AnOlderPlanOrTheSameOneAsADrawingComesInForceForNoAmendedOne) {
    for (const char* status : {"REGISTERED", "ISSUED"})
        for (const char* revision : {"A.PDF", "B.DWG"}) {
            const QString house = QString("%1 %2 Site plan Rev ").arg(status, QString(revision).right(3));
            applications.first += 10;
            delivery.SetTransInValue("ISSUE", status);
            delivery.receive({file(house + "B.PDF")});
            const QString number = delivery.rows()[0].DWGNO;
            EXPECT_EQ(runImport(), "1 imported, 0 failed");
            const QString other = file(house + revision);
            files::write(other, house.toUtf8());
            delivery.receive({other});
            ASSERT_TRUE(delivery.SelectInXmitDocRow(0));
            delivery.editSelected("SHORTDWGNO", number.section('/', 0, 0));
            solve(0, firstSolution(0));
            EXPECT_EQ(runImport(), "1 imported, 0 failed") << told().toStdString();
            EXPECT_TRUE(findDocument(number, "1", "MAIN")) << revision;
            EXPECT_FALSE(findDocument(number.section('/', 0, 0) + "/C", "1", "MAIN")) << revision;
        }
}

TEST_F(ReceivingForAnApplication, AFurtherSheetLiesWithTheFirstOneAlsoWhereAnotherIsProtected) {
    BorrowedTable("NEWMAIN")->execute(
        "UPDATE [NEWMAIN] SET [VMUSER4] = 'S77' WHERE [DWGNO] = 'BR-300-A' OR ([DWGNO] = 'BR-100-B' AND "
        "[SHEETNO] = '01')");
    ASSERT_TRUE(Addtofold(GetDocKey(application), GetDocKey(registered("BR-100-B"))));
    SetDocTrustee("ENGINEER", "P", "BR-100-B", "02", {true, true});
    Delivery other;
    ASSERT_TRUE(other.fnCreateInboundTransmittal("Smith"));
    other.SetTransInValue("project", "BRIDGE");
    other.receive({file("BR-100_01_B Calculation.PDF")});
    ASSERT_TRUE(other.SelectInXmitDocRow(0));
    other.chooseSolution(solutions::nextSheet);
    EXPECT_EQ(other.RunImport().imported, 1) << told().toStdString();
    EXPECT_EQ(docTrustees("BR-100-B", "03").size(), 2);
    EXPECT_TRUE(foldersAround(registered("BR-100-B", "03")).contains(GetDocKey(application)));
}

TEST_F(ReceivingForAnApplication, WhatIsAddedToAPrivateOneIsAsPrivateWhateverItsNumber) {
    SetDocTrustee("READER", "P", "BR-300-A", "01", TrusteeRights::all());
    for (const int first : {2, 0}) {
        applications.first = first;
        delivery.receive({file(QString("Complaint %1.PDF").arg(first))});
        const ImportFileRecord row = delivery.rows().value(0);
        EXPECT_EQ(runImport(), "1 imported, 0 failed");
        EXPECT_FALSE(docTrustees(row.DWGNO, row.SHEETNO).isEmpty()) << row.DWGNO.toStdString();
    }
}

TEST_F(ReceivingForAnApplication, EachPaperGetsANumberOfItsOwn) {
    // A colleague lists another plan at the same time.
    applications.first = 7;
    Delivery colleague;
    for (Delivery* one : {&colleague, &delivery}) {
        one->addToApplication(application);
        ASSERT_TRUE(one->fnCreateInboundTransmittal("PLANNER"));
        one->receive({file(one == &delivery ? "Süd.PDF" : "Site.PDF")});
    }
    EXPECT_EQ(colleague.RunImport().imported, 1);
    applications.first = 8;
    EXPECT_EQ(runImport(), "1 imported, 0 failed");
    EXPECT_TRUE(told().contains("The number of Süd.PDF is now APP-8-1/1."));
    EXPECT_TRUE(registered("APP-7-1/1").TITLE.startsWith("Site") &&
                registered("APP-8-1/1").TITLE.startsWith("Süd"));

    delivery.receive({file("Sued Index b.PDF")});
    EXPECT_EQ(column(&ImportFileRecord::COMMENTS).section('|', -1),
              "Ok. May be a revision of APP-8-1/1 Sht. 01. If so, give it that number");
    ASSERT_TRUE(delivery.SelectInXmitDocRow(int(delivery.rows().size()) - 1));
    delivery.editSelected("SHORTDWGNO", "APP-8-1/1");
    EXPECT_TRUE(delivery.rows().last().COMMENTS.contains("Exists"))
        << delivery.rows().last().COMMENTS.toStdString();

    application.PROJECT = "SCHOOL";
    applications.first = 10;
    delivery.addToApplication(application);
    zips::pack({file("Later.PDF")}, "C:\\In\\Later.ZIP", {});
    files::write("C:\\In\\Nothing.ZIP", {});
    delivery.receive({"C:\\In\\Later.ZIP", "C:\\In\\Nothing.ZIP"});
    EXPECT_EQ(staged(int(delivery.rows().size()) - 2).PROJECT, "SCHOOL") << "not the delivery's";
    EXPECT_EQ(delivery.rows().at(delivery.rows().size() - 2).COMMENTS.section('.', 0, 0), "Ok")
        << "an application's files stay as they came";
    EXPECT_TRUE(delivery.rows().last().COMMENTS.startsWith("The file is empty"));

    // Whoever may not release adds each state of a plan as a document.
    delivery.receive({file("Süd Index c.PDF")});
    const QString latest = delivery.rows().last().DWGNO;
    (void)runImport();
    ASSERT_GT(latest.size(), qsizetype(strlen("APP-8-1/1")));
    delivery.receive({file("Süd Index d.PDF"), "C:\\In\\Süd Index c.PDF"});
    const QString next = delivery.rows()[delivery.rows().size() - 2].COMMENTS,
                  same = delivery.rows().last().COMMENTS;
    EXPECT_TRUE(next.contains(latest + " Sht")) << next.toStdString();
    EXPECT_TRUE(same.startsWith("Has come already")) << same.toStdString();
    // Nobody needs a number for what isn't wanted, also when a colleague takes the one that it had.
    solve(int(delivery.rows().size()) - 1, solutions::cancel);
    DocRecord his = registered("APP-8-1/1");
    his.DWGNO = delivery.rows().last().DWGNO;
    ASSERT_TRUE(fnSaveDoc(his, SaveMode::New));
    delivery.CheckInXmitDocList();
    EXPECT_EQ(delivery.rows().last().DWGNO, his.DWGNO);
    delivery.receive({file("Süd Index e.TXT")});
    EXPECT_TRUE(delivery.rows().last().COMMENTS.contains(latest + " Sht"))
        << "it came as another type before";
}

}  // namespace
