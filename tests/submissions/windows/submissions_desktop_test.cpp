#include <QComboBox>
#include <QDialog>
#include <QScopedValueRollback>

#include "config/windows/property_grid.h"
#include "desktop/desk_documents.h"
#include "detail/services.h"
#include "docfiles/services.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/create/register_document.h"
#include "lifecycle/gates.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "platform/clock/clock.h"
#include "platform/files/lines.h"
#include "platform/gateway/gateway.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tool_bar.h"
#include "register/add_to_desk.h"
#include "register/trustees.h"
#include "submissions/applications.h"
#include "submissions/applications_fixture.h"
#include "submissions/providers.h"
#include "submissions/publish_requests.h"
#include "submissions/publish_tables.h"
#include "submissions/publishing.h"
#include "support/desktop.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"
#include "workflow/actions.h"
#include "workflow/follow_up.h"
#include "workflow/office.h"
#include "workflow/start.h"

namespace {

class SubmissionsDesktop : public DesktopTest {
protected:
    SubmissionsDesktop() {
        addApplications(data);
        change("INTERFACE", "MAIN", "UPDATE @ SET [Col8] = 'PUBLISHABLE' WHERE [Name] = 'DRAW'");
    }

    /// What the list shows: each number with its last column.
    static QString listed() {
        const DeskGrid& grid = Form::of<Folfound>().desk().grid();
        QStringList rows;
        for (int row = grid.firstRow(); row <= grid.lastRow(); ++row)
            rows.append(grid.documentAt(row).DWGNO + ' ' + grid.text(row, DeskColumns::Configured + 7));
        rows.sort();
        return rows.join("; ");
    }

    static qint32 askToDisplay(const QString& reference) {
        FerrylinkGateway client;
        FLXML& request = client.requestObject();
        request.setFieldValue(request.FieldIndex("APPNO"), reference);
        return client.Request(request, ferrylink::display);
    }

    struct Viewer : FullView {
        void subLoadFullView(const DocRecord& document, bool, bool) override {
            opened.append(document.DWGNO);
        }
        QStringList opened;
    } viewer;
    Provided<FullView> providedViewer{viewer};
    QScopedValueRollback<bool> submissionsOn{glb_blnTesser, true};
};

TEST_F(SubmissionsDesktop, AnswersDoneOnlyWhenADocumentReachedTheDesk) {
    Folfound& desktop = openDesktop();
    for (const char* unknown : {" ", "26/9"}) EXPECT_EQ(askToDisplay(unknown), 0) << unknown;
    {
        const Form::Blocked waitsForAnAnswer(&desktop);
        EXPECT_EQ(askToDisplay("26/1"), 0);
    }
    EXPECT_EQ(listed(), "");

    EXPECT_EQ(askToDisplay(" 26/1 "), ferrylink::done);
    EXPECT_EQ(glb_CurrentDoc.DWGNO, "SUB1-1-1/A");
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/1' WHERE [DWGNO] = 'SUB1-0012-1/A'");
    EXPECT_EQ(askToDisplay("26/1"), ferrylink::done);
    EXPECT_EQ(listed(), "SUB1-0012-1/A No; SUB1-1-1/A No");
    EXPECT_EQ(desktop.desk().grid().documentAt(desktop.desk().grid().currentRow()), CurrentDocument::key());
    EXPECT_EQ(viewer.opened, QStringList("SUB1-1-1/A")) << "several aren't opened";

    Form::unloadAll({"Folfound"});
    EXPECT_EQ(askToDisplay("26/1"), ferrylink::nobodyAnswered);
    provided<Desktop>()->show("26/1");
    EXPECT_EQ(said(person), "");
}

TEST_F(SubmissionsDesktop, PublishesAFolderWithTheReferenceOfItsForm) {
    Folfound& desktop = openDesktop();
    const auto requests = [] { return contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"); };
    // Another application has the plan as an example.
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/7' WHERE [DWGNO] = 'SUB2-1-1/A'");
    ASSERT_TRUE(Addtofold({"SUB2-1-1/A", "01", "MAIN"}, {"SUB1-0012-1/A", "01", "MAIN"}));
    selectDocument("SUB1-0012-1/A");
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    EXPECT_EQ(listed(), "SUB1-0012-1/A Yes; SUB1-1-1/A Yes");
    EXPECT_EQ(CurrentDocument::key().DWGNO, "SUB1-1-1/A");
    EXPECT_TRUE(desktop.menus()["mnuDocPublishPrivateTag"].ticked());
    choose("mnuDocPublishFoldPublish");
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 False; SUB1-1-1/A 26/1 True");

    choose("mnuDocPublishPrivateTag");
    EXPECT_FALSE(desktop.menus()["mnuDocPublishPrivateTag"].ticked());
    EXPECT_EQ(listed(), "SUB1-0012-1/A Yes; SUB1-1-1/A No");
    choose("mnuDocPublishSinglePublish");
    EXPECT_EQ(said(person),
              "The document SUB1-1-1/A Sht.01\r\nCould not be published as it is not marked as publishable");
    SubSelectAllDeskDocs();
    choose("mnuDocPublishSelectedUnPublish");
    EXPECT_EQ(said(person), "");
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 True; SUB1-1-1/A 26/1 True");

    // The submission server only notes what it could not do.
    const auto& message = (*desktop.findChild<StatusBar*>("StatusBar1"))["MESSAGE"];
    change("PublishRequest", "MAIN", "UPDATE @ SET [FAILED] = -1, [UNPUB] = 0 WHERE [DWGNO] = 'SUB1-1-1/A'");
    desktop.context().run("mnuDeskUpdate");
    EXPECT_EQ(listed(), "SUB1-0012-1/A Yes; SUB1-1-1/A Failed");
    selectDocument("SUB1-1-1/A");
    EXPECT_EQ(message.text(), "The submission server could not publish this document !!");
    selectDocument("SUB1-0012-1/A");
    EXPECT_EQ(message.text(), "");
    change("PublishRequest", "MAIN", "UPDATE @ SET [FAILED] = -1 WHERE [DWGNO] = 'SUB1-0012-1/A'");
    selectDocument("SUB1-0012-1/A");
    EXPECT_TRUE(message.text().contains("could not take")) << message.text().toStdString();

    // It is asked again.
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_EQ(listed(), "SUB1-0012-1/A Yes; SUB1-1-1/A Failed");
    EXPECT_EQ(message.text(), "Finished Preparing Documents for Publishing");
    SubSelectAllDeskDocs();
    choose("mnuDocPublishSelectedUnPublish");
    EXPECT_EQ(listed(), "SUB1-0012-1/A Yes; SUB1-1-1/A No");

    // What becomes of the other application doesn't change the plan's own page.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    selectDocument("SUB2-1-1/A");
    for (const char* what : {"PrivateTag", "Publish", "PrivateTagPrevent", "UnPublish"})
        choose(QString("mnuDocPublishFold") + what);
    EXPECT_EQ(said(person).count("SUB1-0012-1/A Sht. 01 belongs to another application"), 2);
    EXPECT_EQ(requests(), "SUB2-1-1/A 26/7 True");

    // Amended plans come as a submission of their own, and are on the same page.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/1' WHERE [DWGNO] = 'SUB2-1-1/A'");
    selectDocument("SUB2-1-1/A");
    choose("mnuDocPublishFoldUnPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 True; SUB2-1-1/A 26/1 True");
    // Somebody files one of the forms with the other, and takes all of that off the web site.
    const DocKey forms[] = {{"SUB1-1-1/A", "01", "MAIN"}, {"SUB2-1-1/A", "01", "MAIN"}};
    for (const auto& [from, holder, filed] :
         {std::tuple("SUB2-1-1/A", forms[1], forms[0]), std::tuple("SUB1/PP-A", forms[0], forms[1])}) {
        change("PublishRequest", "MAIN", "DELETE FROM @");
        ASSERT_TRUE(Addtofold(holder, filed));
        selectDocument(from);
        choose("mnuDocPublishFoldUnPublish");
        EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 True; SUB1-1-1/A 26/1 True; SUB2-1-1/A 26/1 True") << from;
        change("FOLDERTBL", "MAIN", "DELETE FROM @ WHERE [FDWGNO] = ? AND [CDWGNO] = ?",
               {holder.DWGNO, filed.DWGNO});
    }
}

TEST_F(SubmissionsDesktop, PublishesWithItsFolderNothingThatWasTakenOffByItself) {
    openDesktop();
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    choose("mnuDocPublishFoldPublish");
    selectDocument("SUB1-0012-1/A");
    choose("mnuDocPublishSingleUnPublish");
    const auto requests = [] { return contentOf("PublishRequest", "MAIN", "[DWGNO],[UNPUB]"); };
    EXPECT_EQ(requests(), "SUB1-0012-1/A True; SUB1-1-1/A False");
    change("PublishRequest", "MAIN", "UPDATE @ SET [BOID] = '26/9' WHERE [DWGNO] = 'SUB1-0012-1/A'");
    person.answers = {ask::Answer::No};
    choose("mnuDocPublishSinglePublish");
    EXPECT_TRUE(said(person).contains("this request would take the place of that one")) << "so it stays off";
    // The next day, when the submission server has met both.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    selectDocument("SUB1-1-1/A");
    for (const char* command : {"mnuDocPublishFoldPrivateTag", "mnuDocPublishFoldPublish"}) {
        choose(command);
        EXPECT_TRUE(said(person).contains("SUB1-0012-1/A Sht. 01 was taken off the web site")) << command;
    }
    EXPECT_EQ(requests(), "SUB1-1-1/A False");
    choose("mnuDocPublishFoldUnPublish");
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A True; SUB1-1-1/A False") << "the case is public again";
    selectDocument("SUB1-0012-1/A");
    choose("mnuDocPublishSinglePublish");
    selectDocument("SUB1-1-1/A");
    change("PublishRequest", "MAIN", "DELETE FROM @");
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A False; SUB1-1-1/A False") << "somebody wanted it there again";
}

TEST_F(SubmissionsDesktop, TakesTheMarkOffAlsoIfAColleagueHasDoneThat) {
    const DocKey form{"SUB1-1-1/A", "01", "MAIN"};
    openDesktop();
    subSetPublishTag(form, true);
    selectDocument(form.DWGNO);
    subSetPublishTag(form, false);
    change("NEWMAIN", "MAIN", "UPDATE @ SET [TITLE] = 'Letter of a neighbour' WHERE [DWGNO] = 'SUB1-1-1/A'");
    choose("mnuDocPublishPrivateTag");
    EXPECT_FALSE(fnIsDocPublishable(form));
    EXPECT_EQ(listed(), "SUB1-1-1/A No");
}

TEST_F(SubmissionsDesktop, SaysWhatIsGoneSinceItWasSelected) {
    openDesktop("ENGINEER");
    glb_blnSecEditDoc = glb_ServerSettings.DocumentSecurity = true;
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"SUB1-0012-1/A", [] { SetDocTrustee("MANAGER", "P", "SUB1-0012-1/A", "01", TrusteeRights::all()); }},
        {"SUB1-1-1/A", [] { change("NEWMAIN", "MAIN", "DELETE FROM @ WHERE [DWGNO] = 'SUB1-1-1/A'"); }}};
    for (const auto& [number, vanish] : cases) {
        selectDocument(number);
        vanish();
        (void)subSetPrivacy(PublishScope::Single, true);
        EXPECT_TRUE(said(person).endsWith(QString(number) + " Sht. 01 Couldn't be located")) << number;
    }
    EXPECT_EQ(contentOf("PublishTag", "MAIN", "[DWGNO]"), "");
}

