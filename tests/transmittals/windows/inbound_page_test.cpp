#include "transmittals/windows/inbound/inbound_page.h"

#include <QApplication>
#include <QDialog>
#include <QLineEdit>
#include <QProgressBar>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>

#include "config/windows/property_grid.h"
#include "docfiles/packages.h"
#include "foundation/db_access.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/status_bar.h"
#include "platform/windows/tool_bar.h"
#include "platform/zip/zip.h"
#include "register/folders.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/desktop.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/inbound/application_files.h"

namespace {

class InboundPages : public DesktopTest {
protected:
    InboundPages() {
        files::createFolder("C:\\In");
        files::write(incoming, "incoming");
        for (const char* later : {"TYPED", "RESTRICTED", "OURTITLE",
                                  "FILEMARK"})  // as an earlier version has set this workstation up
            desktopDb().catalogue().dropColumn("ImportFile", later);
        openDesktop();
    }
    /// Acts once, as soon as the window of that name is shown and no command of the centre is starting it.
    void whenShown(const QString& name, const std::function<void(QWidget&)>& act) {
        auto* timer = new QTimer(&timers);
        QObject::connect(timer, &QTimer::timeout, [=] {
            for (QWidget* window : QApplication::topLevelWidgets())
                if (window->objectName() == name && window->isVisible() &&
                    !(window == &centre() && centre().isBusy())) {
                    timer->stop();
                    return act(*window);
                }
        });
        timer->start(5);
    }
    static FrmTrans& centre() { return Form::of<FrmTrans>(); }
    template <class Control = PropertyGrid>
    static Control& control(const char* name) {
        return *centre().findChild<Control*>(name);
    }
    static void press(const char* key) { control<ToolBar>("TlbrTrans")[key].click(); }
    static Grid& list() { return control<Grid>("gridInXmitDocList"); }
    static void completeFirstRow() {
        Q_EMIT list().cellClicked(1, 4);
        PropertyGrid& fields = control("gridInDocDetails");
        EXPECT_EQ(fields.currentRow(), fields.rowOf("DRGTYPE")) << "the one that is empty";
        EXPECT_TRUE(fields.enter("DRGTYPE", "Plan"));
    }

