#include "docfiles/outdated_files.h"

#include <gtest/gtest.h>

#include <QElapsedTimer>
#include <QFile>

#include "platform/files/files.h"
#include "support/data_set.h"
#include "support/failing_calls.h"
#include "support/failure_of.h"
#include "support/scripted_person.h"

/// Colleagues copy, restore and plot in the folder itself.
TEST(Plots, AreTheLatestThatLieBesideTheDrawing) {
    const TestDataSet data;
    const QString drawing = "C:\\In\\A.DWG", plot = "C:\\In\\A.PDF";
    files::createFolder("C:\\In");
    files::write(drawing, "drawing");
    files::write(plot, "before");
    outdatePlot(drawing, {});
    files::write(plot, "before");
    EXPECT_TRUE(plotOf(drawing).isEarlier) << "a backup has brought it back";
    outdatePlot(drawing, {plot});
    EXPECT_EQ(plotOf(drawing).path, plot) << "it has come back with its drawing";
    files::write(plot, "now");
    EXPECT_EQ(plotOf(drawing).path, plot);

    QFile earlier(files::native(plot)), twin(files::native("C:\\In") + "/A.pdf");
    ASSERT_TRUE(earlier.open(QFile::Append) &&
                earlier.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    ASSERT_TRUE(twin.open(QFile::WriteOnly) && twin.write("later") > 0 && twin.flush());
    EXPECT_EQ(files::read(plotOf(drawing).path), "later");
    outdatePlot(drawing, {});
    EXPECT_TRUE(plotOf(drawing).isEarlier);
    EXPECT_EQ(files::read(plotOf(drawing).path), "later") << "an older one has taken its place";
}

TEST(Plots, AreOnlyLeftAsTheyAreWithAWordWhenAShareFails) {
    const TestDataSet data;
    ScriptedPerson person;
    const QString drawing = "C:\\In\\A.DWG";
    files::createFolder("C:\\In");
    files::write(drawing, "drawing");
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        files::write("C:\\In\\A.PDF", "before");
        failing::begin(QFile::encodeName(files::native("C:\\In\\")),
                       {.calls = failing::Calls::Looking, .call = call, .again = call + 1});
        outdatePlot(drawing, {});
        failing::end();
        EXPECT_TRUE(plotOf(drawing).isEarlier || !person.messages.isEmpty()) << call;
        person.messages.clear();
    }
}

/// Somebody has restored the folder, and the earlier one has its old name again.
TEST(Plots, AreNoLatestOnesBecauseAShareFails) {
    const TestDataSet data;
    const QString drawing = "C:\\In\\A.DWG";
    files::createFolder("C:\\In");
    files::write(drawing, "drawing");
    files::write("C:\\In\\A.PDF", "before");
    files::copy("C:\\In\\A.PDF", "C:\\In\\A.PDF~");
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        Plot plot;
        failing::begin(QFile::encodeName(files::native("C:\\In\\")),
                       {.calls = failing::Calls::Looking, .call = call, .again = call + 1});
        std::ignore = failureOf([&] { plot = plotOf(drawing); });
        failing::end();
        EXPECT_TRUE(plot.path.isEmpty() || plot.isEarlier) << failing::struck().constData();
    }
}

/// They take no room on a disk, and could be compared for days.
TEST(Plots, ThatClaimToBeEndlessKeepNobodyWaiting) {
    const TestDataSet data;
    files::createFolder("C:\\In");
    for (const QString name : {"C:\\In\\A.DWG", "C:\\In\\A.PDF", "C:\\In\\A.PDF~"}) {
        QFile file(files::native(name));
        ASSERT_TRUE(
            file.open(QFile::WriteOnly) && file.resize(qint64(200) << 30) &&
            file.setFileTime(QDateTime(QDate(2026, 1, 1), QTime(12, 0)), QFile::FileModificationTime));
    }
    QElapsedTimer waited;
    waited.start();
    EXPECT_TRUE(plotOf("C:\\In\\A.DWG").isEarlier);
    EXPECT_LT(waited.elapsed(), 5000);
}