TEST_F(SubmissionsDesktop, PublishesNoCollectedFileBecauseTheOneBeforeWasAllowed) {
    openDesktop();
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishPrivateTag");
    choose("mnuDocPublishSinglePublish");
    files::write("C:\\Letter.PDF", "of a neighbour");
    DocRecord form = glb_CurrentDoc;
    person.answers = {ask::Answer::Yes};
    ASSERT_TRUE(CollectFile(form, [] { return "C:\\Letter.PDF"; }));
    EXPECT_TRUE(said(person).contains("isn't published until you choose Allow Publish"));
    EXPECT_FALSE(fnIsDocPublishable(GetDocKey(form)));
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "");
}

TEST_F(SubmissionsDesktop, MarksNothingOnALaptopThatOnlyTheOfficePublishes) {
    openDesktop();
    change("NEWMAIN", "MAIN",
           "UPDATE @ SET [ONLINE] = 'REMOTE', [LOCATION] = 'REMOTE<L1' WHERE [DWGNO] = 'SUB1-1-1/A'");
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishPrivateTag");
    EXPECT_TRUE(said(person).contains("Only there it can be published"));
    EXPECT_EQ(contentOf("PublishTag", "MAIN", "[DWGNO]"), "");
}

TEST_F(SubmissionsDesktop, KnowsWhatIsPublicAlsoIfNobodyMayPublishItAnyMore) {
    openDesktop();
    selectDocument("SUB1-1-1/A");
    const auto mayBePublic = [] { return ForLifeCycle().mayBePublic({CurrentDocument::key()}); };
    choose("mnuDocPublishPrivateTag");
    choose("mnuDocPublishSinglePublish");
    change("PublishRequest", "MAIN", "DELETE FROM @");  // the submission server has done it
    choose("mnuDocPublishPrivateTag");
    EXPECT_TRUE(said(person).endsWith("until you choose UnPublish:\r\nSUB1-1-1/A Sht. 01"));
    EXPECT_TRUE(mayBePublic());
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_FALSE(mayBePublic());
    change("PublishRequest", "MAIN", "UPDATE @ SET [FAILED] = -1");
    EXPECT_TRUE(mayBePublic()) << "the server couldn't take it off";
}

