#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

#include "transmittals/remote/travelling_office.h"

using namespace travelling;

namespace {

/// Strikes before the nth step that changes anything: a file that is about to be copied, or a statement that
/// writes. It sees the databases that are opened after it was made.
class Mishap {
public:
    Mishap(int step, std::function<void()> strike) : m_left(step), m_strike(std::move(strike)) {
        present = this;
        sqlite3_auto_extension(reinterpret_cast<void (*)()>(&watch));
    }
    ~Mishap() {
        sqlite3_cancel_auto_extension(reinterpret_cast<void (*)()>(&watch));
        present = nullptr;
    }
    [[nodiscard]] bool struck() const { return m_left < 0; }

private:
    static int watch(sqlite3* database, char**, const void*) {
        const auto starting = [](unsigned, void*, void* statement, void*) {
            auto* const started = static_cast<sqlite3_stmt*>(statement);
            if (present &&
                (!sqlite3_stmt_readonly(started) || qstrnicmp(sqlite3_sql(started), "COMMIT", 6) == 0))
                present->step();
            return 0;
        };
        return sqlite3_trace_v2(database, SQLITE_TRACE_STMT, starting, nullptr);
    }
    void step() {
        if (m_left-- == 0) m_strike();
    }

    static inline Mishap* present = nullptr;
    int m_left;
    std::function<void()> m_strike;
    std::shared_ptr<void> m_files = files::onTaking([this](const QString&, files::Taking taking) {
        if (taking == files::Taking::Changed) step();
    });
};

class RemoteMishaps : public testing::TestWithParam<const char*> {
protected:
    /// Every step gets new data sets, and on a disk most of the time goes to flushing them. What a killed
    /// program has written doesn't depend on that.
    RemoteMishaps() {
        if (QFileInfo("/dev/shm").isWritable()) qputenv("TMPDIR", "/dev/shm");
    }
    ~RemoteMishaps() override { m_temp.isEmpty() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_temp); }

    /// False when the work was over before that step.
    static bool interrupted(Office& office, int step, const std::function<void()>& work) {
        CloseAllConnections();
        if (QLatin1String(GetParam()) == u"DriveGone") {
            const Mishap mishap(step, [&] { office.laptop.pullOut(); });
            OpenDatabases();
            work();
            office.laptop.plugIn();
            return mishap.struck();
        }
        const pid_t program = fork();
        if (program == 0) {
            const Mishap mishap(step, [] { raise(SIGKILL); });
            OpenDatabases();
            work();
            _exit(0);
        }
        int ended = 0;
        waitpid(program, &ended, 0);
        EXPECT_TRUE(ended == 0 || WTERMSIG(ended) == SIGKILL);
        OpenDatabases();
        return ended != 0;
    }

private:
    const QByteArray m_temp = qgetenv("TMPDIR");
};

TEST_P(RemoteMishaps, OnTheWayOutNoMarkPromisesWhatIsNotThere) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        files::write(host(notes).FILEDESC + ".XCM", "markup");
        if (!interrupted(office, step, [&] { office.out({notes}); })) {
            ASSERT_GT(step, 3);
            break;
        }
        const auto copy = office.laptop.read(notes.DWGNO);
        EXPECT_TRUE(copy || host(notes).ONLINE == u"ONLINE");
        EXPECT_TRUE(!copy || (files::exists(copy->DWGFILE) && files::exists(copy->FILEDESC + ".XCM")));
        ASSERT_EQ(office.out({notes}), "Y") << office.told().toStdString();
        EXPECT_EQ(files::read(office.laptop.bridge + "\\BR-300_01_A.TXT"), "Notes of a meeting");
        EXPECT_EQ(files::read(host(notes).DWGFILE), "Notes of a meeting");
    }
}

TEST_P(RemoteMishaps, OnTheWayBackASecondRunBringsAllTheWork) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        (void)Createfold(notes.DWGNO, "01", "BRIDGE", "MAIN");
        ASSERT_EQ(office.out({notes}), "Y");
        office.workAway();
        if (!interrupted(office, step, [&] { office.back({notes}); })) {
            ASSERT_GT(step, 8);
            break;
        }
        EXPECT_FALSE(ReadRecoverInfo());  // as at every start
        if (!office.sessions().isEmpty()) office.back({notes});
        Office::expectWorkOnHost();
        EXPECT_EQ(office.sessions(), QStringList());
        EXPECT_TRUE(stagedFiles({}).isEmpty()) << "nothing is staged twice, or left there";
    }
}
TEST_P(RemoteMishaps, ARevisionThatWasIssuedAwayIsInForceAloneAfterASecondRun) {
    for (int step = 0;; ++step) {
        SCOPED_TRACE(step);
        Office office;
        glb_blnSecIssue = glb_blnSecRelease = true;
        ASSERT_EQ(office.out({deck}), "Y");
        reviseAway(office.laptop, deck.DWGNO, "BR-100-C", "ISSUED");
        const QList<DocKey> rows{{"BR-100-C", "01", "MAIN"}, {deck.DWGNO, "01", "ARCH"}};
        if (!interrupted(office, step, [&] { office.back(rows); })) {
            ASSERT_GT(step, 8);
            break;
        }
        EXPECT_FALSE(ReadRecoverInfo());
        if (!office.sessions().isEmpty()) office.back(rows);
        EXPECT_FALSE(findDocument(deck.DWGNO, "01", "MAIN")) << office.told().toStdString();
        EXPECT_EQ(host({deck.DWGNO, "01", "ARCH"}).ONLINE, "ONLINE");
        EXPECT_EQ(host(rows.first()).ISSUE + files::read(host(rows.first()).DWGFILE), "ISSUEDBR-100-C");
        EXPECT_EQ(office.sessions(), QStringList());
        EXPECT_TRUE(stagedFiles({}).isEmpty());
    }
}
INSTANTIATE_TEST_SUITE_P(With, RemoteMishaps, testing::Values("DriveGone", "Killed"),
                         [](const auto& kind) { return std::string(kind.param); });

}  // namespace
