#include "transmittals/windows/remote_page.h"

#include <QCheckBox>
#include <QTimer>

#include "platform/windows/choice_box.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tool_bar.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/references.h"
#include "register/trustees.h"
#include "support/desktop.h"
#include "support/portable_data_set.h"
#include "transmittals/windows/frm_trans.h"

namespace {

class RemoteWorkingPage : public DesktopTest {
protected:
    template <class Control>
    static Control& control(const char* name) {
        return *Form::of<FrmTrans>().findChild<Control*>(name);
    }
    /// The numbers on the list; one that is ticked has a plus, one that was transferred a star.
    static QString listed() {
        const Grid& list = control<Grid>("grdRemoteWorking");
        QStringList rows;
        for (int row = 1; row <= list.lastRow(); ++row)
            rows +=
                list.text(row, 1) + (list.isTicked(row, 0) ? "+" : "") + (list.isTicked(row, 10) ? "*" : "");
        return rows.join(' ');
    }

    static void fillTheList() {
        auto& tools = control<ToolBar>("tlbrRWTolls");
        EXPECT_EQ(listed(), "BR-300-A+ BR-200-A+ BR-200-B+");
        tools["ADDSINGLE"].click();
        control<Grid>("grdRemoteWorking").setCurrentRow(2);
        tools["DELETE"].click();
        control<Grid>("grdRemoteWorking").setCurrentRow(1);
        Q_EMIT tools.entryClicked("ADDOTHER", "ADDREFS");
        EXPECT_EQ(listed(), "BR-300-A+ BR-100-B+ BR-200-B+");
        control<Grid>("grdRemoteWorking").setTick(3, 0, GridTick::Unticked);
    }

    void travel() {
        auto& start = control<QPushButton>("btnCopy");
        laptop.pullOut();
        start.click();
        laptop.plugIn();
        EXPECT_EQ(listed(), "BR-300-A+ BR-100-B+ BR-200-B");
        QTimer::singleShot(0, [] { EXPECT_FALSE(control<ChoiceBox>("lstRemoteData").isEnabled()); });
        start.click();
        EXPECT_TRUE(control<ChoiceBox>("lstRemoteData").isEnabled());
        EXPECT_EQ(listed(), "BR-300-A* BR-100-B* BR-200-B");
        EXPECT_EQ(glb_CurrentDoc.ONLINE, "REMOTE");

        control<QPushButton>("btnDirection").click();
        auto& sessions = control<ChoiceBox>("lstSession");
        ASSERT_EQ(sessions.count(), 1);
        EXPECT_FALSE(control<ToolBar>("tlbrRWTolls").isEnabled());
        sessions.setCurrentIndex(0);
        glb_ServerSettings.DocumentSecurity = true;
        SetDocTrustee("CHECKER", "P", "BR-100-B", "01", TrusteeRights::all());
        Q_EMIT sessions.chosen(sessions.text());
        EXPECT_EQ(listed(), "BR-300-A+");
        ASSERT_EQ(person.messages.size(), 1);
        EXPECT_TRUE(person.messages.takeLast().text.contains("you may not see here: 1"));
        BorrowedTable("SECURITYTBL")->execute("DELETE FROM [SECURITYTBL]");
        Q_EMIT sessions.chosen(sessions.text());
        EXPECT_EQ(listed(), "BR-100-B+ BR-300-A+");
        control<QCheckBox>("chkDelete").click();
        start.click();
        EXPECT_EQ(listed(), "BR-100-B* BR-300-A*");
        start.click();
        EXPECT_TRUE(control<StatusBar>("szStatus")["Message"].text().startsWith("Tick the documents"));
        control<QPushButton>("btnDirection").click();
        EXPECT_EQ(listed(), "") << "they aren't to go out again";

        control<QPushButton>("btnDirection").click();
        Form::of<FrmTrans>()
            .page<RemotePage>(CentrePage::RemoteWorking)
            .startWith({"BR-300-A", "01", "MAIN"}, false);
        EXPECT_EQ(listed(), "BR-300-A+");
        EXPECT_EQ(control<QPushButton>("btnDirection").text(), "To") << "until the command ends";

        // Another one, while this one still stands there.
        Form::of<FrmTrans>()
            .page<RemotePage>(CentrePage::RemoteWorking)
            .startWith({"BR-100-B", "01", "MAIN"}, true);
        EXPECT_EQ(listed(), "BR-300-A+ BR-100-B+");
    }

    PortableDataSet laptop{data};
};

TEST_F(RemoteWorkingPage, ListsRelatedDocumentsSendsThemOutAndBringsThemBack) {
    const DocKey notes{"BR-300-A", "01", "MAIN"};
    (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
    for (const char* number : {"BR-200-A", "BR-200-B"}) EXPECT_TRUE(Addtofold(notes, {number, "01", "MAIN"}));
    AddReference(notes, {"BR-100-B", "01", "MAIN"});
    openDesktop("ENGINEER");
    selectDocument(notes.DWGNO);

    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
        auto* centre = Form::loaded<FrmTrans>();
        if (!centre || !centre->isVisible() || centre->isBusy()) return;
        timer.stop();
        fillTheList();
        travel();
        centre->unload();
    });
    timer.start(5);
    subCreateRW(notes, true);

    EXPECT_EQ(ReadRdb(notes.DWGNO, "01", "MAIN")->ONLINE, "ONLINE");
    EXPECT_EQ(laptop.read(notes.DWGNO).value().LOCATION, "ONLINE");
    EXPECT_TRUE(person.messages.isEmpty());
}

}  // namespace
