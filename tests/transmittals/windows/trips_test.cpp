#include <QLineEdit>
#include <QTimer>

#include "desktop/desk_documents.h"
#include "platform/files/files.h"
#include "platform/windows/tool_bar.h"
#include "register/messages.h"
#include "register/read.h"
#include "register/save.h"
#include "support/both_kinds.h"
#include "support/desktop.h"
#include "support/trips_made.h"
#include "transmittals/windows/frm_trans.h"
#include "transmittals/windows/outbound_page.h"

namespace {

class TransmittalsFarAway : public DesktopTest {
protected:
    /// Puts as many documents with files on the desk, and ticks them.
    static void tickDocuments(int many) {
        const DocRecord pattern = findDocument("BR-300-A", "01", "MAIN").value();
        for (int number = 0; number < many; ++number) {
            DocRecord document = pattern;
            document.DWGNO = QString("BR-%1-A").arg(400 + number);
            document.DRGNO = QString("BR-%1_01_A").arg(400 + number);
            document.FILEDESC = pattern.FILEDESC + '-' + QString::number(number);
            files::write(document.FILEDESC + ".TXT", "minutes");
            if (!findDocument(document.DWGNO, "01", "MAIN")) {
                ASSERT_TRUE(fnSaveDoc(document, SaveMode::New));
            }
            selectDocument(document.DWGNO);
            SaveDeskDocMark(CurrentDocument::key(), true);
        }
    }
    static FrmTrans& centre() { return Form::of<FrmTrans>(); }
    static void press(const char* key) { (*centre().findChild<ToolBar*>("TlbrTrans"))[key].click(); }
    void sendWhenAsked() {
        auto* timer = new QTimer(&m_owner);
        QObject::connect(timer, &QTimer::timeout, timer, [timer] {
            Form* form = Form::find("FrmAutoDist");
            if (!form || !form->isVisible()) return;
            timer->stop();
            (*form->findChild<ToolBar*>("AutoTools"))["SENDMESSAGES"].click();
            form->unload();
        });
        timer->start(5);
    }

    MovedToServer server{data};
    QObject m_owner;
};

TEST_F(TransmittalsFarAway, ManyDocumentsTakeAsManyTripsAsTwo) {
    openDesktop().findChild<QTimer*>("mailtimer")->stop();  // it comes at its own times
    centre().show();
    TripsMade trips;
    QList<int> adding, saving, sending;
    for (const int many : {2, 11}) {
        tickDocuments(many);
        press("NEW");
        const auto tripsOf = [&](const char* key) {
            trips.beginAgain();
            press(key);
            return trips.toServer();
        };
        adding += tripsOf("ADDSELECTED");
        EXPECT_LE(adding.last(), 25) << trips;
        EXPECT_EQ(centre().outbound().transmittal().entries().size(), many);

        centre().findChild<QLineEdit*>("txtMailTo")->setText("ENGINEER");
        saving += tripsOf("SAVE");
        EXPECT_LE(saving.last(), 20) << trips;

        sendWhenAsked();
        sending += tripsOf("MAILSEND");
        EXPECT_LE(sending.last(), 38) << trips;
        EXPECT_TRUE(centre().outbound().transmittal().isActioned());
    }
    for (const QList<int>& both : {adding, saving, sending}) EXPECT_LE(both[1], both[0]);
    EXPECT_EQ(messagesFor("ENGINEER").size(), 2);
}

}  // namespace
