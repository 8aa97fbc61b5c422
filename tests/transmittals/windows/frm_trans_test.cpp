#include "transmittals/windows/frm_trans.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTest>

#include "desktop/windows/detail_panel.h"
#include "detail/services.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/desktop.h"
#include "transmittals/inbox.h"
#include "transmittals/send/sheets.h"
#include "transmittals/windows/outbound_page.h"

namespace {

class CommsCentre : public DesktopTest {
protected:
    /// Acts once, as soon as the window of that name is shown and no command of the centre is starting it.
    void whenShown(const char* name, const std::function<void(Form&)>& act) {
        auto* timer = new QTimer(&timers);
        QObject::connect(timer, &QTimer::timeout, [=] {
            Form* form = Form::find(name);
            if (!form || !form->isVisible() || (form == &centre() && centre().isBusy())) return;
            timer->stop();
            act(*form);
            form->unload();
        });
        timer->start(5);
    }
    static FrmTrans& centre() { return Form::of<FrmTrans>(); }
    template <class Control>
    static Control& control(const char* name) {
        return *centre().findChild<Control*>(name);
    }
    static Entry& tool(const char* key, const char* bar = "TlbrTrans") { return control<ToolBar>(bar)[key]; }
    static TabStrip& tabs() { return control<TabStrip>("szToolBar"); }
    static QString enabledTools() {
        QStringList keys;
        for (const char* key :
             {"NEW", "SEARCH", "DELETE", "SELECT", "SAVE", "ADDSINGLE", "MAILSEND", "MAILREPLY"})
            if (tool(key).enabled()) keys += key;
        return keys.join(' ');
    }

