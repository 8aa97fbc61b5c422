#include "viewer/windows/view_page.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QLabel>

#include "config/settings.h"
#include "config/state.h"
#include "desktop/state.h"
#include "desktop/windows/desk_panel.h"
#include "desktop/windows/folfound.h"
#include "desktop/windows/query_panel.h"
#include "foundation/please_wait.h"
#include "foundation/state.h"
#include "platform/files/files.h"
#include "platform/wait/wait.h"
#include "platform/windows/progress_panel.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/user_profile.h"
#include "support/desktop.h"
#include "support/printing.h"
#include "support/scripted_person.h"

using namespace std::chrono_literals;

namespace {

/// The desktop with two documents whose files are pictures, and one without a file.
class ViewPageTest : public DesktopTest {
protected:
    ViewPageTest() {
        for (const auto& number : {"BR-100-B", "BR-200-B", "BR-300-A"})
            EXPECT_TRUE(AddToDeskTable({.DWGNO = number, .SHEETNO = "01", .DBSOURCE = "MAIN"}, "DESKTABLE0"));
        for (const QString& file : {fileOf("BR-100-B"), fileOf("BR-200-B")}) {
            QByteArray content;
            QBuffer buffer(&content);
            QImage(40, 30, QImage::Format_RGB32).save(&buffer, "PNG");
            files::write(file, content);
        }
        files::remove(fileOf("BR-300-A"));
        LoadUserProfile("MANAGER");
        LoadUserSettings("MANAGER");
        Form::of<Folfound>().open();
    }
    ~ViewPageTest() override {
        if (auto* open = Form::loaded<Folfound>()) open->unload();
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        glb_UserDeskSettings = {};
        glb_CurrentDoc = {};
    }

    static QString fileOf(const QString& number) { return ReadRdb(number, "01", "MAIN")->DWGFILE.trimmed(); }
    static TabStrip& tabs() { return Form::of<Folfound>().query().tabs(); }
    static DocumentView& view() { return *Form::of<Folfound>().findChild<DocumentView*>(); }
    /// Selects a document as a click in the list does, and gives the file that is shown then.
    static QString select(const QString& number) {
        (void)Form::of<Folfound>().context().document.select({number, "01", "MAIN"});
        waits::until([] { return glb_intViewStatus != 0; }, 10s);
        return view().currentFile();
    }
};

}  // namespace

TEST_F(ViewPageTest, FollowsTheSelection) {
    EXPECT_EQ(select("BR-200-B"), fileOf("BR-200-B"));
    EXPECT_EQ(tabs().current(), QueryPanel::View);
    EXPECT_EQ(glb_intViewStatus, 1);
    files::handOver(fileOf("BR-200-B"));
    EXPECT_TRUE(view().files().isEmpty());
    EXPECT_EQ(select("BR-200-B"), fileOf("BR-200-B")) << "the same document again";

    // A search that finds it again leaves people where they searched.
    auto& desk = Form::of<Folfound>().desk();
    tabs().setCurrent(QueryPanel::Search);
    desk.fill([] { return true; });
    EXPECT_EQ(CurrentDocument::key().DWGNO, "BR-200-B");
    EXPECT_EQ(tabs().current(), QueryPanel::Search);

    EXPECT_EQ(select("BR-300-A"), "");
    EXPECT_EQ(glb_intViewStatus, -1);
    const QList<QLabel*> labels = view().findChildren<QLabel*>();
    EXPECT_TRUE(std::any_of(labels.begin(), labels.end(), [](const QLabel* label) {
        return label->text().contains("There is no file") && label->isVisible();
    }));

    glb_UserDeskSettings.AutoView = false;
    tabs().setCurrent(QueryPanel::Search);
    EXPECT_EQ(select("BR-100-B"), "") << "nobody looks";
    tabs().setCurrent(QueryPanel::View);
    EXPECT_EQ(view().currentFile(), fileOf("BR-100-B"));
}