TEST_F(SubmissionsDesktop, PublishesNothingThatIsPreventedWhileItAsks) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            subSetPublishTag({"SUB1-1-1/A", "01", "MAIN"}, false);
            return ScriptedPerson::message(message);
        }
    } slow;
    openDesktop();
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishPrivateTag");
    AddPublishRequest(CurrentDocument::key(), "", "26/9", true);
    slow.answers = {ask::Answer::Yes};
    choose("mnuDocPublishSinglePublish");
    EXPECT_TRUE(said(slow).contains("may not be published any more"));
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID],[UNPUB]"), "26/9 True");
}

TEST_F(SubmissionsDesktop, PublishesNoLetterThatIsKeptFromOthersOrRewrittenWhileItAsks) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (message.buttons == ask::Buttons::YesNo) {
                restrictToUser({"SUB1-13-1/A", "01", "MAIN"});
                change("NEWMAIN", "MAIN",
                       "UPDATE @ SET [ISSUE] = '20%-COMPLETE' WHERE [DWGNO] = 'SUB1-14-1/A'");
            }
            return ScriptedPerson::message(message);
        }
    } slow;
    glb_ServerSettings.DocumentSecurity = true;
    openDesktop();
    const DocRecord form = findDocument("SUB1-1-1/A", "01", "MAIN").value();
    DocRecord letter = additionTo(form, "C:\\Letter.PDF");
    letter.ISSUE = "ISSUED";
    letter.VMUSER10 = "26/9";  // it was typed wrongly
    for (const char* number : {"SUB1-13-1/A", "SUB1-14-1/A", "SUB1-15-1/A"}) {
        letter.DWGNO = number;
        ASSERT_TRUE(fnSaveDoc(letter, SaveMode::New));
        ASSERT_TRUE(Addtofold(GetDocKey(form), GetDocKey(letter)));
    }
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    slow.answers = {ask::Answer::Yes};
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "SUB1-0012-1/A; SUB1-1-1/A; SUB1-15-1/A")
        << said(slow).toStdString();
}

TEST_F(SubmissionsDesktop, TellsWhatIsOnTheWebSiteUnderAnotherReference) {
    openDesktop();
    const DocKey letter{"BR-300-A", "01", "MAIN"};
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/2' WHERE [DWGNO] = 'SUB2-1-1/A'");
    for (const char* form : {"SUB1-1-1/A", "SUB2-1-1/A"}) {
        ASSERT_TRUE(Addtofold({form, "01", "MAIN"}, letter));
        selectDocument(form);
        choose("mnuDocPublishFoldPrivateTag");
        choose("mnuDocPublishFoldPublish");
    }
    EXPECT_TRUE(said(person).contains("was to be published under the reference 26/1")) << "of both cases";
    selectDocument(letter.DWGNO);
    person.answers = {ask::Answer::Yes};
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_TRUE(said(person).contains("If it was published under 26/"));

    DocRecord corrected = findDocument("SUB1-1-1/A", "01", "MAIN").value();
    corrected.VMUSER10 = "26/11";
    ASSERT_TRUE(subSaveDocProperties(findDocument("SUB1-1-1/A", "01", "MAIN").value(), corrected));
    EXPECT_TRUE(said(person).contains("may be on the web site under 26/1, "));
    EXPECT_FALSE(subRecycleDoc(findDocument("SUB1-1-1/A", "01", "MAIN").value()));
    EXPECT_TRUE(said(person).contains("may be on the web site under 26/11")) << "of what lies in its folder";
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishSinglePublish");
    EXPECT_EQ(said(person), "") << "nobody wants it under the mistyped one";
    choose("mnuDeskTopRegFLSystem");
    EXPECT_TRUE(
        said(person).contains("may be on the web site under 26/11, and can't be taken off there once"));
}

