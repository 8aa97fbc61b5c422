#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QPlainTextEdit>

#include "platform/files/files.h"
#include "platform/settings/installation.h"
#include "platform/windows/tool_bar.h"
#include "register/distribution.h"
#include "register/read.h"
#include "support/desktop.h"
#include "support/mail_server.h"
#include "support/sending_page.h"
#include "transmittals/windows/send/distribution_grid.h"
#include "transmittals/windows/send/frm_auto_dist.h"
#include "transmittals/windows/send/send.h"

namespace {

class AutoDistribution : public DesktopTest {
protected:
    AutoDistribution() {
        LoadUserProfile("MANAGER");
        glb_ServerSettings.TransMittalDoc = "TRANSMITTAL.HTML";
        smtp.useAsDefault();
    }

    /// Acts once, as soon as the window of that name is shown.
    void whenShown(const char* name, const std::function<void(Form&)>& act) {
        auto* timer = new QTimer(&timers);
        QObject::connect(timer, &QTimer::timeout, [=] {
            Form* form = Form::find(name);
            if (!form || !form->isVisible()) return;
            timer->stop();
            act(*form);
        });
        timer->start(5);
    }
    static void press(Form& form, const char* key) { (*form.findChild<ToolBar*>("AutoTools"))[key].click(); }