    const QString incoming = "C:\\In\\Minutes.TXT";
    QObject timers;
};

TEST_F(InboundPages, ListsTheDocumentsOfAllPackagesThatAreSelectedTogether) {
    QStringList chosen;
    for (const QString name : {"NEW-1_01_A", "NEW-2_01_A", "NEW-3_01_A"}) {
        const QString base = "C:\\In\\" + name;
        files::write(base + ".TXT", name.toLatin1());
        files::write(base + ".V_I",
                     "Title File\r\nDWGNO\r\n" + name.left(5).toLatin1() + "-A\r\nEXT\r\n.TXT\r\n");
        zips::pack({base + ".TXT", base + ".V_I"}, base + ".VZP", PackagePassword());
        chosen += '"' + files::native(base + ".VZP") + '"';
    }
    files::write("C:\\In\\NEW-2_01_A.VZP", "cut off");
    ASSERT_TRUE(centre().showPage(CentrePage::Inbound));
    press("NEW");
    EXPECT_TRUE(control("gridXmitInDetails0").enter("FROM", "Smith"));
    whenShown("vmCmdlg", [&](QWidget& chooser) {
        chooser.findChild<QLineEdit*>("fileNameEdit")->setText(chosen.join(' '));
        static_cast<QDialog&>(chooser).accept();
    });
    press("SELECT");
    ASSERT_EQ(list().rowCount() - list().firstRow(), 2);
    EXPECT_EQ(list().text(1, 4) + ' ' + list().text(2, 4), "NEW-1-A NEW-3-A");
    EXPECT_EQ(person.messages.size(), 1) << "about the second";
}

TEST_F(InboundPages, ReceivesSolvesAClashImportsAndFindsTheDelivery) {
    files::write("C:\\In\\Minutes.V_I", "Title File\r\nDWGNO\r\nBR-300-A\r\nSHEETNO\r\n01\r\nREVD\r\nA\r\n");
    files::write("C:\\In\\Minutes.DWG", "his own");
    BorrowedTable("NEWMAIN")->execute("UPDATE [NEWMAIN] SET [DRGTYPE] = ''");  // ours doesn't tell it either
    ASSERT_TRUE(centre().showPage(CentrePage::Inbound));
    EXPECT_FALSE(control("gridXmitInDetails0").enter("FROM", "Smith"));
    press("NEW");
    press("SELECT");
    EXPECT_FALSE(ReadTransmittalInRec("1"));
    auto& details = control("gridXmitInDetails0");
    EXPECT_EQ(details.currentRow(), details.rowOf("FROM"));
    QSignalSpy refused(&details, &PropertyGrid::rejected);
    details.enter("DATE", "soon");
    EXPECT_EQ(refused.size(), 1);
    EXPECT_TRUE(details.enter("FROM", "Smith"));
    for (const auto page : {CentrePage::Inbox, CentrePage::Inbound}) EXPECT_TRUE(centre().showPage(page));
    whenShown("vmCmdlg", [&](QWidget& chooser) {
        chooser.findChild<QLineEdit*>("fileNameEdit")->setText(files::native(incoming));
        static_cast<QDialog&>(chooser).accept();
    });
    press("SELECT");
    person.answers = {ask::Answer::Yes};
    auto& defaults = control("gridXmitInDetails1");
    defaults.enter("PROJECT", "BRIDGE");
    EXPECT_EQ(findProperty(defaults.properties(), "IMPORTTO")->choices(), QStringList("MAIN"))
        << "whatever else was typed, the documents went there";
    EXPECT_EQ(list().text(1, 2), "Minimum data not entered: Document Type. Comes with Minutes.DWG");
    files::remove("C:\\In\\Minutes.DWG");
    completeFirstRow();
    EXPECT_FALSE(list().text(1, 2).contains("Comes with"));
    EXPECT_FALSE(control("gridInDocDetails").enter("DWGNO", "X"));
    for (const auto& [number, whole] : {std::pair{"X", "X/A"}, {"BR-300", "BR-300/A"}}) {
        EXPECT_TRUE(control("gridInDocDetails").enter("SHORTDWGNO", number));
        EXPECT_EQ(list().text(1, 4), whole);
    }
    EXPECT_FALSE(list().isTicked(1, 1));
    auto& solutions = control<ListBox>("lstAction");
    const auto next = solutions.item(int(solutions.items().indexOf("Use Next Sheet Number")));
    const QPoint end = solutions.visualItemRect(next).bottomLeft() + QPoint(5, -1);
    QCoreApplication::processEvents();
    for (int again = 0; again < 2; ++again) {
        QTest::mousePress(solutions.viewport(), Qt::LeftButton, {}, end);
        QTest::mouseMove(solutions.viewport(), end + QPoint(0, 3));
        QTest::mouseRelease(solutions.viewport(), Qt::LeftButton, {}, end + QPoint(0, 3));
        EXPECT_EQ(solutions.selected(), QStringList("Use Next Sheet Number"))
            << "a hand is never quite still";
    }
    EXPECT_TRUE(list().isTicked(1, 1));
    press("IMPORT");
    EXPECT_EQ(list().rowCount(), 1);
    EXPECT_EQ(files::read(findDocument("BR-300-A", "02", "MAIN").value().DWGFILE), "incoming");

    centre().showPage(CentrePage::InboundSearch);
    for (const char* from : {"mit", "nobody"}) {
        control("gridXmitInSearch").enter("FROM", from);
        press("SEARCH");
    }
    Q_EMIT control<Grid>("gridXmitInResults").cellClicked(1, 0);
    EXPECT_EQ(control("gridXmitInResultDetails").text(2, 1), "Smith");
    EXPECT_EQ(control<Grid>("gridXmitInResultEntries").text(1, 4), "Minutes.TXT");
    const QString user = std::exchange(glb_strUserName, "ENGINEER");
    glb_ServerSettings.DocumentSecurity = true;
    SetDocTrustee("READER", "P", "BR-300-A", "02", TrusteeRights::all());
    Q_EMIT control<Grid>("gridXmitInResults").cellClicked(1, 0);
    EXPECT_EQ(control<Grid>("gridXmitInResultEntries").text(1, 4), "") << "he may not know of it";
    glb_ServerSettings.DocumentSecurity = false;
    glb_strUserName = user;

    // A colleague may look for what waits where it was received.
    centre().showPage(CentrePage::Inbound);
    press("NEW");
    EXPECT_TRUE(details.enter("TRANSID", "1"));
    EXPECT_EQ(control<StatusBar>("szStatus")["Message"].text(),
              "No files of this delivery wait on this computer");
}

TEST_F(InboundPages, OnlyARowWhoseFileIsGoneCanBeDeleted) {
    const QString gone = "C:\\In\\Gone.TXT";
    files::write(gone, "x");
    ASSERT_TRUE(centre().showPage(CentrePage::Inbound));
    press("NEW");
    centre().perform({}, [&] {
        centre().page<InboundPage>(CentrePage::Inbound).delivery().receive({gone, incoming});
    });
    files::remove(gone);
    const struct {
        int row;
        ask::Answer answer;
        qsizetype left;
    } steps[] = {{2, ask::Answer::Yes, 2}, {1, ask::Answer::No, 2}, {1, ask::Answer::Yes, 1}};
    for (const auto& [row, answer, left] : steps) {
        list().setCurrentRow(row);
        Q_EMIT list().cellClicked(row, 4);
        person.answers = {answer};
        press("DELETE");
        EXPECT_EQ(stagedFiles({}).size(), left);
    }
    EXPECT_EQ(list().text(1, 8), "Minutes.TXT");
}

TEST_F(InboundPages, EscapeStopsAnImportAndTheNextOneTakesTheRest) {
    ASSERT_TRUE(centre().showPage(CentrePage::Inbound));
    Delivery& delivery = centre().page<InboundPage>(CentrePage::Inbound).delivery();
    ASSERT_TRUE(delivery.fnCreateInboundTransmittal("Smith"));
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    files::write("C:\\In\\Agenda.TXT", "agenda");
    delivery.receive({incoming, "C:\\In\\Agenda.TXT"});
    delivery.SetInXmitDocsValue("DRGTYPE", "Plan");
    for (const auto& [row, ticked] : {std::pair{0, false}, {1, false}, {0, true}, {1, true}}) {
        Q_EMIT list().cellClicked(row + 1, 1);
        EXPECT_EQ(delivery.isTicked(row), ticked);
        EXPECT_EQ(delivery.selected()->row, row) << "what is typed next is meant for the marked row";
    }

    QObject::connect(
        &control<QProgressBar>("Progressbar"), &QProgressBar::valueChanged, &timers,
        [] { QTest::keyClick(&centre(), Qt::Key_Escape); }, Qt::SingleShotConnection);
    press("IMPORT");
    ASSERT_EQ(delivery.rows().size(), 1);
    QObject::connect(&control<QProgressBar>("Progressbar"), &QProgressBar::valueChanged, &timers,
                     [] { QTest::qSleep(510); });
    press("IMPORT");
    EXPECT_TRUE(delivery.rows().isEmpty());
    QTest::keyClick(&centre(), Qt::Key_Escape);
    EXPECT_TRUE(glb_blnCommsCentreOpen) << "it was pressed before the import had ended";
}

TEST_F(InboundPages, AddingToAnApplicationEndsWithTheCentre) {
    const DocRecord application = findDocument("BR-100-B", "01", "MAIN").value();
    subBulkAddToApp(application);
    EXPECT_EQ(ReadTransmittalInRec("1").value().Project, "BRIDGE");

    // In capitals it is another file.
    files::write("C:\\Private.TXT", "private");
    ASSERT_TRUE(QFile::copy(files::native("C:\\Private.TXT"), files::native("C:\\In\\") + "/MINUTES.TXT"));
    files::write("C:\\In\\Minutes.XLS", "her own");
    files::write("C:\\In\\Minutes.DWG", "a sketch");
    person.chosen = {{incoming}};
    whenShown("FrmTrans", [&](QWidget&) {
        EXPECT_TRUE(list().isTicked(1, 1));
        EXPECT_EQ(list().text(1, 2), "Comes with Minutes.DWG. Ok. A new document")
            << "the list has room for the beginning only";
        press("IMPORT");
        const Delivery& next = centre().page<InboundPage>(CentrePage::Inbound).delivery();
        person.answers = {ask::Answer::Yes, ask::Answer::No};
        for (const bool isFurther : {true, false}) {
            press("NEW");
            EXPECT_EQ(next.application().has_value(), isFurther) << "it may come from somebody else";
        }
        centre().unload();
    });
    subBulkAddToApp(application);
    const QList<DocKey> added = ReturnFolderSubEntries(GetDocKey(application));
    ASSERT_EQ(added.size(), 1);
    EXPECT_EQ(files::read(findDocument(added[0].DWGNO, added[0].SHEETNO, "MAIN").value().DWGFILE),
              files::read(incoming));
    EXPECT_EQ(files::set(findDocument(added[0].DWGNO, added[0].SHEETNO, "MAIN").value().FILEDESC).size(), 2);

    Delivery& later = centre().page<InboundPage>(CentrePage::Inbound).delivery();
    ASSERT_TRUE(later.fnCreateInboundTransmittal("Smith"));
    later.receive({incoming});
    EXPECT_EQ(later.rows().value(0).TITLE, "Additional Information");
}

}  // namespace