TEST_F(SubmissionsDesktop, PublishesNoLetterUnderAReferenceThatItsApplicationHasNoMore) {
    openDesktop();
    const DocRecord form = findDocument("SUB1-1-1/A", "01", "MAIN").value();
    DocRecord letter = additionTo(form, "C:\\Letter.PDF"), corrected = form;
    for (const char* number : {"SUB1-14-1/A", "SUB1-13-1/A"}) {
        letter.DWGNO = number;
        ASSERT_TRUE(fnSaveDoc(letter, SaveMode::New));
        ASSERT_TRUE(Addtofold(GetDocKey(form), GetDocKey(letter)));
    }
    corrected.VMUSER10 = "26/11";
    ASSERT_TRUE(subSaveDocProperties(form, corrected));
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    const auto requests = [] { return contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"); };
    person.answers = {ask::Answer::No};
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/11 False; SUB1-1-1/A 26/11 False");
    person.answers = {ask::Answer::Yes};
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(said(person).count("SUB1-13-1/A Sht. 01: 26/1 instead of 26/11"), 2) << "once each time";
    EXPECT_TRUE(requests().endsWith("; SUB1-13-1/A 26/11 False; SUB1-14-1/A 26/11 False"));
    selectDocument(letter.DWGNO);
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_TRUE(requests().contains("; SUB1-13-1/A 26/11 True"));
    EXPECT_EQ(said(person), "");
    // A signature may publish a letter, too.
    letter = findDocument(letter.DWGNO, "01", "MAIN").value();
    letter.VMUSER10 = "26/1";
    person.answers = {ask::Answer::No};
    EXPECT_FALSE(subCreatePublishRequest(letter, false));

    // One was meant for another applicant, and has been put into his folder since.
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/2' WHERE [DWGNO] = 'SUB2-1-1/A'");
    change("FOLDERTBL", "MAIN", "DELETE FROM @ WHERE [CDWGNO] = 'SUB1-13-1/A'");
    ASSERT_TRUE(Addtofold({"SUB2-1-1/A", "01", "MAIN"}, GetDocKey(letter)));
    person.answers = {ask::Answer::Yes};
    (void)said(person);
    selectDocument(letter.DWGNO);
    glb_blnSecEditDoc = false;
    choose("mnuDocPublishSinglePublish");
    EXPECT_TRUE(said(person).contains("SUB1-13-1/A Sht. 01: 26/11 instead of 26/2"));
    EXPECT_EQ(findDocument(letter.DWGNO, "01", "MAIN")->VMUSER10, "26/11") << "he may publish, but not edit";
}

TEST_F(SubmissionsDesktop, PublishesWithItsFolderNothingThatIsKeptFromOthers) {
    glb_ServerSettings.DocumentSecurity = true;
    openDesktop();
    restrictToUser({"SUB1-0012-1/A", "01", "MAIN"});
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    EXPECT_EQ(said(person),
              "SUB1-0012-1/A Sht. 01 is kept from others by its trustees. To publish it, select it alone");
    selectDocument("SUB1-0012-1/A");
    SubSelectAllDeskDocs();
    choose("mnuDocPublishSelectedPrivateTag");
    EXPECT_TRUE(said(person).startsWith("SUB1-0012-1/A Sht. 01 is kept from others")) << "nor by Select All";
    EXPECT_EQ(contentOf("PublishTag", "MAIN", "[DWGNO]"), "SUB1-1-1/A");
    selectDocument("SUB1-1-1/A");
    // Where all of it is, that says nothing about a single paper.
    restrictToUser({"SUB1-1-1/A", "01", "MAIN"});
    choose("mnuDocPublishFoldPrivateTag");
    EXPECT_EQ(contentOf("PublishTag", "MAIN", "[DWGNO]"), "SUB1-0012-1/A; SUB1-1-1/A");

    // A legal opinion is in a project of its own.
    change("SECURITYTBL", "MAIN", "DELETE FROM @");
    change("NEWMAIN", "MAIN", "UPDATE @ SET [PROJECT] = 'LEGAL' WHERE [DWGNO] = 'SUB1-0012-1/A'");
    SetProjectTrustee("MANAGER", "P", "LEGAL", TrusteeRights::all());
    glb_ServerSettings.ProjectSecurity = true;
    (void)said(person);
    choose("mnuDocPublishFoldPrivateTag");
    EXPECT_TRUE(said(person).startsWith("SUB1-0012-1/A Sht. 01 is kept from others"));
}

TEST_F(SubmissionsDesktop, TellsThatATypedReferenceIsAnotherApplicants) {
    openDesktop();
    DocRecord form = findDocument("SUB2-1-1/A", "01", "MAIN").value();
    change("NEWMAIN", "ARCH",
           "UPDATE @ SET [VMUSER9] = 'SUB0', [VMUSER10] = '25/9' WHERE [DWGNO] = 'BR-100-A'");
    const std::pair<const char*, const char*> cases[] = {
        {"26/2", ""},
        {"26/1", "26/1 is also the reference of SUB1-1-1/A, which came"},
        {"25/9", "25/9 is also the reference of BR-100-A, which came"},
        {"26/3", ""}};
    for (const auto& [typed, told] : cases) {
        DocRecord edited = form;
        edited.VMUSER10 = typed;
        ASSERT_TRUE(subSaveDocProperties(form, edited));
        const QString text = said(person);
        EXPECT_TRUE(*told ? text.startsWith(told) : text.isEmpty()) << text.toStdString();
        form = edited;
    }
}

TEST_F(SubmissionsDesktop, PublishesNoDecisionWithItsFolderBeforeItIsOne) {
    openDesktop();
    const DocRecord form = findDocument("SUB1-1-1/A", "01", "MAIN").value();
    files::write("C:\\Refused.PDF", "refused");
    DocRecord decision = additionTo(form, "C:\\Refused.PDF");
    decision.DWGNO = "SUB1-13-1/A";
    decision.DATE = form.DATE;
    ASSERT_TRUE(subRegisterDoc(decision, {.folder = "SUB1-1-1/A,01,MAIN"})) << said(person).toStdString();
    for (const char* number : {"SUB1-0012-1/A", "SUB1-13-1/A", "SUB1-1-1/A"}) selectDocument(number);
    SubSelectAllDeskDocs();
    choose("mnuDocPublishFoldPrivateTag");
    const QString others = "SUB1-0012-1/A; SUB1-1-1/A";
    const struct {
        const char *status, *use, *why, *type = "Additional Information";
    } cases[] = {{"IN-WORKFLOW", "NO", "waits for signatures"},
                 {"IN-WORKFLOW", "NO", "waits for signatures", "Decision Notice"},
                 {"REJECTED", "NO", "has been rejected"},
                 {"REGISTERED", "BY ENGINEER", "is being worked on"},
                 {"60%-COMPLETE", "NO", "isn't issued yet"},
                 {"ISSUED", "NO", ""}};
    for (const auto& [status, use, why, type] : cases) {
        change("NEWMAIN", "MAIN", "UPDATE @ SET [DRGTYPE] = ? WHERE [DWGNO] = 'SUB1-13-1/A'", {type});
        // The applicant's papers are public while they are decided on.
        change("NEWMAIN", "MAIN", "UPDATE @ SET [ISSUE] = ?, [USE] = ? WHERE [DWGNO] LIKE 'SUB1-%'",
               {status, use});
        choose("mnuDocPublishFoldPublish");
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), others + (*why ? "" : "; SUB1-13-1/A"));
        EXPECT_EQ(
            said(person),
            *why ? QString("SUB1-13-1/A Sht. 01 %1. To publish it, select it alone").arg(why) : QString());
    }
    // Of an applicant's plan, too, the next revision is public once it is in force.
    change("NEWMAIN", "MAIN", "UPDATE @ SET [ISSUE] = 'RELEASED_FOR_CHANGE' WHERE [DWGNO] = 'SUB1-0012-1/A'");
    selectDocument("SUB1-0012-1/A");
    for (const char* publish : {"mnuDocPublishSelectedPublish", "mnuDocPublishFoldPublish"}) {
        choose(publish);
        EXPECT_EQ(said(person), "SUB1-0012-1/A Sht. 01 isn't issued yet. To publish it, select it alone");
    }
}

/// Gives its number.
QString letterOfTwoApplications() {
    const DocKey letter{"BR-300-A", "01", "MAIN"};
    change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/2' WHERE [DWGNO] = 'SUB2-1-1/A'");
    for (const char* form : {"SUB1-1-1/A", "SUB2-1-1/A"})
        EXPECT_TRUE(Addtofold({form, "01", "MAIN"}, letter));
    subSetPublishTag(letter, true);
    return letter.DWGNO;
}

TEST_F(SubmissionsDesktop, AsksWithWhichApplicationALetterIsPublished) {
    openDesktop();
    selectDocument(letterOfTwoApplications());
    using enum ask::Answer;
    const std::pair<QList<ask::Answer>, const char*> cases[] = {
        {{No, No}, ""}, {{No, Yes}, "BR-300-A 26/1"}, {{Yes}, "BR-300-A 26/2"}};
    for (const auto& [answers, published] : cases) {
        change("PublishRequest", "MAIN", "DELETE FROM @");
        person.answers = answers;
        choose("mnuDocPublishSinglePublish");
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID]"), published);
        EXPECT_TRUE(person.answers.isEmpty()) << said(person).toStdString();
    }
    person.answers = {No, Yes};
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[BOID],[UNPUB]"), "26/1 True");
}