    MailServer smtp;
    NotingPage page;
    QObject timers;
};

TEST_F(AutoDistribution, APartlySentTransmittalAsksAndRecordsWhatWent) {
    whenShown("FrmAutoDist", [&](Form& form) {
        Grid& grid = *form.findChild<Grid*>("AutoDistGrid");
        press(form, "SENDMESSAGES");
        EXPECT_TRUE(grid.isTicked(1, DistributionGrid::Complete) &&
                    !grid.isTicked(1, DistributionGrid::Action));
        EXPECT_TRUE(!grid.isTicked(2, DistributionGrid::Complete) &&
                    grid.isTicked(2, DistributionGrid::Action));

        // Neither an edit nor a run that fails takes back what has gone.
        grid.setText(1, DistributionGrid::To, "NOBODY");
        grid.setText(1, DistributionGrid::EmailType, "");
        press(form, "SENDMESSAGES");
        EXPECT_TRUE(grid.isTicked(1, DistributionGrid::Complete));

        person.answers = {ask::Answer::Cancel, ask::Answer::Ok};
        press(form, "EXIT");
        EXPECT_TRUE(glb_blnAutoDistOpen && page.sent.isEmpty());
        press(form, "EXIT");
    });
    fnSendMessages(
        nullptr,
        {.id = "TR7", .to = "ENGINEER", .entries = {{{"BR-100-B", "01", "MAIN"}}, {{"GONE", "01", "MAIN"}}}},
        page);

    EXPECT_TRUE(person.messages.last().text.startsWith("This transmission is partially complete"));
    EXPECT_EQ(page.sent, QSet<QString>{"BR-100-B"});
    EXPECT_FALSE(page.reachedEverybody || glb_blnAutoDistOpen);
    EXPECT_EQ(BorrowedTable("DISTRIBUTION")
                  ->value("SELECT group_concat([Name]) FROM [DISTRIBUTION] WHERE [TransID] = 'TR7'"),
              "ENGINEER");
}

TEST_F(AutoDistribution, OnePackageLeavesTheNextTransmittalItsSingleMails) {
    for (const bool package : {true, false}) {
        whenShown("FrmAutoDist", [&](Form& form) {
            EXPECT_EQ(form.findChild<QCheckBox*>("chkSingleEmails")->isChecked(), package);
            press(form, "EXIT");
        });
        fnSendMessages(
            nullptr,
            {.id = "TR7", .to = "ENGINEER", .entries = {{{"BR-100-B", "01", "MAIN"}}}, .vzp2 = package},
            page);
    }
}

TEST_F(AutoDistribution, AFurtherRunSendsWhatIsLeftOrChangedAndThenAsksToSendEverything) {
    whenShown("FrmAutoDist", [this](Form& form) {
        Grid& grid = *form.findChild<Grid*>("AutoDistGrid");
        const auto address = [&](int row, const char* text) {
            grid.setText(row, DistributionGrid::EmailAddress, text);
            Q_EMIT grid.afterEdit(row, DistributionGrid::EmailAddress);
        };
        address(1, "a@site");
        address(2, "wrong@site");
        address(3, "refused@site");
        press(form, "SENDMESSAGES");
        address(2, "b@site");
        address(3, "c@site");
        EXPECT_TRUE(!grid.isTicked(1, DistributionGrid::Action) &&
                    grid.isTicked(2, DistributionGrid::Action));
        press(form, "SENDMESSAGES");
        person.answers = {ask::Answer::No, ask::Answer::Yes};
        press(form, "SENDMESSAGES");
        press(form, "SENDMESSAGES");
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, {.to = "READER;CLIENT;MANAGER", .message = "Hello"}, page);
    QStringList addresses;
    for (const auto& mail : smtp.received()) addresses += mail.to;
    EXPECT_EQ(addresses.join(' ').remove("@site"), "a wrong b c a b c");
}

TEST_F(AutoDistribution, ADraftThatAColleagueHasStoredMeanwhileGoesOnlyIfThatIsWanted) {
    const DocKey draft{"BR-300-A", "01", "MAIN"};
    whenShown("FrmAutoDist", [&](Form& form) {
        files::write(findDocument(draft.DWGNO, draft.SHEETNO, draft.DBSOURCE)->DWGFILE, "half of it is new");
        person.answers = {ask::Answer::No};
        press(form, "SENDMESSAGES");
        EXPECT_TRUE(person.messages.last().text.contains("since you pressed Send:\r\nBR-300-A Sht. 01\r\n"));
        EXPECT_EQ(smtp.received().size(), 0);
        press(form, "SENDMESSAGES");  // now he knows
        EXPECT_EQ(smtp.received().size(), 1);
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, {.id = "TR7", .to = "CLIENT", .entries = {{draft}}}, page);
}

TEST_F(AutoDistribution, ADraftMayBeStoredAnewWhileAnythingIsAsked) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            if (stores > 0) files::write(draft, QByteArray(20 + stores--, 'x'));
            return ScriptedPerson::message(message);
        }
        QString draft;
        int stores = 1;
    } slow;
    const DocKey draft{"BR-300-A", "01", "MAIN"}, inForce{"BR-100-B", "01", "MAIN"};
    slow.draft = findDocument(draft.DWGNO, draft.SHEETNO, draft.DBSOURCE)->DWGFILE;
    const BorrowedTable documents("NEWMAIN");
    documents->execute("UPDATE " + documents.quoted() + " SET [TMPOS] = ? WHERE [DWGNO] = ?",
                       {inForce.DWGNO, draft.DWGNO});
    whenShown("FrmAutoDist", [&](Form& form) {
        ASSERT_EQ(slow.messages.size(), 2);
        EXPECT_TRUE(slow.messages.last().text.contains("BR-300-A Sht. 01, which has been changed just now"));
        files::write(slow.draft, "half of it is new");
        slow.stores = 1;
        slow.answers = {ask::Answer::Yes, ask::Answer::No};
        press(form, "SENDMESSAGES");
        EXPECT_EQ(slow.messages.size(), 4);
        EXPECT_EQ(smtp.received().size(), 0);
        press(form, "EXIT");
    });
    slow.answers = {ask::Answer::Yes, ask::Answer::Yes};
    fnSendMessages(nullptr, {.id = "TR7", .to = "CLIENT", .entries = {{inForce}, {draft}}}, page);
}