TEST_F(ViewPageTest, TheStatusBarTellsOfFurtherPagesWhileTheyAreInView) {
    files::write(fileOf("BR-300-A"), QByteArray("A line\n").repeated(1000));
    const auto* pages = Form::of<Folfound>().findChild<QAbstractButton*>("lblPages");
    (void)select("BR-300-A");
    EXPECT_TRUE(pages->isVisible());
    EXPECT_GT(pages->text().section(' ', 0, 0).toInt(), 1);
    tabs().setCurrent(QueryPanel::Search);
    EXPECT_FALSE(pages->isVisible());
    tabs().setCurrent(QueryPanel::View);
    EXPECT_EQ(waits::until([&] { return pages->isVisible(); }, 10s), waits::End::Done);
    (void)select("BR-200-B");
    EXPECT_FALSE(pages->isVisible());
}

TEST_F(ViewPageTest, ShowsNoProgressOfADocumentThatIsLeft) {
    (void)select("BR-200-B");
    const auto* bar = Form::of<Folfound>().findChild<QWidget*>("Progressbar");
    Q_EMIT view().Progress(50);
    EXPECT_FALSE(bar->isVisible()) << "most documents are there before anybody notices";
    EXPECT_EQ(waits::until([&] { return bar->isVisible(); }, 5s), waits::End::Done);
    (void)select("BR-300-A");
    EXPECT_FALSE(bar->isVisible());
}

TEST_F(ViewPageTest, AClickOnTheProgressBarStopsOnlyALoadThatItShows) {
    const QString file = select("BR-200-B");
    auto* bar = Form::of<Folfound>().findChild<ProgressPanel*>("Progressbar");
    Q_EMIT view().Progress(50);
    ASSERT_EQ(waits::until([&] { return bar->isVisible(); }, 5s), waits::End::Done);
    Q_EMIT bar->clicked();
    EXPECT_TRUE(view().files().isEmpty());
    EXPECT_FALSE(bar->isVisible());

    EXPECT_EQ(select("BR-200-B"), file);
    Q_EMIT bar->clicked();
    EXPECT_EQ(view().currentFile(), file);
    glbInterrupt = false;
}

TEST_F(ViewPageTest, ShowsTheSitesPageForADamagedFile) {
    const QString page = glb_strCentralPath + "\\Borders\\VM-Failed.Doc", damaged = fileOf("BR-200-B");
    files::createFolder(glb_strCentralPath + "\\Borders");
    files::write(page, files::read(damaged));
    files::write(damaged, files::read(damaged).left(20));
    tabs().setCurrent(QueryPanel::View);
    (void)select("BR-200-B");
    waits::until([] { return glb_intViewStatus == 1; }, 10s);
    EXPECT_EQ(view().currentFile(), page);
    EXPECT_EQ(select("BR-100-B"), fileOf("BR-100-B"));
}

TEST_F(ViewPageTest, FindsItsDisplaySettingsAgain) {
    view().tool(DrawingView::Tool::Monochrome).click();
    view().setRasterScale(1);
    Form::unloadAll({"Folfound"});
    Form::of<Folfound>().open();
    EXPECT_TRUE(view().Monochrome());
    EXPECT_EQ(view().RasterScale(), 1);
}

TEST_F(ViewPageTest, LetsGoOfAFileThatIsMovedOrReplaced) {
    const QString file = select("BR-100-B");
    files::move(file, file + ".moved");
    EXPECT_TRUE(view().files().isEmpty());
    files::copy(file + ".moved", file);
    EXPECT_EQ(select("BR-100-B"), file);

    // A command that needed the file, and then changed nothing.
    const DeskContext& desk = Form::of<Folfound>().context();
    desk.commands.add({"takesFile", desk::rules::always, [&] {
                           files::handOver(file);
                           EXPECT_TRUE(view().files().isEmpty());
                       }});
    desk.run("takesFile");
    EXPECT_EQ(view().currentFile(), file);
}