TEST_F(SubmissionsDesktop, PublishesNoLetterThatIsRewrittenWhileItAsksForItsApplication) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (message.buttons == ask::Buttons::YesNo) files::write(letter, "half of it is new");
            return ScriptedPerson::message(message);
        }
        QString letter;
    } slow;
    openDesktop();
    selectDocument(letterOfTwoApplications());
    slow.letter = glb_CurrentDoc.DWGFILE;
    slow.answers = {ask::Answer::Yes};
    choose("mnuDocPublishSinglePublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "");
    EXPECT_TRUE(said(slow).contains("BR-300-A Sht. 01 was to be published, and has been changed"));
}

TEST_F(SubmissionsDesktop, RegistersNoApplicationASecondTimeThatHasGotItsReferenceWhileItAsks) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            change("NEWMAIN", "MAIN", "UPDATE @ SET [VMUSER10] = '26/2' WHERE [DWGNO] = 'SUB2-1-1/A'");
            return ScriptedPerson::message(message);
        }
    } slow;
    openDesktop();
    selectDocument("SUB2-1-1/A");
    slow.answers = {ask::Answer::Yes};
    choose("mnuDeskTopRegFLSystem");
    EXPECT_TRUE(said(slow).endsWith("SUB2-1-1/A Sht. 01 has got the reference 26/2 meanwhile"));
    EXPECT_EQ(contentOf("TASKLIST", "TESSERDB", "[TaskType]"), "");
}

TEST_F(SubmissionsDesktop, PreventsAWholeApplicationAsItIsTakenOff) {
    openDesktop();
    for (const char* selected : {"SUB1/PP-A", "SUB1-0012-1/A"}) {
        selectDocument("SUB1-1-1/A");
        choose("mnuDocPublishFoldPrivateTag");
        choose("mnuDocPublishFoldPublish");
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "SUB1-0012-1/A; SUB1-1-1/A");
        selectDocument(selected);
        person.answers = {ask::Answer::Yes};
        choose("mnuDocPublishFoldPrivateTagPrevent");
        EXPECT_EQ(contentOf("PublishTag", "MAIN", "[DWGNO]"), "") << selected;
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "")
            << "the server would still publish it, with " << selected << " selected";
    }
}

TEST_F(SubmissionsDesktop, TellsWhoRestrictsAPaperWhoCanReadItStill) {
    glb_ServerSettings.DocumentSecurity = true;
    openDesktop();
    const auto restrict = [](const DocKey& paper, const QString& against = {}) {
        selectDocument(paper.DWGNO);
        QTimer user;
        QObject::connect(&user, &QTimer::timeout, [&] {
            Form* window = Form::find("frmTrustee");
            if (!window || !window->isVisible()) return;
            user.stop();
            restrictToUser(paper);
            if (!against.isEmpty()) RemoveDocTrustees(against, paper.DWGNO, paper.SHEETNO);
            window->unload();
        });
        user.start(5);
        choose("mnuedittrsut");
    };
    const DocKey form{"SUB1-1-1/A", "01", "MAIN"}, plan{"SUB1-0012-1/A", "01", "MAIN"};
    subSetPublishTag(plan, true);
    restrict(form);
    EXPECT_TRUE(said(person).endsWith("can still read them:\r\nSUB1-0012-1/A Sht. 01"));
    restrict(plan);
    EXPECT_TRUE(said(person).startsWith("SUB1-0012-1/A Sht. 01 may be on the web site"));
    restrict(plan);
    EXPECT_EQ(said(person), "") << "once";
    // A letter has the trustees that its application had when it came.
    for (const DocKey& paper : {form, plan})
        SetDocTrustee("ENGINEER", "P", paper.DWGNO, paper.SHEETNO, TrusteeRights::all());
    restrict(form, "ENGINEER");
    EXPECT_TRUE(said(person).endsWith("can still read them:\r\nSUB1-0012-1/A Sht. 01"));
}

TEST_F(SubmissionsDesktop, MarksAndPublishesOnlyWhatTheTrusteesOfEachDocumentAllow) {
    const DocKey folder{"SUB1-1-1/A", "01", "MAIN"}, form{"SUB1-0012-1/A", "01", "MAIN"};
    openDesktop("ENGINEER");
    glb_blnSecEditDoc = glb_blnSecIssue = glb_ServerSettings.DocumentSecurity = true;
    selectDocument(folder.DWGNO);
    const struct {
        TrusteeRights form;
        bool marked;
        const char* requested;
    } cases[] = {{{true, true}, false, "SUB1-1-1/A"},
                 {{true, true, true}, true, "SUB1-1-1/A"},
                 {{true, true, true, true}, true, "SUB1-0012-1/A; SUB1-1-1/A"}};
    SetDocTrustee("ENGINEER", "P", folder.DWGNO, folder.SHEETNO, TrusteeRights::all());
    for (const auto& [rights, marked, requested] : cases) {
        SetDocTrustee("ENGINEER", "P", form.DWGNO, form.SHEETNO, rights);
        (void)subSetPrivacy(PublishScope::Folder, true);
        EXPECT_EQ(arePublishable({folder, form}), (QList{true, marked}));
        subPublishDocs(PublishScope::Folder, false);
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), requested);
        EXPECT_EQ(said(person).contains(form.DWGNO), !rights.Issue);
    }

    SetDocTrustee("ENGINEER", "P", folder.DWGNO, folder.SHEETNO, {true, true});
    for (const char* add : {"mnuDocAddtoApp", "mnuDocAddBulktoApp", "mnuDocCopyInFromParley"}) {
        choose(add);
        EXPECT_EQ(said(person), "You do not have the rights to change SUB1-1-1/A Sht. 01") << add;
    }
}

TEST_F(SubmissionsDesktop, RefusesWithoutTheRightOrAnApplication) {
    openDesktop("READER");
    const QString notThis = "You do not have the security clearence to do this";
    const QString notCreate = "You do not have the security clearence to create documents";
    const QString cases[][3] = {
        {"SUB1-1-1/A", "mnuDeskTopRegFLSystem", "You do not have the rights to perform this function"},
        {"SUB1-1-1/A", "mnuDocAddtoApp", notCreate},
        {"SUB1-1-1/A", "mnuDocCopyToRemoteWorking", notThis},
        {"SUB1-1-1/A", "mnuDocAddBulktoApp", notCreate},
        {"SUB1-1-1/A", "mnuDocCopyInFromParley", notCreate},
        {"SUB1-1-1/A", "mnuDocCopyOutToParley", notThis},
        {"SUB1-1-1/A", "mnuDocPublishPrivateTag", notThis},
        {"SUB1-1-1/A", "mnuDocPublishFoldUnPublish", notThis},
        {"SUB1-1-1/A", "mnuDocPublishSelectedUnPublish",
         "You do not have the security clearance to unPublish this selection"},
        {"SUB1/PP-A", "mnuDocCopyOutToParley",
         "The document selected is the application holder and not the application itself"},
        {"BR-100-B", "mnuDocCopyOutToParley", "The document does not have a SubID so isnt an appliction"}};
    for (const auto& [number, command, refusal] : cases) {
        selectDocument(number);
        choose(command);
        EXPECT_EQ(said(person), refusal) << command.toStdString();
    }
}