TEST_F(AutoDistribution, WhoeverSendsTheSameSecondIsToldWhoHasGotIt) {
    const DocKey deck{"BR-100-B", "01", "MAIN"};
    const DistributionItem delivery{.Name = "READER", .Actioned = true, .TransID = "TR7"};
    ASSERT_TRUE(AddDistributionItem(deck, delivery)) << "an old one may be sent again";
    whenShown("FrmAutoDist", [&](Form& form) {
        ASSERT_TRUE(AddDistributionItem(deck, delivery));
        {
            const auto colleague = files::Lock::ifFree(glb_strCentralPath + "\\TRANSMIT\\TR7");
            press(form, "SENDMESSAGES");
            EXPECT_TRUE(
                person.messages.takeLast().text.startsWith("Somebody else is sending transmittal TR7"));
        }
        person.answers = {ask::Answer::No, ask::Answer::No, ask::Answer::Yes, ask::Answer::No};
        for (const int mails : {0, 0, 1, 1}) {
            press(form, "SENDMESSAGES");
            EXPECT_EQ(smtp.received().size(), mails);
        }
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, {.id = "TR7", .to = "CLIENT", .entries = {{deck}}, .sentBefore = true}, page);
    EXPECT_TRUE(person.messages.first().text.contains("have got it:\r\nREADER\r\n"));
    EXPECT_TRUE(person.messages.last().text.startsWith("Everything has been sent."));
}

TEST_F(AutoDistribution, NobodyGetsAtHisAddressWhatIsMeantForAnother) {
    whenShown("FrmAutoDist", [&](Form& form) {
        Grid& grid = *form.findChild<Grid*>("AutoDistGrid");
        for (const char* name : {"CHECKERS", "Somebody", "Cora Client"}) {
            const QString before = grid.text(1, DistributionGrid::To);
            bool refuse = false;
            Q_EMIT grid.beforeEdit(1, DistributionGrid::To, refuse);
            grid.setText(1, DistributionGrid::To, name);
            Q_EMIT grid.afterEdit(1, DistributionGrid::To);
            const bool isGroup = name == QString("CHECKERS");
            EXPECT_EQ(grid.text(1, DistributionGrid::To), isGroup ? before : name);
            EXPECT_EQ(grid.text(1, DistributionGrid::EmailAddress).isEmpty(), name == QString("Somebody"));
        }
        // Who takes a name out, and sends at once.
        grid.setCurrentCell(2, DistributionGrid::To);
        ASSERT_TRUE(grid.editCell());
        grid.findChild<QLineEdit*>()->clear();
        press(form, "SENDMESSAGES");
        EXPECT_TRUE(person.messages.takeLast().text.startsWith("To leave ENGINEER out, close this window"));
        EXPECT_TRUE(smtp.received().isEmpty());
        QCoreApplication::processEvents();
        press(form, "SENDMESSAGES");
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, {.id = "TR7", .to = "READER;ENGINEER", .message = "Hello"}, page);
    ASSERT_EQ(smtp.received().size(), 1);
    EXPECT_EQ(smtp.received()[0].to, "client@elsewhere");
    EXPECT_EQ(page.to, "CLIENT;ENGINEER");
}

TEST_F(AutoDistribution, AnAddressOrNameChosenInAnyOfARecipientsRowsGetsAllOfThem) {
    whenShown("frmSelectList", [](Form& book) {
        Grid& people = *book.findChild<Grid*>();
        people.setCurrentRow(people.findRow(0, u"ENGINEER", people.firstRow(), Qt::CaseInsensitive));
        Q_EMIT people.cellDoubleClicked(people.currentRow(), 0);
    });
    BorrowedTable("NAMESTBL")
        ->execute(
            "UPDATE [NAMESTBL] SET [Preferences] = CASE [Name] WHEN 'READER' THEN '(TXT=PLOT)' ELSE "
            "'(COMPRESSION=VMPACKAGE)' END WHERE [Name] IN ('READER','MANAGER')");
    whenShown("FrmAutoDist", [&](Form& form) {
        Grid& grid = *form.findChild<Grid*>("AutoDistGrid");
        whenShown("frmQuestion", [](Form& question) {
            QTest::keyClicks(question.findChild<QWidget*>("txtAnswer"), "sean.o'hara@site");
            QTest::keyClick(question.findChild<QWidget*>("txtAnswer"), Qt::Key_Return);
        });
        grid.setText(1, DistributionGrid::EmailAddress, "[MANUAL]");
        Q_EMIT grid.afterEdit(1, DistributionGrid::EmailAddress);
        EXPECT_EQ(grid.text(2, DistributionGrid::EmailAddress), "sean.o'hara@site");
        grid.setCurrentCell(1, DistributionGrid::EmailAddress);
        ASSERT_TRUE(grid.editCell());
        for (const Qt::Key key : {Qt::Key_End, Qt::Key_Backspace})
            QTest::keyClick(grid.findChild<QLineEdit*>(), key);
        grid.commitEdit();
        EXPECT_EQ(grid.text(2, DistributionGrid::EmailAddress), "sean.o'hara@sit") << "as it was typed";
        grid.setText(2, DistributionGrid::EmailAddress, "[ADDRESS BOOK]");
        Q_EMIT grid.afterEdit(2, DistributionGrid::EmailAddress);
        EXPECT_EQ(grid.text(1, DistributionGrid::To), "ENGINEER") << "the records name who gets it";
        EXPECT_EQ(grid.text(1, DistributionGrid::EmailType), "EMAIL") << "and not as a message at the office";
        grid.setText(3, DistributionGrid::Compression, "ORIGINAL");
        bool refuse = false;
        Q_EMIT grid.beforeEdit(4, DistributionGrid::To, refuse);
        EXPECT_EQ(grid.text(4, DistributionGrid::SendFormat), "PLOT");
        grid.setText(4, DistributionGrid::To, "MANAGER");
        Q_EMIT grid.afterEdit(4, DistributionGrid::To);
        EXPECT_EQ(grid.text(4, DistributionGrid::SendFormat), "ORIGINAL") << "he gets it in his own way";
        EXPECT_EQ(grid.text(3, DistributionGrid::Compression) + grid.text(4, DistributionGrid::Compression),
                  "ORIGINALVMPACKAGE");
        grid.setCurrentCell(2, DistributionGrid::SendFormat);
        grid.editCell();
        QTest::keyClicks(grid.focusWidget(), "PDF");
        QTest::keyClick(grid.focusWidget(), Qt::Key_Return);
        EXPECT_EQ(grid.text(2, DistributionGrid::SendFormat), "PDF") << "for who can't open the drawing";
        grid.setText(2, DistributionGrid::SendFormat, "ORIGINAL");
        press(form, "SENDMESSAGES");
        press(form, "EXIT");
    });
    fnSendMessages(nullptr,
                   {.id = "TR7",
                    .to = "CLIENT;READER",
                    .entries = {{{"BR-100-B", "01", "MAIN"}}, {{"BR-300-A", "01", "MAIN"}}}},
                   page);
    QStringList addresses;
    for (const auto& mail : smtp.received()) addresses += mail.to;
    EXPECT_EQ(addresses.join(' '), "engineer@site engineer@site manager@site manager@site");
}

TEST_F(AutoDistribution, WhoseAddressIsTypedOverAndPutBackStillGetsAMessage) {
    whenShown("FrmAutoDist", [&](Form& form) {
        Grid& grid = *form.findChild<Grid*>("AutoDistGrid");
        const auto type = [&](DistributionGrid::Column column, const QString& text) {
            bool refuse = false;
            Q_EMIT grid.beforeEdit(1, column, refuse);
            grid.setText(1, column, text);
            Q_EMIT grid.afterEdit(1, column);
        };
        const QString own = grid.text(1, DistributionGrid::EmailAddress);
        const auto mailType = [&] { return grid.text(1, DistributionGrid::EmailType); };
        for (const char* other : {"guest@site", ""}) {
            for (const QString& address : {QString(other), QString("second@site"), own})
                type(DistributionGrid::EmailAddress, address);
            EXPECT_EQ(mailType(), "VELLUMARK");
        }
        type(DistributionGrid::EmailAddress, "guest@site");
        EXPECT_EQ(mailType(), "EMAIL");
        type(DistributionGrid::To, "MANAGER");
        type(DistributionGrid::To, "ENGINEER");
        type(DistributionGrid::EmailType, "EMAIL");
        for (const QString& address : {QString("guest@site"), own})
            type(DistributionGrid::EmailAddress, address);
        EXPECT_EQ(mailType(), "EMAIL") << "as was chosen";
        // A colleague is picked by mistake, and the address typed again.
        type(DistributionGrid::To, "MANAGER");
        const QString managers = grid.text(1, DistributionGrid::EmailAddress);
        whenShown("frmSelectList", [](Form& book) {
            Grid& people = *book.findChild<Grid*>();
            people.setCurrentRow(people.findRow(0, u"ENGINEER", people.firstRow(), Qt::CaseInsensitive));
            Q_EMIT people.cellDoubleClicked(people.currentRow(), 0);
        });
        type(DistributionGrid::EmailAddress, "[ADDRESS BOOK]");
        EXPECT_EQ(grid.text(1, DistributionGrid::To), "ENGINEER");
        type(DistributionGrid::EmailAddress, managers);
        EXPECT_EQ(mailType(), "EMAIL") << "not a message to who was picked";
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, {.to = "ENGINEER", .message = "Hello"}, page);
}

TEST_F(AutoDistribution, AMailIsActionedOnlyOnceItHasGoneWithItsComments) {
    const Outgoing mail{.to = "Cora Client", .message = "Hello"};
    whenShown("frmSendMail", [](Form& dialog) {
        EXPECT_FALSE(Form::find("FrmAutoDist")->unload(CloseReason::User));
        dialog.findChild<QPushButton*>("btnCancel")->click();
    });
    whenShown("FrmAutoDist", [](Form& form) {
        form.findChild<QCheckBox*>("CommentCheck")->setChecked(true);
        press(form, "SENDMESSAGES");
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, mail, page);
    EXPECT_FALSE(page.reachedEverybody);

    whenShown("frmSendMail", [](Form& dialog) {
        dialog.findChild<QPlainTextEdit*>("txtText")->setPlainText("Changed");
        dialog.findChild<QPushButton*>("btnOK")->click();
    });
    whenShown("FrmAutoDist", [](Form& form) {
        press(form, "SENDMESSAGES");
        press(form, "EXIT");
    });
    fnSendMessages(nullptr, mail, page);
    EXPECT_TRUE(page.reachedEverybody && person.messages.isEmpty());
    ASSERT_EQ(smtp.received().size(), 1);
    EXPECT_EQ(smtp.received()[0].to + smtp.received()[0].text, "client@elsewhereChanged\r\n");
}

TEST_F(AutoDistribution, AMissingMailProfileIsToldBeforeAnythingIsSent) {
    for (const bool isThere : {true, false}) {
        if (!isThere) files::remove(mailProfilesFile());
        whenShown("FrmAutoDist", [&](Form& form) {
            EXPECT_EQ(form.findChild<QLabel*>("lblHelpPanel")->text().isEmpty(), isThere);
            EXPECT_EQ(form.focusWidget(), form.findChild<QCheckBox*>("CommentCheck"))
                << "one Enter too many for the box before would send everything";
            form.unload();
        });
        fnSendMessages(nullptr, {.to = "Cora Client", .message = "Hello"}, page);
    }
}

TEST_F(AutoDistribution, ASupportQueryGoesOrTheUserIsTold) {
    openDesktop();
    for (const char* address : {"refused@maker", "support@maker"}) {
        settings::setInstalled("SupportMailAddress", address);
        whenShown("frmQuestion", [&](Form& dialog) {
            EXPECT_TRUE(dialog.findChild<QLabel*>("lblMessage")->text().endsWith(address));
            dialog.findChild<QPlainTextEdit*>("txtAnswer")->setPlainText("It hums");
            dialog.findChild<QPushButton*>("btnOK")->click();
        });
        choose("mnuHelpEmail");
    }
    EXPECT_EQ(person.messages.size(), 1);
    ASSERT_EQ(smtp.received().size(), 1);
    EXPECT_EQ(smtp.received()[0].text, "Vellumark -V." VELLUMARK_VERSION "\r\nIt hums \r\n");
}

}  // namespace