    QObject timers;
};

TEST_F(CommsCentre, SendsADocumentLocksThePageAndFindsItAgain) {
    glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
    files::write(glb_strCentralPath + "\\BORDERS\\TRANSMITTAL.HTML", "<TR>[D^:DWGNO]</TR>");
    TabStrip& detail = openDesktop().detail().tabs();
    selectDocument("BR-100-B");
    detail.setCurrent(DetailPanel::Distribution);
    whenShown("FrmAutoDist",
              [](Form& form) { (*form.findChild<ToolBar*>("AutoTools"))["SENDMESSAGES"].click(); });
    whenShown("FrmTrans", [&](Form&) {
        EXPECT_EQ(enabledTools(), "NEW SEARCH DELETE SAVE ADDSINGLE");
        tool("ADDSELECTED", "tlbrAttach").click();
        EXPECT_TRUE(control<StatusBar>("szStatus")["Message"].text().startsWith("Tick documents"));
        tool("ADDSINGLE", "tlbrAttach").click();
        control<QLineEdit>("txtMailTo").setFocus();
        QTest::keyClicks(centre().focusWidget(), "ENGINEER");
        for (const char* typed : {"The deck", "Please check"}) {
            QTest::keyClick(centre().focusWidget(), Qt::Key_Tab);
            QTest::keyClicks(centre().focusWidget(), typed);
        }
        EXPECT_EQ(control<QLineEdit>("txtMailSubject").text(), "The deck");
        EXPECT_EQ(control<QPlainTextEdit>("txtMailMessage").toPlainText(), "Please check");
        tool("MAILSEND").click();
        EXPECT_EQ(enabledTools(), "NEW SEARCH MAILSEND");
        const QString id = control<QLineEdit>("txtTransID").text();
        EXPECT_TRUE(readTransHeader(id).value().Commited);

        tool("NEW").click();
        tool("SEARCH").click();
        control<QPushButton>("btnCurrentDrawing").click();
        tool("SEARCH").click();
        Q_EMIT control<Grid>("Transsearchgrid").cellDoubleClicked(1, 0);
        EXPECT_EQ(tabs().current(), CentrePage::Outbound);
        EXPECT_EQ(control<QLineEdit>("txtTransID").text(), id);
        EXPECT_TRUE(control<Grid>("TransGrid").isTicked(1, 9) &&
                    control<QLineEdit>("txtMailTo").isReadOnly());
    });
    choose("mailpull");
    EXPECT_TRUE(hasVmMail("ENGINEER"));
    const Grid& distribution = *detail.findChild<Grid*>("DetailGrid" + QString::number(detail.current()));
    EXPECT_NE(distribution.findRow(1, u"ENGINEER", distribution.firstRow(), Qt::CaseInsensitive),
              Grid::noRow);
}

TEST_F(CommsCentre, AColleaguesTransmittalTellsNothingOfDocumentsThatTheUserMayNotKnowOf) {
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("MANAGER", "P", "BR-100-B", "01", TrusteeRights::all());
    const auto entry = [](const char* number, const char* title) {
        return TransEntry{.document = {number, "01", "MAIN"}, .title = title, .Commited = true};
    };
    (void)storeTransmittal({.Transid = "T1", .FAO = "READER", .By = "MANAGER"},
                           {entry("BR-100-B", "The secret deck"), entry("BR-300-A", "Notes")}, {});
    files::write(transmittalDocumentPath("T1", 1), "The secret deck");
    openDesktop("ENGINEER");
    whenShown("FrmTrans", [&](Form&) {
        centre().perform("openStored:", [] { centre().outbound().openStored("T1"); });
        const Grid& entries = control<Grid>("TransGrid");
        EXPECT_EQ(entries.text(1, 1) + entries.text(1, 5) + entries.text(2, 5), "BR-100-BNotes");
        tool("VIEWXMIT", "tlbrAttach").click();
        EXPECT_TRUE(control<StatusBar>("szStatus")["Message"].text().contains("rights to see"));
    });
    choose("mailpull");
}

TEST_F(CommsCentre, OffersToSaveOnlyAPageWithChangesAndStaysWhenThatFails) {
    openDesktop();
    storeTransmittal({"T1", "", "CLIENT", {}, "", "Deck", "One\nTwo", false}, {});
    provided<TransmittalOpener>()->openTransmittal("T1");
    tabs().setCurrent(CentrePage::Inbox);
    tabs().setCurrent(CentrePage::Outbound);
    EXPECT_TRUE(person.messages.isEmpty());

    control<QLineEdit>("txtMailSubject").setText("Parapet");
    BorrowedTable("TRANSTBL")->catalogue().dropColumn("TRANSTBL", "Company");
    person.answers = {ask::Answer::Yes};
    tabs().setCurrent(CentrePage::Inbox);
    EXPECT_EQ(tabs().current(), CentrePage::Outbound);

    BorrowedTable("TRANSTBL")->catalogue().addColumn("TRANSTBL", {"Company", database::Type::Text, 100});
    person.answers = {ask::Answer::Yes};
    tool("EXIT").click();
    EXPECT_FALSE(glb_blnCommsCentreOpen);
    EXPECT_EQ(readTransHeader("T1")->Comments1, "Parapet");
}

TEST_F(CommsCentre, ClosingDropsWhatWasTypedOnlyAfterAnAnswer) {
    openDesktop();
    selectDocument("BR-100-B");
    const std::pair<const char*, void (*)()> ways[] = {
        {"Escape", [] { QTest::keyClick(&control<QLineEdit>("txtMailSubject"), Qt::Key_Escape); }},
        {"close box", [] { centre().unload(CloseReason::User); }},
        {"menu", [] { centre().menus()["mnuoptLeaveTransmittals"].click(); }},
        {"tool", [] { tool("EXIT").click(); }}};
    for (const auto& [way, close] : ways)
        for (const bool withDocument : {false, true}) {
            centre().show();
            if (withDocument) tool("ADDSINGLE").click();
            control<QLineEdit>("txtMailSubject").setText("Parapet");
            person.answers = {ask::Answer::Cancel, withDocument ? ask::Answer::No : ask::Answer::Yes};
            for (const bool stays : {true, false}) {
                close();
                ASSERT_EQ(glb_blnCommsCentreOpen, stays) << way << withDocument;
            }
        }
}

TEST_F(CommsCentre, ABegunMailIsReplacedOnlyAfterAnAnswer) {
    openDesktop();
    storeTransmittal({"T1", "", "CLIENT", {}, "", "Deck", "", false}, {});
    centre().show();
    const auto& subject = control<QLineEdit>("txtMailSubject");
    const std::pair<std::function<void()>, const char*> ways[] = {
        {[] { tool("NEW").click(); }, ""},
        {[] { provided<TransmittalOpener>()->openTransmittal("T1"); }, "Deck"},
        {[] { centre().perform({}, [] { centre().outbound().startReply("MANAGER", "Post", ""); }); },
         "Re: Post"}};
    for (const auto& [replace, after] : ways) {
        tool("NEW").click();
        control<QLineEdit>("txtMailSubject").setText("Parapet");
        person.answers = {ask::Answer::No, ask::Answer::Yes};
        replace();
        EXPECT_EQ(subject.text(), "Parapet");
        replace();
        EXPECT_EQ(subject.text(), after);
    }
}

TEST_F(CommsCentre, ARecipientWhomAColleagueHasAddedGetsItToo) {
    openDesktop();
    storeTransmittal({"T1", "", "ENGINEER", {}, "", "Deck", "One", false}, {});
    provided<TransmittalOpener>()->openTransmittal("T1");
    BorrowedTable("TRANSTBL")->execute("UPDATE [TRANSTBL] SET [FAO] = 'ENGINEER;MANAGER'");
    QString recipients;
    whenShown("FrmAutoDist", [&](Form& form) {
        const auto& grid = *form.findChild<Grid*>("AutoDistGrid");
        for (int row = grid.firstRow(); row <= grid.lastRow(); ++row) recipients += grid.text(row, 5) + ' ';
    });
    person.answers = {ask::Answer::Ok};
    tool("MAILSEND").click();
    EXPECT_EQ(recipients, "ENGINEER MANAGER ");
}

TEST_F(CommsCentre, DocumentsThatAColleagueAddsOrTakesOutAreNamedBeforeTheyGo) {
    openDesktop();
    const auto entry = [](const char* number) {
        TransEntry made;
        made.document = {number, "01", "MAIN"};
        return made;
    };
    const auto colleagueAdds = [&](const char* number) {
        QList<TransEntry> added{entry(number)};
        SaveTransEntries("T1", added);
    };
    storeTransmittal({"T1", "", "ENGINEER", {}, "", "Deck", "One", false},
                     {entry("BR-100-B"), entry("BR-300-A")});
    provided<TransmittalOpener>()->openTransmittal("T1");
    tool("CHK_ZIP", "tlbrAttach").click();
    DeleteTransEntry(LoadTransEntries("T1")[0]);
    colleagueAdds("BR-200-A");

    QStringList sent;
    whenShown("FrmAutoDist", [&](Form& form) {
        const auto& grid = *form.findChild<Grid*>("AutoDistGrid");
        for (int row = grid.firstRow(); row <= grid.lastRow(); ++row) sent += grid.text(row, 3);
        colleagueAdds("BR-100-B");
        (*form.findChild<ToolBar*>("AutoTools"))["SENDMESSAGES"].click();
    });
    person.answers = {ask::Answer::Cancel};
    tool("MAILSEND").click();
    ASSERT_TRUE(sent.isEmpty());
    EXPECT_TRUE(person.messages.value(0).text.contains("Added: BR-200-A Sht. 01\r\nTaken out: BR-100-B"));

    tool("MAILSEND").click();
    EXPECT_EQ(sent.join(' '), "BR-200-A,01,MAIN BR-300-A,01,MAIN");
    EXPECT_FALSE(centre().outbound().transmittal().isActioned()) << "one hasn't gone yet";
    EXPECT_EQ(centre().outbound().transmittal().entries().size(), 3);

    control<QLineEdit>("txtMailTo").setText("[PARLEY_FOLDER=C:\\Out]");
    colleagueAdds("BR-200-B");
    person.answers = {ask::Answer::Cancel};
    tool("MAILSEND").click();
    EXPECT_TRUE(person.messages.last().text.contains("Added: BR-200-B")) << "nor are they copied out";
}

TEST_F(CommsCentre, ClearingTheSearchLeavesTheOpenTransmittalAlone) {
    openDesktop();
    storeTransmittal({"T1", "", "CLIENT", {}, "", "Deck", "One", false}, {});
    provided<TransmittalOpener>()->openTransmittal("T1");
    tabs().setCurrent(CentrePage::SentSearch);
    tool("DELETE").click();
    tabs().setCurrent(CentrePage::Outbound);
    control<QLineEdit>("txtMailSubject").setText("Parapet");
    tool("SAVE").click();
    EXPECT_EQ(readTransHeader("T1")->Comments1, "Parapet");
}

TEST_F(CommsCentre, ADistributionListGetsNothingOfTheOpenTransmittal) {
    openDesktop();
    TransEntry other;
    other.document = {"BR-300-A", "01", "MAIN"};
    storeTransmittal({"T1", "", "CLIENT", {}, "", "", "", false}, {other});
    provided<TransmittalOpener>()->openTransmittal("T1");
    QString id;
    whenShown("FrmTrans", [&](Form&) { id = centre().outbound().transmittal().id(); });
    provided<DistributionSender>()->sendDistribution(*findDocument("BR-100-B", "01", "MAIN"),
                                                     {"READER", "ENGINEER"});
    EXPECT_EQ(readTransHeader(id).value().FAO, "READER;ENGINEER");
    ASSERT_EQ(LoadTransEntries(id).size(), 1);
    EXPECT_EQ(LoadTransEntries(id)[0].document.DWGNO, "BR-100-B");
}

TEST_F(CommsCentre, TheAttachmentSwitchesSetEveryEntrysCompression) {
    openDesktop();
    selectDocument("BR-100-B");
    centre().show();
    tool("ADDSINGLE").click();
    glb_blnSecViewMarkup = false;
    tool("CHK_REDLINE", "tlbrAttach").click();
    EXPECT_FALSE(tool("CHK_REDLINE", "tlbrAttach").ticked()) << "he could send them to himself";
    glb_blnSecViewMarkup = true;
    const std::pair<const char*, const char*> clicks[] = {{"CHK_REDLINE", "INTERNAL CHK_ZIP CHK_REDLINE"},
                                                          {"CHK_ZIP", "Auto"},
                                                          {"CHK_VZP2", "VZP2 CHK_VZP2 CHK_REDLINE"},
                                                          {"CHK_VZP2", " CHK_REDLINE"}};
    for (const auto& [clicked, expected] : clicks) {
        tool(clicked, "tlbrAttach").click();
        QStringList state{control<Grid>("TransGrid").text(1, 12)};
        for (const char* key : {"CHK_ZIP", "CHK_VZP2", "CHK_REDLINE"})
            if (tool(key, "tlbrAttach").ticked()) state += key;
        EXPECT_EQ(state.join(' '), expected) << clicked;
    }
    person.answers = {ask::Answer::No};
    tool("NEW").click();
    EXPECT_FALSE(tool("CHK_REDLINE", "tlbrAttach").ticked()) << "the next one may go to a client";
}

TEST_F(CommsCentre, NothingElseStartsDuringACommand) {
    openDesktop();
    centre().show();
    tool("DEFAULTPROFILE").click();
    centre().perform({}, [] {
        tool("SEARCH").click();
        tabs().setCurrent(CentrePage::Inbox);
        EXPECT_FALSE(centre().unload(CloseReason::User));
    });
    EXPECT_EQ(tabs().current(), CentrePage::Outbound);
    EXPECT_TRUE(centre().unload(CloseReason::User));
    EXPECT_TRUE(centre().usesDefaultProfile());
}

TEST_F(CommsCentre, AMessageLightsTheSignAndIsReadAnsweredAndDeleted) {
    Folfound& desktop = openDesktop("ENGINEER");
    Entry& mailIn = (*desktop.findChild<ToolBar*>("Toolbarmain"))["MAILIN"];
    EXPECT_FALSE(mailIn.enabled());
    ASSERT_TRUE(SendVmMail({"M1", "ENGINEER", "", "MANAGER", "URGENT", clocks::now(), "Deck", "Look",
                            "BR-100-B,02,MAIN;BR-100-A,01,MAIN;BR-300-A,01,MAIN;"}));
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("MANAGER", "P", "BR-300-A", "01", TrusteeRights::all());
    desktop.findChild<QTimer*>("mailtimer")->start(0);
    ASSERT_EQ(waits::until([&] { return mailIn.enabled(); }, std::chrono::seconds(20)), waits::End::Done);

    whenShown("FrmTrans", [&](Form&) {
        EXPECT_EQ(enabledTools(), "NEW DELETE MAILREPLY");
        Grid& list = control<Grid>("GridMailIn");
        list.setCurrentRow(1);
        Q_EMIT list.cellClicked(1, 4);
        EXPECT_TRUE(readVmMail("M1")->Read);

        Q_EMIT control<Grid>("GridMailDetail").cellClicked(6, 1);
        Form& attachments = *Form::find("FrmAlterList");
        EXPECT_EQ(attachments.findChild<Grid*>()->text(1, 3), "Deck, sections");
        (*attachments.findChild<ToolBar*>())["SENDDESKLIST"].click();
        EXPECT_EQ(desktop.desk().grid().lastRow(), 1);
        attachments.findChild<Grid*>()->setCurrentRow(2);
        (*attachments.findChild<ToolBar*>())["VIEW"].click();
        EXPECT_EQ((*attachments.findChild<StatusBar*>())["MESSAGE"].text(),
                  "BR-100-A Sht. 01 has been replaced by BR-100-B Sht. 01");
        attachments.findChild<Grid*>()->setCurrentRow(3);
        Q_EMIT attachments.findChild<Grid*>()->cellClicked(3, 0);
        EXPECT_EQ((*attachments.findChild<StatusBar*>())["MESSAGE"].text(),
                  "BR-300-A Sht. 01 Couldn't be located");

        tool("MAILREPLY").click();
        EXPECT_EQ(control<QLineEdit>("txtMailTo").text(), "MANAGER");
        EXPECT_EQ(control<QLineEdit>("txtMailSubject").text(), "Re: Deck");
        EXPECT_EQ(control<QPlainTextEdit>("txtMailMessage").toPlainText(), "\n\n\nOriginal Message \nLook");

        tabs().setCurrent(CentrePage::Inbox);
        tool("DELETE").click();
        EXPECT_FALSE(readVmMail("M1"));
    });
    mailIn.click();
    EXPECT_FALSE(mailIn.enabled());
}

}  // namespace