TEST_F(SubmissionsDesktop, LinksAnAddedDocumentOnceItIsRegisteredAndBeforeItIsWorkedOn) {
    glb_ServerSettings.RealNames = true;
    files::write("C:\\Reply.PDF", "reply");
    openDesktop();
    const auto filed = [] {
        QStringList numbers;
        for (const DocKey& one : ReturnFolderSubEntries({"SUB1-1-1/A", "01", "MAIN"})) numbers += one.DWGNO;
        numbers.sort();
        return numbers.join(' ');
    };
    struct : EditSessions {
        std::optional<Pending> ReadRecoverInfo() override { return {}; }
        void BackupOrphanFiles() override {}
        void ResolveLinkRequest() override {}
        bool OpenDocNow(DocRecord& document) override {
            opened = document.DWGNO + " of " + look();
            return true;
        }
        std::function<QString()> look;
        QString opened;
    } sessions;
    sessions.look = filed;
    const Provided<EditSessions> provided(sessions);

    for (const QString button : {"ABORT", "REGISTER", "OPEN"}) {
        const bool colleagueIsQuicker = button == "OPEN";
        QTimer user;
        int shown = 0;
        QObject::connect(&user, &QTimer::timeout, [&] {
            if (auto* chooser = qobject_cast<QDialog*>(QApplication::activeModalWidget())) {
                EXPECT_EQ(chooser->findChild<QComboBox*>("lstIssue")->currentText(), "REGISTERED");
                chooser->findChild<QLineEdit*>("fileNameEdit")->setText(files::native("C:\\Reply.PDF"));
                // The first time he forgets that the number ends in the revision.
                chooser->findChild<QLineEdit*>("txtRevD")->setText(++shown == 1 ? "B" : "A");
                chooser->accept();
            } else if (Form* window = Form::find("frmNewDoc"); window && window->isVisible()) {
                user.stop();
                if (colleagueIsQuicker) {
                    DocRecord his = findDocument("SUB1-13-1/A", "01", "MAIN").value();
                    his.DWGNO = "SUB1-14-1/1";  // one of several, which count so
                    his.REVDESCRIPTION = "1";
                    EXPECT_TRUE(fnSaveDoc(his, SaveMode::New));
                }
                (*window->findChild<ToolBar*>())[button].click();
            }
        });
        user.start(5);
        if (colleagueIsQuicker)
            EXPECT_EQ(glb_CurrentDoc.DWGNO, "SUB1-13-1/A") << "the next one belongs to the application, too";
        else
            selectDocument("SUB1-1-1/A");
        person.answers = {ask::Answer::Yes};  // a reply of that name has come before
        choose("mnuDocAddtoApp");
        EXPECT_EQ(shown, 2);
        EXPECT_EQ(filed(), button == "ABORT"      ? "SUB1-0012-1/A"
                           : button == "REGISTER" ? "SUB1-0012-1/A SUB1-13-1/A"
                                                  : "SUB1-0012-1/A SUB1-13-1/A SUB1-15-1/A")
            << said(person).toStdString();
    }
    EXPECT_EQ(sessions.opened, "SUB1-15-1/A of SUB1-0012-1/A SUB1-13-1/A SUB1-15-1/A");
    const DocRecord added = findDocument("SUB1-13-1/A", "01", "MAIN").value();
    EXPECT_EQ(files::read(added.DWGFILE), "reply");
    EXPECT_EQ(added.VMUSER10 + ' ' + added.DRGTYPE, "26/1 Additional Information");
    EXPECT_EQ(files::read(findDocument("SUB1-1-1/A", "01", "MAIN")->DWGFILE), "content");
}

TEST_F(SubmissionsDesktop, NumbersAndFilesSeveralAddedDocuments) {
    const QStringList chosen = {"C:\\Reply.PDF", "C:\\Survey.PDF"};
    for (const QString& file : chosen) files::write(file, file.toUtf8());
    // Two letters have come as deliveries. The proposal doesn't count their numbers, which are taken all the
    // same.
    DocRecord letter = findDocument("SUB1-0012-1/A", "01", "MAIN").value();
    for (const char* number : {"SUB1-13-1-A", "SUB1-14-1-A"}) {
        letter.DWGNO = number;
        ASSERT_TRUE(fnSaveDoc(letter, SaveMode::New));
    }
    // Our own letter, which is still selected, has no submission.
    letter.DWGNO = "OUR-1";
    letter.VMUSER9.clear();
    ASSERT_TRUE(fnSaveDoc(letter, SaveMode::New));
    for (const char* folder : {"SUB1-1-1/A", "SUB1/PP-A"})
        ASSERT_TRUE(Addtofold({folder, "01", "MAIN"}, GetDocKey(letter)));
    ASSERT_TRUE(AddRecToDesktop(letter));
    openDesktop();
    QTimer user;
    QObject::connect(&user, &QTimer::timeout, [&] {
        auto* centre = Form::loaded<FrmTrans>();
        if (!centre || !centre->isVisible() || centre->isBusy()) return;
        user.stop();
        for (const int row : {1, 2}) {
            Q_EMIT centre->findChild<Grid*>("gridInXmitDocList")->cellClicked(row, 4);
            EXPECT_TRUE(centre->findChild<PropertyGrid*>("gridInDocDetails")->enter("DRGTYPE", "Plan"));
        }
        (*centre->findChild<ToolBar*>("TlbrTrans"))["IMPORT"].click();
        centre->unload();
    });
    user.start(5);
    selectDocument("OUR-1");
    person.chosen = {chosen};
    choose("mnuDocAddBulktoApp");
    EXPECT_EQ(said(person).count("has been taken meanwhile"), 2);

    QStringList added;
    for (const DocKey& key : ReturnFolderSubEntries({"SUB1-1-1/A", "01", "MAIN"})) {
        const DocRecord filed = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
        added.append(filed.DWGNO + ' ' + filed.VMUSER9 + ' ' + files::read(filed.DWGFILE));
    }
    added.sort();
    EXPECT_EQ(added, QStringList({"OUR-1  content", "SUB1-0012-1/A SUB1 content",
                                  "SUB1-15-1/1 SUB1 C:\\Reply.PDF", "SUB1-16-1/1 SUB1 C:\\Survey.PDF"}));

    // They are the office's own, though the form has come on the same day.
    change("NEWMAIN", "MAIN", "UPDATE @ SET [DATE] = ?, [ISSUE] = 'IN-WORKFLOW' WHERE [DWGNO] LIKE 'SUB1-%'",
           {clocks::now()});
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishFoldPrivateTag");
    choose("mnuDocPublishFoldPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO]"), "OUR-1; SUB1-0012-1/A; SUB1-1-1/A");
}

