#include <QPlainTextEdit>
#include <QTimer>

#include "desktop/desk_documents.h"
#include "docfiles/local_files.h"
#include "lifecycle/revising.h"
#include "platform/files/files.h"
#include "platform/windows/choice_box.h"
#include "platform/windows/tab_strip.h"
#include "platform/windows/tool_bar.h"
#include "support/both_kinds.h"
#include "support/desktop.h"
#include "support/edit_sessions.h"
#include "support/trips_made.h"
#include "support/when_open.h"

using namespace revising;
using enum ask::Answer;

namespace {

constexpr std::chrono::milliseconds line(20);

/// The life of a document in an office whose server and share lie at the other end of a long line.
class LifeCycleFarAway : public DesktopTest {
protected:
    /// The look for mail comes at its own times: it doesn't count.
    static Folfound& openDesktop() {
        Folfound& window = DesktopTest::openDesktop();
        window.findChild<QTimer*>("mailtimer")->stop();
        return window;
    }
    static void press(Form& window, const char* key) { (*window.findChild<ToolBar*>())[key].click(); }
    static Qt::CursorShape pointer() {
        const QCursor* pointer = QGuiApplication::overrideCursor();
        return pointer ? pointer->shape() : Qt::ArrowCursor;
    }
    static qsizetype listings(const TripsMade& trips) {
        return trips.of(trips::Kind::Folder).filter("/Central/").size();
    }

    MovedToServer server{data};
    QObject m_owner;
};

TEST_F(LifeCycleFarAway, OpensAndChecksInInFewTrips) {
    editTextsWith(R"(while [ -e "$1" ] && [ ! -e "${1%.*}.ITL" ]; do sleep 0.05; done)");
    glb_blnShowBanner = true;
    openDesktop();
    selectDocument("BR-300-A");
    TripsMade trips(line);
    onceOpen(m_owner, "Folstat", [&](Form&) {
        EXPECT_LE(trips.toServer(), 20) << trips;
        EXPECT_LE(listings(trips), 1) << trips;
        trips.beginAgain();
        files::write(workingBase() + ".ITL", "ends the editor");
    });
    onceOpen(m_owner, "Follevel", [](Form& window) { press(window, "CHECKIN"); });
    choose("editdrawpull");
    EXPECT_LE(trips.toServer(), 20) << trips;
    EXPECT_EQ(minutes().USE, "NO");
    EXPECT_LE(listings(trips), 3) << "storing what was edited changes the folder up to twice" << trips;
}

TEST_F(LifeCycleFarAway, ReleasesAndIssuesInFewTrips) {
    Folfound& desktop = openDesktop();
    selectDocument("BR-100-B");
    person.answers = {Yes};
    const auto watching = QObject::connect(&desktop.context().document, &CurrentDocument::changed, [] {
        EXPECT_EQ(pointer(), Qt::WaitCursor) << "the work goes on";
    });
    whenOpen("Folrevnt", [](Form& window) {
        EXPECT_EQ(pointer(), Qt::ArrowCursor) << "people type here";
        window.findChild<QPlainTextEdit*>("Revnote")->setPlainText("Wider deck");
        press(window, "ACCEPT");
        press(window, "ABORT");
    });
    TripsMade trips(line);
    choose("Releasepull");
    QObject::disconnect(watching);
    ASSERT_EQ(glb_CurrentDoc.DWGNO, "BR-100-C");
    EXPECT_LE(trips.toServer(), 30) << trips;
    EXPECT_LE(listings(trips), 5) << trips;

    selectDocument("SC-100-A");
    person.answers = {Yes, Yes};
    trips.beginAgain();
    choose("issuepull");
    EXPECT_EQ(glb_CurrentDoc.ISSUE, "ISSUED");
    EXPECT_LE(trips.toServer(), 24)
        << "the document and its other revisions are looked at again after the answers, and when it is "
           "stored"
        << trips;
}

TEST_F(LifeCycleFarAway, ArchivesEachDocumentInFewTrips) {
    openDesktop();
    const QStringList numbers = {"BR-300-A", "SC-100-A"};
    for (const QString& number : numbers) {
        selectDocument(number);
        SaveDeskDocMark(CurrentDocument::key(), true);
    }
    person.answers = {Yes, Yes};
    TripsMade trips(line);
    whenOpen("frmBatch", [&](Form& window) {
        trips.beginAgain();
        window.findChild<TabStrip*>()->setCurrent(2);
        EXPECT_LE(trips.toServer(), 1) << trips;
        trips.beginAgain();
        window.findChild<TabStrip*>()->setCurrent(3);
        auto* operation = window.findChild<ChoiceBox*>("lstOperation");
        trips.beginAgain();
        Q_EMIT operation->chosen(operation->text());
        EXPECT_LE(trips.toServer(), 1) << "for all documents" << trips;
        window.findChild<TabStrip*>()->setCurrent(2);
        trips.beginAgain();
        press(window, "ARCHIVE");
        EXPECT_LE(trips.toServer(), 19 * numbers.size()) << trips;
        EXPECT_LE(listings(trips), 6 * numbers.size()) << trips;
        press(window, "EXIT");
    });
    choose("mnuhdrBatch");
    for (const QString& number : numbers) EXPECT_TRUE(findDocument(number, "01", "ARCH"));
}

}  // namespace