TEST_F(SubmissionsDesktop, AMailToAnApplicantGoesToNobodyElse) {
    openDesktop();
    change("SUBMISSIONLOG", "TESSER", "INSERT INTO @ ([SUBID],[MAILADDRESS]) VALUES (?,?)", {"SUB1", "a@b"});
    storeTransmittal({"T1", "", "CLIENT", {}, "", "", "", false}, {});
    for (const auto& [number, address] : {std::pair{"SUB1-1-1/A", "a@b"}, {"SUB2-1-1/A", ""}}) {
        provided<TransmittalOpener>()->openTransmittal("T1");
        QTimer user;
        QString to = "nothing";
        QObject::connect(&user, &QTimer::timeout, [&] {
            auto* centre = Form::loaded<FrmTrans>();
            if (!centre || centre->isBusy()) return;
            user.stop();
            to = centre->outbound().transmittal().header().FAO;
            centre->unload();
        });
        selectDocument(number);
        user.start(5);
        choose("mnuDocSendToContact");
        EXPECT_EQ(to, address);
    }
    // A letter that was filed with the wrong one first still names that one's submission.
    ASSERT_TRUE(Addtofold({"SUB2-1-1/A", "01", "MAIN"}, {"SUB1-0012-1/A", "01", "MAIN"}));
    selectDocument("SUB1-0012-1/A");
    (void)said(person);
    person.answers = {ask::Answer::No};
    choose("mnuDocSendToContact");
    EXPECT_TRUE(
        said(person).endsWith("the folder of SUB2-1-1/A Sht. 01.\r\n\r\nWrite to the applicant of SUB1 ?"));
}

TEST_F(SubmissionsDesktop, AWorkflowQueuesItsResultsAndPublishesAtItsMarkedState) {
    using office::logOn, office::note;
    office::setUpWorkflow();
    change("WORKFLOWPATHS", "MAIN", "UPDATE @ SET [Notify] = '[PUBLISH]' WHERE [StateName] = 'Approval'");
    openDesktop();
    const DocRecord drawing = office::document("SUB1-0012-1/A");
    subSetPublishTag(GetDocKey(drawing), true);
    const auto follow = [](const std::optional<workflow::Transition>& stored) {
        ASSERT_TRUE(stored);
        workflow::announce(*stored);
        workflow::conclude(*stored);
    };
    const auto sign = [&](const QString& user, const QString& id, int entry) {
        logOn(user);
        follow(workflow::SignOff(note(id), entry, {}));
    };
    const auto queued = [] {
        return contentOf("TASKLIST", "TESSERDB", "[SUBID],[TaskType],[TaskSubType]") + '|' +
               contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]");
    };

    ASSERT_EQ(subCreateWorkFlowDoc(drawing).DocId, "IN1");
    change("WORKFLOWDOCS", "MAIN", "UPDATE @ SET [TesserEnabled] = ?", {true});
    sign("MANAGER", "IN1", 0);
    logOn("ENGINEER");
    follow(workflow::Reject(note("IN1"), 1, "Wrong scale"));
    logOn("MANAGER");
    follow(workflow::Resubmit(note("IN1"), "Corrected"));
    sign("MANAGER", "IN2", 0);
    sign("ENGINEER", "IN2", 1);
    EXPECT_EQ(queued(), "SUB1 RESULT REJECTED|");
    sign("MANAGER", "IN2", 2);
    EXPECT_EQ(queued(), "SUB1 RESULT APPROVED; SUB1 RESULT REJECTED|SUB1-0012-1/A 26/1 False");
    EXPECT_EQ(said(person), "Documents Issued as part of Workflow Approval (1) of ( 1)");

    workflow::Transition signedForAnother{note("IN2"), {}, {workflow::Effect::Publish}};
    signedForAnother.note.doc.Document = "SUB1-1-1/A,01,MAIN";
    subSetPublishTag({"SUB1-1-1/A", "01", "MAIN"}, true);
    workflow::announce(signedForAnother);
    EXPECT_TRUE(queued().endsWith("|SUB1-0012-1/A 26/1 False")) << "nobody has signed it";

    DocRecord issued = office::document("SUB1-0012-1/A");
    ASSERT_TRUE(archiveDocument(issued));
    EXPECT_TRUE(fnIsDocPublishable(GetDocKey(issued)));
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[DBSOURCE]"), "SUB1-0012-1/A ARCH");
    subCreatePublishRequest(issued, true);
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"), "SUB1-0012-1/A 26/1 True");
}

TEST_F(SubmissionsDesktop, AsksOnceAboutAllThatASignatureReplaces) {
    openDesktop();
    person.answers = QList<ask::Answer>(12, ask::Answer::Yes);
    QList<DocKey> plans;
    for (const char* number : {"SUB1-0012-1/A", "SUB1-1-1/A"}) {
        DocRecord plan = findDocument(number, "01", "MAIN").value();
        subSetPublishTag(GetDocKey(plan), true);
        ASSERT_TRUE(IssueDoc(plan, IssuedFrom::Workflow));
        auto release = PrepareRevision(plan);
        ASSERT_TRUE(release);
        release->reason = "Wider";
        ASSERT_TRUE(Releasedb(*release));
        plans += {release->number, "01", "MAIN"};
    }
    change("NEWMAIN", "MAIN", "UPDATE @ SET [ISSUE] = 'IN-WORKFLOW' WHERE [DWGNO] LIKE 'SUB1-%/B'");
    workflow::Transition completed{{}, {}, {workflow::Effect::IssueDocuments}};
    completed.note.doc.Document = DocKeyList(plans).text();
    (void)said(person);
    workflow::conclude(completed);
    EXPECT_EQ(said(person).count("Take them off the web site ?"), 1);
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[UNPUB]"), "SUB1-0012-1/A True; SUB1-1-1/A True");
}

TEST_F(SubmissionsDesktop, WithdrawsAPlanThatItsNextRevisionHasReplaced) {
    openDesktop();
    person.answers = QList<ask::Answer>(12, ask::Answer::Yes);
    DocRecord plan = findDocument("SUB1-0012-1/A", "01", "MAIN").value();
    subSetPublishTag(GetDocKey(plan), true);
    ASSERT_TRUE(IssueDoc(plan, IssuedFrom::Desktop));
    auto release = PrepareRevision(plan);
    ASSERT_TRUE(release);
    release->reason = "Wider";
    ASSERT_TRUE(Releasedb(*release));
    DocRecord next = findDocument("SUB1-0012-1/B", "01", "MAIN").value();
    EXPECT_EQ(formOf(next).DWGNO, "SUB1-1-1/A") << "papers that are added meanwhile would go elsewhere";
    ASSERT_TRUE(IssueDoc(next, IssuedFrom::Desktop));
    const auto replaced = findDocument("SUB1-0012-1/A", "01", "ARCH");
    ASSERT_TRUE(replaced);
    EXPECT_TRUE(said(person).contains("may still be on the web site:\r\nSUB1-0012-1/A Sht. 01\r\n"));
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"), "SUB1-0012-1/A 26/1 True");
    change("PublishRequest", "MAIN", "DELETE FROM @");
    subCreatePublishRequest(*replaced, true);
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"), "SUB1-0012-1/A 26/1 True");

    // Nor does it get there again with the next one, if both are listed.
    selectDocument(next.DWGNO);
    selectDocument(replaced->DWGNO, "01", "ARCH");
    SubSelectAllDeskDocs();
    choose("mnuDocPublishSelectedPrivateTag");
    (void)said(person);
    choose("mnuDocPublishSelectedPublish");
    EXPECT_EQ(said(person), "SUB1-0012-1/A Sht. 01 has been replaced. To publish it, select it alone");
    change("PublishTag", "MAIN", "DELETE FROM @");

    // Nor does it stay there when the whole application is withdrawn, whose folder has only the next one.
    for (const char* application : {"SUB1-1-1/A", "SUB1/PP-A"}) {
        change("PublishRequest", "MAIN", "DELETE FROM @");
        selectDocument(application);
        choose("mnuDocPublishFoldUnPublish");
        EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[DBSOURCE],[UNPUB]"),
                  "SUB1-0012-1/A ARCH True; SUB1-0012-1/B MAIN True; SUB1-1-1/A MAIN True")
            << application;
    }

    // An applicant can send two forms at once. The second one is no case yet, and the first doesn't speak for
    // it.
    DocRecord listed = findDocument("SUB1-1-1/A", "01", "MAIN").value();
    listed.DWGNO = "SUB1-2-1/A";
    listed.VMUSER10.clear();
    ASSERT_TRUE(fnSaveDoc(listed, SaveMode::New));
    ASSERT_TRUE(Addtofold({"SUB1/PP-A", "01", "MAIN"}, GetDocKey(listed)));
    EXPECT_EQ(formOf(listed).DWGNO, "SUB1-2-1/A");
    change("PublishRequest", "MAIN", "DELETE FROM @");
    selectDocument("SUB1/PP-A");
    choose("mnuDocPublishFoldUnPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID]"),
              "SUB1-0012-1/A 26/1; SUB1-0012-1/B 26/1; SUB1-1-1/A 26/1");

    // Whoever withdraws a replaced revision leaves the one in force there.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    subSetPublishTag(GetDocKey(next), true);
    selectDocument("SUB1-0012-1/A", "01", "ARCH");
    choose("mnuDocPublishFoldUnPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[DBSOURCE]"), "SUB1-0012-1/A ARCH");

    // A closed application goes with all its revisions.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    for (const char* number : {"SUB1-0012-1/B", "SUB1-1-1/A"}) {
        DocRecord closed = findDocument(number, "01", "MAIN").value();
        ASSERT_TRUE(archiveDocument(closed));
    }
    selectDocument("SUB1-1-1/A", "01", "ARCH");
    choose("mnuDocPublishFoldUnPublish");
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[DBSOURCE],[UNPUB]"),
              "SUB1-0012-1/A ARCH True; SUB1-0012-1/B ARCH True; SUB1-1-1/A ARCH True");

    // Once a document is deleted, nobody could withdraw it any more. Its mark doesn't tell that it is there.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    const DocRecord form = findDocument("SUB1-1-1/A", "01", "ARCH").value();
    subSetPublishTag(GetDocKey(form), false);
    ASSERT_TRUE(subRecycleDoc(form));
    EXPECT_EQ(contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"), "SUB1-1-1/A 26/1 True");
}

TEST_F(SubmissionsDesktop, WithdrawsAPlanThatHasAnotherNumberSinceItsApproval) {
    files::writeLines(glb_strCentralPath + "\\REGS\\GENERAL.RSF", {"..Approved Section..", "C1"});
    openDesktop();
    const auto requests = [] { return contentOf("PublishRequest", "MAIN", "[DWGNO],[BOID],[UNPUB]"); };
    const auto approve = [&](const QString& number) {
        DocRecord plan = findDocument(number, "01", "MAIN").value();
        person.answers = QList<ask::Answer>(2, ask::Answer::Yes);
        person.texts = {"Agreed"};
        ASSERT_TRUE(IssueDoc(plan, IssuedFrom::Desktop));
        selectDocument(number);
        choose("mnuissapprove");
    };
    approve("SUB1-0012-1/A");
    EXPECT_EQ(glb_CurrentDoc.DWGNO, "SUB1-0012-1/C1") << said(person).toStdString();
    choose("mnuDocPublishSingleUnPublish");
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 True; SUB1-0012-1/C1 26/1 True");

    change("PublishRequest", "MAIN", "DELETE FROM @");
    person.answers = QList<ask::Answer>(2, ask::Answer::Yes);
    ASSERT_TRUE(subRecycleDoc(findDocument("SUB1-0012-1/C1", "01", "MAIN").value()))
        << said(person).toStdString();
    EXPECT_EQ(requests(), "SUB1-0012-1/A 26/1 True; SUB1-0012-1/C1 26/1 True");

    // What waits to be taken off has its earlier number there.
    change("PublishRequest", "MAIN", "DELETE FROM @");
    selectDocument("SUB1-1-1/A");
    choose("mnuDocPublishSingleUnPublish");
    approve("SUB1-1-1/A");
    EXPECT_EQ(requests(), "SUB1-1-1/A 26/1 True");
}

TEST_F(SubmissionsDesktop, TheSubmissionsButtonServesOneSearch) {
    change("NEWMAIN", "MAIN", "UPDATE @ SET [EXT] = '.XLS' WHERE [DWGNO] = 'BR-300-A'");
    ToolBar& tools = *openDesktop().findChild<ToolBar*>("tlbrSearch");
    tools["SAPSUB"].click();
    person.answers = {ask::Answer::Yes};
    tools["SEARCHREPLACE"].click();
    EXPECT_EQ(listed(), "SUB1/PP-A No");
    EXPECT_FALSE(tools["SAPSUB"].ticked());
}

TEST_F(SubmissionsDesktop, OffersNothingWithoutTheSubmissionDatabase) {
    glb_blnTesser = false;
    Folfound& desktop = openDesktop();
    for (const char* entry : {"mnuDocAddtoApp", "mnuDocParley", "mnuDocumentPublish"})
        EXPECT_FALSE(desktop.menus()[entry].action()->isVisible()) << entry;
    EXPECT_EQ(askToDisplay("26/1"), ferrylink::nobodyAnswered);
}

}  // namespace
