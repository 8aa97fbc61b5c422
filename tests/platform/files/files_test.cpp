#include "platform/files/files.h"

#include <gtest/gtest.h>
#ifndef Q_OS_WIN
#include <fcntl.h>
#include <sched.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>
#endif

#include <QDir>
#include <QElapsedTimer>
#include <QStorageInfo>
#include <QThread>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <thread>

#include "platform/database/data_file.h"
#include "platform/files/administered.h"
#include "platform/files/disk.h"
#include "platform/files/drives.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "platform/files/lock.h"
#include "platform/files/own_places.h"
#include "platform/files/own_settings.h"
#include "platform/files/read_only.h"
#include "platform/files/swap_journal.h"
#include "platform/settings/ini.h"
#include "platform/zip/zip.h"
#include "support/disk_trouble.h"
#include "support/failing_calls.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

class Files : public testing::Test {
protected:
    TestDrives drives{QStringLiteral("P")};

    static void makeSet() {
        files::createFolder("C:\\WORK");
        for (const QString name : {"X_01_1.DWG", "X_01_1.rdl", "X_01_1", "X_01_1.2.DWG", "X_01_10.DWG"})
            files::write("C:\\WORK\\" + name, name.toUtf8());
    }
};

TEST_F(Files, AreFoundWhateverTheLetterCaseOfTheirPath) {
    files::createFolder("c:\\Data Sets\\Office");
    files::write("C:\\DATA SETS\\OFFICE\\Plan.dwg", "plan");
    EXPECT_TRUE(QFile::exists(drives.folder() + "/C/Data Sets/Office/Plan.dwg"));
    for (const QString path :
         {"C:\\data sets\\office\\PLAN.DWG", "c:/Data Sets/Office/plan.dwg",
          "C:\\..\\Data Sets\\.\\x\\..\\Office\\\\Plan.dwg", "C:\\Data Sets\\Office\\Plan.dwg "})
        EXPECT_EQ(files::read(path), "plan") << qPrintable(path);
    EXPECT_FALSE(files::exists("C:\\Data Sets\\Office"));
    EXPECT_TRUE(files::folderExists("C:\\DATA SETS\\Office\\"));

    // A name that appears, goes or changes its letters right after a look is seen as it is now.
    for (int i = 0; i < 5; ++i) {
        EXPECT_FALSE(files::exists("C:\\LATE.TXT"));
        files::write("C:\\late.txt", "1");
        EXPECT_TRUE(files::exists("C:\\LATE.TXT"));
        files::remove("C:\\Late.txt");
    }
}

TEST_F(Files, AreFoundHoweverTheirAccentsAreWritten) {
    const QString name = QString::fromUtf8("C:\\Büro\\Tür_01_A"),
                  apart = name.normalized(QString::NormalizationForm_D);
    const QString folder = drives.folder() + "/C/" + apart.section('\\', 1, 1);
    ASSERT_TRUE(QDir().mkpath(folder));
    // As a Mac does, or a copy from one.
    const auto leave = [&](const QString& written, const QString& type) {
        QFile file(folder + '/' + written.section('\\', -1) + type);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(type.toUtf8()) > 0);
    };
    leave(apart, ".DWG");
    leave(apart, ".rdl");
    for (const QString& base : {name, apart}) {
        EXPECT_EQ(files::read(base.toUpper() + ".dwg"), ".DWG");
        EXPECT_EQ(files::set(base), QStringList({base + ".DWG", base + ".rdl"}));
        EXPECT_EQ(files::extensionsOf(base).size(), 2);
        EXPECT_EQ(files::list(base.section('\\', 0, 1), base.section('\\', -1) + ".*").size(), 2);
    }
    EXPECT_EQ(files::system(folder), name.section('\\', 0, 1));

    leave(name, ".DWG.old");  // both are there
    leave(apart, ".DWG.old");
    for (const QString& file : files::list(name.section('\\', 0, 1), "*.old"))
        files::remove(name.section('\\', 0, 1) + '\\' + file);
    files::moveSet(name, "P:\\Door");
    EXPECT_EQ(files::list("P:\\"), QStringList({"Door.DWG", "Door.rdl"}));
    EXPECT_TRUE(QDir(folder).isEmpty());
}

TEST_F(Files, AreFoundAgainOnceTheirFolderCanBeRead) {
    files::createFolder("C:\\Data");
    files::write("C:\\Data\\plan.dwg", "plan");
    QThread::msleep(30);  // what keeps still is remembered
    withReadOnlyFolder("C:\\Data", [] {
        const QString folder = files::native("C:\\Data");
        QFile::setPermissions(folder, {});
        EXPECT_FALSE(files::exists("C:\\Data\\PLAN.DWG"));
        QFile::setPermissions(folder, QFile::ReadOwner | QFile::ExeOwner);
        EXPECT_TRUE(files::exists("C:\\Data\\PLAN.DWG"));
    });
}

TEST_F(Files, AreSoughtOnNoDriveThatDoesntAnswer) {
    const QTemporaryDir disk;
    ASSERT_TRUE(QDir(drives.folder()).mkpath("Shares/SERVER"));
    static std::atomic<bool> isSilent;
    for (const auto& [link, folder] :
         {std::pair<QString, QString>{"/Shares/SERVER/Plans", "\\\\server\\plans"},
          {"/Shares/OTHER", "\\\\Other\\Plans"},
          {"/Q", "Q:"}}) {
        QDir(disk.path()).mkdir("Plans");
        QFile::link(disk.path(), drives.folder() + link);
        files::write(folder + "\\A.TXT", "1");
        isSilent = true;
        failing::begin(QFile::encodeName(drives.folder() + link), {.calls = failing::Calls::Looking});
        failing::beforeEach = [] {
            while (isSilent) QThread::msleep(1);
        };
        EXPECT_TRUE(files::leaveOutSilentDrives(std::chrono::milliseconds(200))) << link.toStdString();
        EXPECT_FALSE(files::exists(folder + "\\A.TXT"));
        EXPECT_EQ(failureOf([&] { files::write(folder + "\\B.TXT", "1"); }), failures::pathNotFound);
        files::write("C:\\A.TXT", "1");
        isSilent = false;
        EXPECT_FALSE(files::leaveOutSilentDrives());
        EXPECT_TRUE(files::exists(folder + "\\A.TXT"));
    }

    // Others give up after some time, at each look.
    failing::begin(QFile::encodeName(drives.folder() + "/Q"),
                   {.calls = failing::Calls::Looking, .call = 1, .trouble = failing::Trouble::DiskGone});
    failing::beforeEach = [] { QThread::msleep(1100); };
    EXPECT_TRUE(files::leaveOutSilentDrives());
    failing::end();
    qunsetenv("VELLUMARK_SILENT_DRIVES");
    failing::beforeEach = {};
}

TEST_F(Files, ReachDrivesSharesAndPlainPaths) {
    const QString plain = drives.folder() + "/plain.txt";
    files::write(plain, "1");
    EXPECT_EQ(files::read(QString(plain).replace('/', '\\')), "1");
    EXPECT_EQ(files::system(plain), QString(plain).replace('/', '\\'));

    for (const QString path : {"\\\\server", "\\\\server\\projects\\A"})
        EXPECT_EQ(failureOf([&] { files::createFolder(path); }), failures::pathNotFound);
    QDir(drives.folder()).mkpath("Shares/SERVER/Projects");
    files::createFolder("\\\\server\\projects\\A");
    EXPECT_EQ(files::system(files::native("\\\\server\\projects\\A")), "\\\\SERVER\\Projects\\A");
    EXPECT_EQ(files::native("\\\\server\\projects\\..\\..\\..\\A"), files::native("\\\\server\\projects\\A"));

    // A disk that is not mounted must not become a folder on this one.
    EXPECT_EQ(failureOf([] { files::createFolder("Q:\\A"); }), failures::pathNotFound);
    EXPECT_EQ(failureOf([] { files::write("Q:\\A.TXT", "1"); }), failures::pathNotFound);
    const QTemporaryDir disk;
    QFile::link(disk.path(), drives.folder() + "/Q");
    files::createFolder("Q:\\A");
    EXPECT_EQ(files::system(disk.path() + "/A"), "Q:\\A");
    QFile::remove(drives.folder() + "/Q");
    EXPECT_FALSE(files::folderExists("Q:\\A"));
}

TEST_F(Files, WhatHasNoRoomIsRefusedBeforeItFillsTheDisk) {
    files::write("C:\\Sparse.PDF", "x");
    const QString sparse = files::native("C:\\Sparse.PDF");
    ASSERT_TRUE(QFile::resize(sparse, QStorageInfo(sparse).bytesTotal() + 1));
    EXPECT_EQ(failureOf([] { files::copy("C:\\Sparse.PDF", "C:\\Copy.PDF"); }), failures::diskFull);
    EXPECT_EQ(files::list("C:\\"), QStringList("Sparse.PDF"));

    int quotas = 0;
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        failing::begin(QFile::encodeName(files::native("C:\\")), {.call = call, .reason = 2});
        const int failure = failureOf([] { files::write("C:\\A.TXT", "1"); });
        failing::end();
        if (!failing::struck().startsWith("write") || !failing::struck().endsWith("quota exceeded")) continue;
        EXPECT_EQ(failure, failures::diskFull) << failing::struck().constData();
        ++quotas;
    }
    EXPECT_GT(quotas, 0);
}

TEST_F(Files, TellWhyTheyCannotBeReached) {
    files::write("C:\\A.TXT", "12345");
    files::setReadOnly("C:\\A.TXT", true);
    EXPECT_EQ(files::size("C:\\A.TXT"), 5);
    EXPECT_EQ(failureOf([] { (void)files::size("C:\\B.TXT"); }), failures::fileNotFound);
    EXPECT_EQ(failureOf([] { (void)files::read("C:\\B\\B.TXT"); }), failures::pathNotFound);
    EXPECT_EQ(failureOf([] { files::remove("C:\\A.TXT"); }), failures::permissionDenied);
    EXPECT_EQ(failureOf([] { files::write("C:\\A.TXT", "1"); }), failures::permissionDenied);
    EXPECT_EQ(failureOf([] { files::write("", "1"); }), failures::invalidArgument);
    EXPECT_EQ(failureOf([] { files::write(QString("C:\\A") + QChar(0), "1"); }), failures::invalidArgument);
    EXPECT_EQ(files::read("C:\\A.TXT"), "12345");
    files::setReadOnly("C:\\A.TXT", false);
    files::remove("C:\\A.TXT");
    EXPECT_FALSE(files::exists("C:\\A.TXT"));

    // As on a drive that isn't there, no folder above can be seen.
    const QString before = QDir::currentPath();
    files::write("C:\\A.TXT", "1");
    files::createFolder("C:\\CLOSED");
    files::write("C:\\CLOSED\\A.TXT", "1");
    QDir::setCurrent(files::native("C:\\CLOSED"));
    withReadOnlyFolder("C:\\CLOSED", [] {
        QFile::setPermissions(files::native("C:\\CLOSED"), {});
        EXPECT_EQ(failureOf([] { files::createFolder("PROJECTS\\QUAY"); }), failures::permissionDenied);
        EXPECT_FALSE(files::exists("C:\\CLOSED\\A.TXT"));
    });
    QDir::setCurrent(before);

    // A share that has gone says nothing about its files. Most are back at once.
    for (const auto trouble : {failing::Trouble::Once, failing::Trouble::DiskGone}) {
        bool isThere = false;
        failing::begin(QFile::encodeName(files::native("C:\\")),
                       {.calls = failing::Calls::Looking, .call = 1, .trouble = trouble});
        const int failure = failureOf([&] { isThere = files::exists("C:\\A.TXT"); });
        failing::end();
        EXPECT_FALSE(failing::struck().isEmpty());
        EXPECT_EQ(isThere, trouble == failing::Trouble::Once);
        EXPECT_EQ(failure == -1, isThere);
    }
    failing::begin(QFile::encodeName(files::native("C:\\")),
                   {.calls = failing::Calls::Looking, .call = 1, .reason = 1});
    EXPECT_TRUE(files::exists("C:\\A.TXT")) << "permission denied, for a moment";
    failing::end();
}

#ifndef Q_OS_WIN
TEST_F(Files, AreSharedWithWhoeverMayWriteToTheFolderAbove) {
    const auto before = qScopeGuard([mask = umask(077)] { umask(mask); });
    const QFile::Permissions everybodys(0x7777);
    const auto others = [](const QString& path) { return QFile::permissions(files::native(path)) & 0xFF; };
    files::createFolder("C:\\SHARE");
    QFile::setPermissions(files::native("C:\\SHARE"), everybodys);
    files::createFolder("C:\\SHARE\\PROJECTS\\QUAY");
    EXPECT_EQ(QFile::permissions(files::native("C:\\SHARE\\PROJECTS\\QUAY")), everybodys);
    database::createFile("C:\\SHARE\\CRVDB.MDB");
    EXPECT_TRUE(QFile::permissions(files::native("C:\\SHARE\\CRVDB.MDB")).testFlag(QFile::WriteOther));
    const files::Lock lock("C:\\SHARE\\X_01_1");
    EXPECT_TRUE(QFile::permissions(files::native("C:\\SHARE\\.~x_01_1.lock")).testFlag(QFile::WriteOther))
        << "left behind by somebody, it would keep everybody else out";

    files::write("C:\\X.TXT", "a drawing");
    EXPECT_EQ(others("C:\\X.TXT"), 0);
    files::copy("C:\\X.TXT", "C:\\SHARE\\X.TXT");
    files::setReadOnly("C:\\X.TXT", true);
    files::copy("C:\\X.TXT", "C:\\SHARE\\ISSUED.TXT");
    files::append("C:\\SHARE\\LOG.TXT", "a line");
    EXPECT_EQ(others("C:\\SHARE\\X.TXT"), 0x44);
    EXPECT_EQ(others("C:\\SHARE\\ISSUED.TXT"), 0x44);
    EXPECT_EQ(others("C:\\SHARE\\LOG.TXT"), 0x66);
    umask(0);
    files::copy("C:\\X.TXT", "C:\\SHARE\\FORCE.TXT");
    EXPECT_EQ(others("C:\\SHARE\\FORCE.TXT"), 0x44) << "a colleague's viewer would save into it";
    umask(077);

    files::write("C:\\KEY.TXT", "private");
    const QString link = files::native("C:\\SHARE\\KEY.TXT");
    ASSERT_TRUE(QFile::link(files::native("C:\\KEY.TXT"), link));
    disk::shareWithFolder(link);
    EXPECT_EQ(others("C:\\KEY.TXT"), 0) << "a colleague has put the link where the new file was";
}

TEST_F(Files, NeverLandAmongTheSettingsThatSayWhatIsStarted) {
    const QString home = drives.folder() + "/person", share = files::native("C:\\SHARE");
    const auto back = qScopeGuard([was = qgetenv("HOME"), running = qgetenv("XDG_RUNTIME_DIR")] {
        qputenv("HOME", was);
        running.isNull() ? qunsetenv("XDG_RUNTIME_DIR") : qputenv("XDG_RUNTIME_DIR", running);
    });
    qputenv("HOME", QFile::encodeName(home));
    qputenv("XDG_RUNTIME_DIR", QFile::encodeName(drives.folder() + "/running"));
    QDir().mkpath(home + "/.config/autostart");
    QDir().mkpath(home + "/snap/browser/.profile");
    QDir().mkpath(drives.folder() + "/running/dbus-1/services");
    for (const char* made : {"C:\\LOCAL", "C:\\SHARE"}) files::createFolder(made);
    const QString folder = files::system(QCoreApplication::applicationDirPath());
    own_settings::lieAt({"C:\\LOCAL\\MAILPROFILES.INI", "C:\\LOCAL\\DESKTOP2000.MDB"}, "C:\\SHARE",
                        {folder + "\\converter"});
    QFile::link(home + "/.profile", share + "/ErrorLog.txt");
    QFile::link(home + "/.config/autostart", share + "/QUAY");
    QFile::link(home + "/kept/vimrc", home + "/.vimrc");
    QFile::link(files::native("C:\\LOCAL"), share + "/BRIDGE");
    files::write("C:\\SHARE\\X.TXT", "a command");
    const std::pair<QString, QByteArray> programs[] = {
        {"PLOT", "#!/bin/sh"}, {"PLAIN", "a command"}, {"CAD.EXE", "MZ"}, {"Browser.sh", "a command"}};
    for (const auto& [name, content] : programs) {
        files::write("C:\\LOCAL\\" + name, content);
        QFile::setPermissions(files::native("C:\\LOCAL\\" + name), QFile::Permissions(0x7700));
    }
    files::write("C:\\LOCAL\\libcad.so", "\177ELF");  // loaded, not run
    QDir().mkpath(drives.folder() + "/elsewhere");
    ASSERT_TRUE(QFile::copy(files::native("C:\\LOCAL\\PLOT"), drives.folder() + "/elsewhere/run"));

    // The toolkit loads what such a file names.
    QStringList paths = {folder + "\\qt.conf",
                         files::system(home) + "\\.profile",
                         files::system(home) + "\\.vimrc",
                         files::system(home) + "\\snap\\browser\\.profile\\user.js",
                         files::system(drives.folder()) + "\\running\\dbus-1\\services\\X.service",
                         "C:\\SHARE\\.~x.swap",
                         "C:\\SHARE\\ErrorLog.txt",
                         "C:\\SHARE\\QUAY\\X.desktop",
                         "C:\\Local\\.\\MailProfiles.ini",
                         "C:\\SHARE\\BRIDGE\\MAILPROFILES.INI",
                         "C:\\SHARE\\BRIDGE\\DESKTOP2000.MDB-journal",
                         "C:\\SHARE\\BRIDGE\\Desktop2000.mdb-wal",
                         "C:\\SHARE\\BRIDGE\\libcad.so",
                         "C:\\SHARE\\BRIDGE\\New.desktop",
                         files::system(drives.folder()) + "\\elsewhere\\run"};
    for (const auto& program : programs) paths += "C:\\SHARE\\BRIDGE\\" + program.first;
    for (const QString& path : std::as_const(paths)) {
        const std::function<void()> uses[] = {[&] { files::write(path, "1"); },
                                              [&] { files::append(path, "1"); },
                                              [&] { files::copy("C:\\SHARE\\X.TXT", path); }};
        for (const auto& use : uses) EXPECT_EQ(failureOf(use), failures::invalidArgument) << qPrintable(path);
    }
    EXPECT_EQ(files::read("C:\\LOCAL\\PLOT"), "#!/bin/sh");
    // Who runs the program as root could write there.
    for (const char* place : {"/etc/profile.d/x.sh", "/usr/local/bin/x"})
        EXPECT_TRUE(own_settings::lieThere(place)) << place;
    // Some offices keep their projects at somebody's home or on his own disk, under a letter.
    QDir().mkpath(drives.folder() + "/S");
    for (const char* link : {"/S/BRIDGE", "/T"})
        ASSERT_TRUE(QFile::link(files::native("C:\\LOCAL"), drives.folder() + link));
    files::write("S:\\BRIDGE\\A-101.DXF", "a drawing");
    EXPECT_EQ(files::read("C:\\LOCAL\\A-101.DXF"), "a drawing");
    EXPECT_EQ(QDir(home).entryList(QDir::Files | QDir::Hidden), QStringList());

    // Notes about files that are to be swapped in, such as an earlier version may have stored there, or a
    // sender may put beside his drawing.
    std::ofstream((home + "/.~x.part").toStdString()) << "a command";
    std::ofstream((home + "/Diary").toStdString()) << "private";
    QFile::link(home + "/Diary", home + "/.~y.part");
    const QStringList left = QDir(home).entryList(QDir::Files | QDir::Hidden);
    for (const auto& [file, said] : {std::pair(".profile", R"([".~x.part", ".profile", ""])"),
                                     std::pair("X.XLS", R"([".~y.part/Diary", "X.XLS", ""])"),
                                     std::pair("X.XLS", R"([".~y.part", "X.XLS", ""])"),
                                     std::pair("X.XLS", R"([".~x.part", "Letter.DOC", ""])")}) {
        const QString note = SwapJournal::pathFor(home + '/' + file);
        std::ofstream(note.toStdString()) << '[' << said << ']';
        SwapJournal::finish(note);
        EXPECT_FALSE(QFile::exists(note));
        EXPECT_EQ(QDir(home).entryList(QDir::Files | QDir::Hidden), left) << said;
    }
    {
        const own_settings::Writing own;
        files::write("C:\\LOCAL\\MAILPROFILES.INI", "1");
    }
    // Such a note holds the documents' names, which a shell would take for commands.
    const QString note = SwapJournal::pathFor(share + "/PLAN.DWG");
    ASSERT_TRUE(QFile::link(home + "/.bash_profile", note));
    files::copyAll(
        {{"C:\\SHARE\\X.TXT", "C:\\SHARE\\PLAN.DWG"}, {"C:\\SHARE\\X.TXT", "C:\\SHARE\\PLAN.001"}});
    EXPECT_FALSE(QFile::exists(home + "/.bash_profile"));
    // Where nobody names another folder, the drives lie among the hidden files.
    qputenv("VELLUMARK_DRIVES", QFile::encodeName(home + "/.local/Drives"));
    files::write("C:\\X.TXT", "1");
    EXPECT_TRUE(files::exists("C:\\X.TXT"));
    // Or where root has built the program, as in /usr/local/src.
    ASSERT_TRUE(QFile::link("/usr/share", home + "/.local/C"));
    qputenv("VELLUMARK_DRIVES", QFile::encodeName(home + "/.local"));
    EXPECT_FALSE(own_settings::lieThere("/usr/share/A-101.DXF"));
    EXPECT_TRUE(own_settings::lieThere("/usr/local/bin/x"));
}

TEST_F(Files, AreWrittenToNoSettingsWhenALinkIsTurnedMeanwhile) {
    const QString home = drives.folder() + "/person";
    const auto back = qScopeGuard([was = qgetenv("HOME")] { qputenv("HOME", was); });
    qputenv("HOME", QFile::encodeName(home));
    for (const char* folder : {"/.config", "/Plans"}) QDir().mkpath(home + folder);
    files::createFolder("C:\\SHARE");
    files::write("C:\\SHARE\\X.TXT", "a command");
    const std::filesystem::path person = home.toStdString(), share = files::native("C:\\SHARE").toStdString();
    for (const auto& file : {person / ".profile", share / "LOG.TXT"}) std::ofstream(file).close();
    std::filesystem::create_symlink(person / ".profile", share / "OTHER.TXT");
    std::filesystem::create_symlink(person / "Plans", share / "QUAY");
    std::filesystem::create_symlink(person / ".config", share / "OTHER");
    std::atomic<bool> done = false;
    std::thread turning([&] {
        while (!done)
            for (const auto& [one, other] : {std::pair("LOG.TXT", "OTHER.TXT"), std::pair("QUAY", "OTHER")})
                ::renameat2(AT_FDCWD, (share / one).c_str(), AT_FDCWD, (share / other).c_str(),
                            RENAME_EXCHANGE);
    });
    for (int times = 0; times < 500; ++times) {
        (void)failureOf([] { files::append("C:\\SHARE\\LOG.TXT", "1"); });
        (void)failureOf([] { files::copy("C:\\SHARE\\X.TXT", "C:\\SHARE\\QUAY\\X.TXT"); });
    }
    done = true;
    turning.join();
    EXPECT_EQ(std::filesystem::file_size(person / ".profile"), 0);
    const bool isTurned = std::filesystem::is_symlink(share / "LOG.TXT");
    EXPECT_GT(std::filesystem::file_size(share / (isTurned ? "OTHER.TXT" : "LOG.TXT")), 0);
    EXPECT_FALSE(std::filesystem::exists(person / ".config/X.TXT"));
    EXPECT_TRUE(std::filesystem::exists(person / "Plans/X.TXT"));
}

TEST_F(Files, ThatAreStoredWaitForNoPipeInTheirPlace) {
    files::write("C:\\X.DWG", QByteArray(20'000'000, 'x'));
    files::createFolder("C:\\SHARE");
    const QString share = files::native("C:\\SHARE");
    const QByteArray pipe = QFile::encodeName(share + "/pipe");
    ASSERT_EQ(::mkfifo(pipe.constData(), 0666), 0);
    std::atomic<bool> done = false;
    std::thread colleague([&] {
        while (!done)
            for (const QString& copy : QDir(share).entryList({".~*.part"}, QDir::Files | QDir::Hidden))
                if (::rename(pipe.constData(), QFile::encodeName(share + '/' + copy).constData()) == 0)
                    done = true;
    });
    const bool fails = failureOf([] { files::copy("C:\\X.DWG", "C:\\SHARE\\X.DWG"); }) != -1;
    done = true;
    colleague.join();
    EXPECT_TRUE(fails || !files::exists("C:\\SHARE\\X.DWG")) << "the pipe came too late";
}

TEST_F(Files, OfThePersonAreReachedThroughNoLinkThatAColleagueHasMade) {
    for (const char* folder : {"C:\\PRIVATE", "P:\\OFFICE"}) files::createFolder(folder);
    const QString diary = "C:\\PRIVATE\\DIARY.TXT", own = "P:\\OFFICE\\X.TXT";
    files::write(diary, "private");
    files::write(own, "a sheet");
    const QString office = files::native("P:\\OFFICE");
    ASSERT_TRUE(QFile::link(files::native(diary), office + "/SHEET.TXT"));
    ASSERT_TRUE(QFile::link(files::native("C:\\PRIVATE"), office + "/STD"));
    const auto expectRefused = [&](const QString& path) {
        const std::function<void()> uses[] = {[&] { (void)files::read(path); },
                                              [&] { files::write(path, "1"); },
                                              [&] { files::copy(own, path); },
                                              [&] { files::copy(path, "P:\\COPY.TXT"); },
                                              [&] { files::move(path, "P:\\COPY.TXT"); },
                                              [&] { zips::pack({path}, "P:\\ALL.ZIP", {}); }};
        for (const auto& use : uses) EXPECT_EQ(failureOf(use), failures::invalidArgument) << qPrintable(path);
    };
    expectRefused("P:\\OFFICE\\SHEET.TXT");
    expectRefused("P:\\OFFICE\\STD\\DIARY.TXT");
    EXPECT_EQ(failureOf([] { files::remove("P:\\OFFICE\\STD\\DIARY.TXT"); }), failures::invalidArgument);
    EXPECT_EQ(failureOf([] { files::createFolder("P:\\OFFICE\\STD\\Plans\\Old"); }),
              failures::invalidArgument);
    EXPECT_TRUE(files::folders("C:\\PRIVATE").isEmpty());
    // Where one link leads to a whole server, a colleague's link there is none of its shares.
    ASSERT_TRUE(QDir().mkdir(drives.folder() + "/Shares") &&
                QFile::link(office, drives.folder() + "/Shares/SERVER"));
    expectRefused("\\\\SERVER\\STD\\DIARY.TXT");
    ASSERT_TRUE(QFile::link("X.TXT", office + "/LOG.TXT"));
    for (const char* log : {"P:\\OFFICE\\LOG.TXT", "P:\\OFFICE\\SHEET.TXT", "P:\\OFFICE\\STD\\DIARY.TXT"})
        EXPECT_NE(failureOf([&] { files::append(log, "a line"); }), -1) << log;
    // The person's own links lead him wherever he likes, and those on the share to its other drives.
    files::createFolder("P:\\DISK");
    for (const auto& [to, from] :
         {std::pair("P:\\OFFICE", "C:\\PRIVATE"), std::pair("P:\\DISK", "P:\\OFFICE")})
        ASSERT_TRUE(QFile::link(files::native(to), files::native(from) + "/LINK"));
    EXPECT_EQ(files::read("C:\\PRIVATE\\LINK\\X.TXT"), "a sheet");
    files::write("P:\\OFFICE\\LINK\\X.TXT", "another");
    EXPECT_EQ(files::read("P:\\DISK\\X.TXT"), "another");
    // One of theirs isn't his when his own leads there.
    EXPECT_EQ(failureOf([] { (void)files::read("C:\\PRIVATE\\LINK\\STD\\DIARY.TXT"); }),
              failures::invalidArgument);
    // Nor is it the office's when a letter leads to a folder of theirs that they have replaced by a link.
    constexpr mode_t forAll = 0775;
    ASSERT_EQ(::chmod(QFile::encodeName(office).constData(), forAll), 0);
    ASSERT_TRUE(QFile::link(office + "/STD", drives.folder() + "/Q"));
    expectRefused("Q:\\DIARY.TXT");
    // Nor through one that is turned while the file is opened, in a folder without a letter.
    const QByteArray scans = QFile::encodeName(drives.folder() + "/scans"), latest = scans + "/latest",
                     turned = scans + "/turned";
    ASSERT_TRUE(QDir().mkpath(latest) && QFile::copy(files::native(own), latest + "/DIARY.TXT") &&
                QFile::link(files::native("C:\\PRIVATE"), turned));
    ASSERT_EQ(::chmod(scans.constData(), forAll), 0);
    std::atomic<bool> done = false;
    std::thread turning([&] {
        while (!done)
            ::renameat2(AT_FDCWD, latest.constData(), AT_FDCWD, turned.constData(), RENAME_EXCHANGE);
    });
    int seen = 0;
    for (int times = 0; times < 1000; ++times)
        (void)failureOf([&] { seen += files::read(files::system(latest) + "\\DIARY.TXT") == "private"; });
    done = true;
    turning.join();
    EXPECT_EQ(seen, 0);
    // Nor through a program of this person's that runs where his files have another path.
    int ready[2];
    ASSERT_EQ(::pipe(ready), 0);
    const pid_t browser = ::fork();
    if (browser == 0) {
        const QByteArray folder = QFile::encodeName(files::native("C:\\PRIVATE"));
        const bool isApart = (::unshare(CLONE_NEWNS) == 0 || ::unshare(CLONE_NEWUSER | CLONE_NEWNS) == 0) &&
                             ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) == 0 &&
                             ::mount(folder.constData(), "/mnt", nullptr, MS_BIND, nullptr) == 0;
        std::ignore = ::write(ready[1], isApart ? "1" : "0", 1);
        for (;;) ::pause();
    }
    char isApart = '0';
    EXPECT_EQ(::read(ready[0], &isApart, 1), 1);
    const QString through = "/proc/" + QString::number(browser) + "/root/mnt/DIARY.TXT";
    ASSERT_TRUE(QFile::link(through, office + "/PLAN.TXT"));
    if (isApart == '1') expectRefused("P:\\OFFICE\\PLAN.TXT");
    ::kill(browser, SIGKILL);
    ::waitpid(browser, nullptr, 0);
    for (const int end : ready) ::close(end);
    EXPECT_EQ(files::read(diary), "private");
    EXPECT_EQ(files::list("P:\\"), QStringList());
}

TEST_F(Files, ArePrivateByWhereTheyLieWhateverIsMountedWhere) {
    const pid_t person = ::fork();
    if (person == 0) {
        const auto mounts = [](const char* from, const char* to, const char* type) {
            return ::mount(from, to, type, type ? 0 : MS_BIND, nullptr) == 0;
        };
        if ((::unshare(CLONE_NEWNS) != 0 && ::unshare(CLONE_NEWUSER | CLONE_NEWNS) != 0) ||
            ::mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
            !mounts("none", "/mnt", "tmpfs"))
            ::_exit(0);  // not everybody may do that
        for (const char* folder : {"homes/ann/drives/S", "homes/office", "office", "exports", "local/ann"})
            QDir("/mnt").mkpath(folder);
        QFile::link("/mnt/local/ann", "/mnt/homes/ann/drives/C");
        qputenv("HOME", "/mnt/homes/ann");
        qputenv("VELLUMARK_DRIVES", "/mnt/homes/ann/drives");
        const bool isMounted =
            mounts("/mnt/office", "/mnt/homes/ann/drives/S", nullptr) &&
            mounts("/mnt/homes", "/mnt/exports", nullptr);  // as a server shows it to others
        const QStringList own = {"homes/ann/Diary.TXT", "exports/ann/Diary.TXT", "local/ann/",
                                 ".snapshot/1/homes/ann/Diary.TXT", "homes/#recycle/ann/Diary.TXT"},
                          others = {"homes/ann/drives/S/A-101.PDF", "exports/office/A-101.PDF"};
        QFile::link("/mnt/exports/office", "/mnt/homes/ann/drives/O");  // it lies beside the homes
        const auto isOnlyHere = [](const QString& path) { return own_places::isOnlyHere("/mnt/" + path); };
        const bool isRight = std::ranges::all_of(own, isOnlyHere) &&
                             std::ranges::none_of(others, isOnlyHere) &&
                             own_settings::lieThere("/mnt/exports/ann/.bashrc") &&
                             !own_settings::lieThere("/mnt/exports/ann/Diary.TXT");
        // Whoever has filled a memory stick has chosen whose its links are.
        const bool isPluggedIn = mounts("none", "/media", "tmpfs") && QDir().mkpath("/media/stick");
        files::write("C:\\DIARY.TXT", "private");
        QFile::link("/mnt/local/ann/DIARY.TXT", "/media/stick/A.TXT");
        const bool isLedAstray = failureOf([] { (void)files::read("\\media\\stick\\A.TXT"); }) == -1;
        // A tool that frees room makes one file of two that are alike.
        files::write("O:\\A.TXT", "a drawing");
        QFile::link("/mnt/exports/office/A.TXT", "/mnt/exports/office/B.TXT");
        files::write("O:\\B.TXT", "another one");
        ::_exit(isMounted && isRight && isPluggedIn && !isLedAstray && files::read("O:\\A.TXT") == "a drawing"
                    ? 0
                    : 1);
    }
    int end = -1;
    ASSERT_EQ(::waitpid(person, &end, 0), person);
    EXPECT_EQ(end, 0) << "nobody would be asked about his private files, or everybody about the office's";
}

/// An administrator has more than one link to where there is room.
TEST_F(Files, OfThePersonAreReachedThroughAllLinksOfHisDrives) {
    files::createFolder("P:\\LOCAL");
    const QString local = files::native("P:\\LOCAL"), disk = drives.folder() + "/disk",
                  own = files::driveFolder('C');
    ASSERT_TRUE(QDir().mkpath(disk) && QDir().rename(own, disk + "/ann"));
    ASSERT_TRUE(QFile::link(disk, local + "/vellumark") && QFile::link(local + "/vellumark/ann", own));
    constexpr mode_t asInVar = 02775;
    ASSERT_EQ(::chmod(QFile::encodeName(local).constData(), asInVar), 0);
    files::write("C:\\DIARY.TXT", "private");
    EXPECT_EQ(files::read("C:\\DIARY.TXT"), "private");
}

TEST_F(Files, AreNotWaitedForWhenSomethingElseLiesInTheirPlace) {
    files::createFolder("C:\\DATA\\FOLDER.TXT");
    const QString folder = files::native("C:\\DATA") + '/';
    const auto pipe = [&](const QString& name) {
        ASSERT_EQ(::mkfifo(QFile::encodeName(folder + name).constData(), 0666), 0);
    };
    pipe("PIPE.TXT");
    QFile::link(folder + "PIPE.TXT", folder + "LINK.TXT");
    for (const QString path : {"C:\\DATA\\PIPE.TXT", "C:\\DATA\\LINK.TXT", "C:\\DATA\\FOLDER.TXT"}) {
        EXPECT_FALSE(files::exists(path));
        const std::function<void()> uses[] = {
            [&] { (void)files::read(path); }, [&] { files::append(path, "1"); },
            [&] { files::copy(path, "C:\\DATA\\COPY.TXT"); }, [&] { (void)files::same(path, path); }};
        for (const auto& use : uses)
            EXPECT_EQ(failureOf(use), failures::permissionDenied) << qPrintable(path);
    }
    // What a link leads to belongs to somebody else; the pipe itself gives way.
    EXPECT_EQ(failureOf([] { files::write("C:\\DATA\\LINK.TXT", "1"); }), failures::permissionDenied);
    files::write("C:\\DATA\\PIPE.TXT", "1");
    EXPECT_EQ(files::read("C:\\DATA\\LINK.TXT"), "1");

    pipe(".~pipe.txt.lock");
    QFile left(folder + ".~left.txt.lock");
    ASSERT_TRUE(left.open(QFile::WriteOnly) &&
                left.setFileTime(QDateTime::currentDateTime().addDays(-1), QFile::FileModificationTime));
    pipe(".~left.txt.lock.rmlock");
    for (const char* name : {"C:\\DATA\\PIPE.TXT", "C:\\DATA\\LEFT.TXT"})
        EXPECT_EQ(failureOf([&] { const files::Lock lock(name); }), failures::permissionDenied);

    // A colleague exchanges it just before it is read.
    const auto kept = std::make_shared<QLockFile>(folder + ".~kept.txt.lock");
    std::ofstream(qPrintable(kept->fileName())) << "1\n";
    failing::begin(QFile::encodeName(folder), {.calls = failing::Calls::Reading});
    failing::beforeEach = [&] {
        failing::beforeEach = {};
        QFile::remove(kept->fileName());
        pipe(".~kept.txt.lock");
    };
    EXPECT_FALSE(disk::tryLock(kept, 0, std::chrono::milliseconds(200)));
    failing::end();
}

TEST_F(Files, ThatColleaguesHaveProtectedCanBeTakenAwayButNotByMistake) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can make a colleague's file";
    const QString file = "C:\\DATA\\ISSUED.PDF";
    files::createFolder("C:\\DATA");
    files::write(file, "his");
    ASSERT_EQ(::chmod(qPrintable(files::native(file)), 0444), 0);
    for (QString folder = files::native("C:\\DATA"); folder != QDir::tempPath();
         folder = QFileInfo(folder).path())
        ASSERT_EQ(::chmod(qPrintable(folder), 0777), 0);
    using std::filesystem::perms;
    std::filesystem::permissions(qPrintable(QDir::tempPath()), perms::group_exec | perms::others_exec,
                                 std::filesystem::perm_options::add);  // it may be for this run alone
    constexpr uid_t somebodyElse = 65534;
    ASSERT_EQ(::seteuid(somebodyElse), 0);
    EXPECT_EQ(failureOf([&] { files::remove(file); }), failures::permissionDenied);
    EXPECT_EQ(failureOf([&] { files::removeReadOnly(file); }), -1);
    ASSERT_EQ(::seteuid(0), 0);
    EXPECT_FALSE(files::exists(file));
}

TEST_F(Files, OfAnAdministratorAreThoseThatWereLookedAt) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can make an administrator's file";
    const QString file = "C:\\PROGRAM.EXE", other = "C:\\OTHER.EXE", link = "C:\\LINK.EXE";
    files::write(file, "his");
    files::write(other, "another");
    QFile::setPermissions(files::native(file), QFile::ReadOwner | QFile::ExeOwner);
    QFile::link(files::native(file), files::native("C:\\") + "/LINK.EXE");
    EXPECT_FALSE(files::Administered(link));
    failing::begin(QFile::encodeName(files::native("C:\\")),
                   {.call = 1, .trouble = failing::Trouble::DiskFull});
    EXPECT_FALSE(files::Administered(file)) << "the folder shows rights that nobody has there";
    failing::end();
    EXPECT_EQ(files::native(files::Administered(file).program()), files::native(file));
    QFile::setPermissions(files::native("C:\\"), QFile::Permissions(0x7777));
    files::Administered held(file);
    ASSERT_TRUE(held);
    ASSERT_EQ(std::rename(qPrintable(files::native(other)), qPrintable(files::native(file))), 0);
    EXPECT_EQ(files::read(file), "another");
    const QString program = held.program();
    for (const QString& path : {held.path(), program}) EXPECT_EQ(files::read(path), "his");
    EXPECT_EQ(QFileInfo(files::native(program)).dir().entryList(QDir::Files).size(), 1)
        << "it would take its libraries from there";

    const QTemporaryDir stick;
    ASSERT_TRUE(QFile::copy(files::native(file), stick.filePath("PROGRAM.EXE")) &&
                QFile::link(stick.path(), files::native("C:\\") + "/Central"));
    EXPECT_FALSE(files::Administered("C:\\Central\\PROGRAM.EXE")) << "somebody else may be root there";
}
#endif

TEST_F(Files, AreNotReadWhenTheyWouldFillTheMemory) {
    files::write("C:\\SITE.INI", "[Site]\r\nCompany=Quay\r\n");
    EXPECT_EQ(settings::iniValue("C:\\SITE.INI", "Site", "Company"), "Quay");
    ASSERT_TRUE(QFile::resize(files::native("C:\\SITE.INI"), qint64(1) << 40));
    EXPECT_EQ(failureOf([] { (void)files::readLines("C:\\SITE.INI"); }), failures::invalidArgument);

    QFile lock(files::native("C:\\") + "/.~site.ini.lock");
    ASSERT_TRUE(lock.open(QFile::WriteOnly) && lock.resize(qint64(1) << 40));
    EXPECT_EQ(failureOf([] { const files::Lock none("C:\\SITE.INI"); }), failures::permissionDenied);
#ifndef Q_OS_WIN
    // It looks as if it had been left behind. Another one leads to a file of the system that goes on for
    // ever.
    files::write("C:\\LEFT", "999999999\nnone\n\n");
    ASSERT_TRUE(lock.remove() && QFile::link(files::native("C:\\LEFT"), lock.fileName()));
    EXPECT_EQ(failureOf([] { const files::Lock none("C:\\SITE.INI"); }), failures::permissionDenied);
#endif
}

TEST_F(Files, AreStoredWhateverNotesAboutOthersLieBesideThem) {
    std::vector<std::unique_ptr<QLockFile>> kept;
    for (int number = 0; number < 10; ++number) {
        const QString note = files::native("C:\\") + QString("/.~%1.swap").arg(number);
        ASSERT_TRUE(QFile(note).open(QFile::WriteOnly));
        ASSERT_TRUE(kept.emplace_back(std::make_unique<QLockFile>(note + ".lock"))->tryLock());
    }
    const std::string place = files::native("C:\\").toStdString();
    std::ofstream(place + "/.~x.part") << "x";
    std::ofstream(place + "/.~x.swap")
        << '[' << QByteArray(R"([".~x.part","Y","1"],)").repeated(1'000'000).constData() << "[]]";
    const std::string entries = QByteArray(R"([".~x.part","Y","1"],)").repeated(12'000).toStdString();
    for (int number = 0; number < 100; ++number)
        std::ofstream(place + "/.~y" + std::to_string(number) + ".swap") << '[' << entries << "[]]";
    QElapsedTimer since;
    since.start();
    files::write("C:\\A.TXT", "stored");
    EXPECT_LT(since.elapsed(), 5000);
}

TEST_F(Files, AreListedByPatternInOrder) {
    for (const QString name : {"b.txt", "A.TXT", "A[1].TXT", ".hidden", "C"}) files::write("C:\\" + name, "");
    files::createFolder("C:\\D.TXT");
    EXPECT_EQ(files::list("C:\\"), QStringList({"A.TXT", "A[1].TXT", "b.txt", "C"}));
    EXPECT_EQ(files::list("C:\\", "*.*").size(), 4);
    EXPECT_EQ(files::list("C:\\", "a[1].*"), QStringList("A[1].TXT"));
    EXPECT_EQ(files::list("C:\\", "?.txt"), QStringList({"A.TXT", "b.txt"}));
    EXPECT_EQ(files::folders("C:\\"), QStringList("D.TXT"));
    EXPECT_EQ(files::list("C:\\NOWHERE"), QStringList());
}

TEST_F(Files, AreCopiedWithTheirTimeAndNeverOntoThemselves) {
    const QByteArray content(3'000'000, 'x');
    files::write("C:\\A.DWG", content);
    QFile source(files::native("C:\\A.DWG"));
    ASSERT_TRUE(source.open(QFile::ReadWrite));
    source.setFileTime(QDateTime(QDate(2001, 2, 3), QTime(4, 5, 6)), QFile::FileModificationTime);
    source.close();
    files::setReadOnly("C:\\A.DWG", true);

    files::write("P:\\B.DWG", "old");
    files::copy("C:\\A.DWG", "P:\\B.DWG");
    EXPECT_EQ(files::read("P:\\B.DWG"), content);
    EXPECT_EQ(files::modified("P:\\B.DWG"), files::modified("C:\\A.DWG"));
    EXPECT_FALSE(files::readOnly("P:\\B.DWG")) << "somebody goes on with it";

    QFile::link(files::native("C:\\A.DWG"), files::native("C:\\LINK.DWG"));
    for (const QString itself : {"C:\\A.DWG", "c:\\a.dwg", "C:\\LINK.DWG"}) {
        files::move("C:\\A.DWG", itself);
        files::copy("C:\\A.DWG", itself);
        EXPECT_EQ(files::read("C:\\A.DWG"), content);
    }
    files::removeReadOnly("C:\\A.DWG");
    EXPECT_EQ(files::read("C:\\LINK.DWG"), content) << "a link was no copy";
    EXPECT_EQ(QDir(drives.folder() + "/P").entryList(QDir::Files | QDir::Hidden), QStringList("B.DWG"));
}

TEST_F(Files, OfOneSetMoveTogether) {
    makeSet();
    EXPECT_EQ(files::set("c:\\work\\x_01_1"),
              QStringList({"c:\\work\\X_01_1", "c:\\work\\X_01_1.DWG", "c:\\work\\X_01_1.rdl"}));
    const auto extensions = [] {
        QStringList found = files::extensionsOf("c:\\work\\x_01_1");
        found.sort();
        return found;
    };
    EXPECT_EQ(extensions(), QStringList({"DWG", "rdl"}));
    files::write("C:\\WORK\\X_01_1.001", "just drawn");
    EXPECT_EQ(extensions(), QStringList({"001", "DWG", "rdl"}));
    files::remove("C:\\WORK\\X_01_1.001");
    files::write("P:\\Y.DWG", "old");
    files::copySet("C:\\WORK\\X_01_1", "P:\\Y");
    files::moveSet("C:\\WORK\\X_01_1", "P:\\Z");
    for (const QString base : {"Y", "Z"}) {
        EXPECT_EQ(files::list("P:\\", base + ".*"), QStringList({base, base + ".DWG", base + ".rdl"}));
        EXPECT_EQ(files::read("P:\\" + base + ".DWG"), "X_01_1.DWG");
    }
    EXPECT_EQ(files::list("C:\\WORK"), QStringList({"X_01_1.2.DWG", "X_01_10.DWG"}));
    files::removeSet("P:\\Z");
    EXPECT_EQ(files::set("P:\\Z"), QStringList());
}

TEST_F(Files, OfASetThatCannotMoveAllStayAsTheyWere) {
    makeSet();
    files::createFolder("P:\\Y.rdl");  // in the way of the last member
    files::write("P:\\Y.DWG", "old");
    EXPECT_NE(failureOf([] { files::moveSet("C:\\WORK\\X_01_1", "P:\\Y"); }), -1);
    EXPECT_EQ(files::list("C:\\WORK").size(), 5);
    EXPECT_EQ(files::read("P:\\Y.DWG"), "old");
    EXPECT_EQ(QDir(drives.folder() + "/P").entryList(QDir::Files | QDir::Hidden), QStringList("Y.DWG"));
}

TEST_F(Files, GetNamesThatAreFitAndStayInTheirFolder) {
    const std::pair<QString, QString> cases[] = {
        {"Plan 1.dwg", "Plan 1.dwg"},   {"../../etc/passwd", "-..-etc-passwd"},
        {"a\\b:c*.txt", "a-b-c-.txt"},  {"..", "_"},
        {" con.txt", "_con.txt"},       {"Com1", "_Com1"},
        {"console.txt", "console.txt"}, {"a. ", "a"}};
    for (const auto& [text, name] : cases) EXPECT_EQ(files::cleanName(text), name) << qPrintable(text);
    const QString cut = files::cleanName(QString(300, QChar(0x416)) + ".dwg");
    EXPECT_TRUE(cut.endsWith(".dwg") && cut.toUtf8().size() <= 200);
    QElapsedTimer since;
    since.start();
    EXPECT_EQ(files::cleanName(QString(1 << 20, '.') + QString(1 << 20, 'W')), QString(200, 'W'));
    EXPECT_LT(since.elapsed(), 5000) << "whatever a stranger has written";

    files::createFolder("C:\\IN\\SUB");
    files::createFolder("C:\\INSIDE");
    QFile::link(drives.folder() + "/P", files::native("C:\\IN\\AWAY"));
    QFile::link(drives.folder() + "/nowhere", files::native("C:\\IN\\LOST.TXT"));
    EXPECT_EQ(files::inside("C:\\IN", "a.dwg"), "C:\\IN\\a.dwg");
    EXPECT_EQ(files::inside("C:\\IN\\", "sub/new/a.dwg"), "C:\\IN\\sub\\new\\a.dwg");
    for (const QString name : {"", "..", "../INSIDE/a", "SUB\\..\\..\\a", "/etc/passwd", "C:\\a", "a:b",
                               "SUB/nul.txt", "AWAY/a.txt", "away\\a.txt", "lost.txt", ".. /a"})
        EXPECT_EQ(failureOf([&] { (void)files::inside("C:\\IN", name); }), failures::invalidArgument)
            << qPrintable(name);
}

TEST_F(Files, ThatMoveAwayLeaveWhatALinkInTheirPlaceLeadsTo) {
    static QString folder, home;
    folder = home = drives.folder() + "/person";
    ASSERT_TRUE(QDir().mkdir(home));
    const auto before = QFile::permissions(home);
    const auto usual = std::exchange(failing::beforeRename, [] {  // a colleague is quicker
        for (const QString& left : QDir(folder).entryList({".~*.part"}, QDir::Files | QDir::Hidden))
            if (QFile::remove(folder + '/' + left)) QFile::link(home, folder + '/' + left);
    });
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        const QString office = QString("P:\\OFFICE%1\\").arg(call);
        files::createFolder(office);
        for (const char* name : {"A.DWG", "A.PDF"}) files::write(office + name, "a sheet");
        folder = files::native(office);
        failing::begin(QFile::encodeName(folder), {.call = call});
        (void)failureOf([&] { files::moveSet(office + "A", "P:\\A"); });
        failing::end();
        EXPECT_EQ(QFile::permissions(home), before) << failing::struck().constData();
    }
    failing::beforeRename = usual;
}

TEST_F(Files, PutBackWhatWasThereThoughALookHasFailed) {
    static bool isSaved = false;
    const auto usual = failing::beforeRename;
    failing::beforeRename = [] {  // an editor saves once more while its file is being moved
        if (!std::exchange(isSaved, true)) files::append("C:\\WORK.TXT", " again");
    };
    files::createFolder("C:\\SHARE");
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {
        isSaved = true;
        files::write("C:\\WORK.TXT", "saved");
        files::write("C:\\SHARE\\A.TXT", "before");
        isSaved = false;
        failing::begin(QFile::encodeName(files::native("C:\\SHARE")),
                       {.calls = failing::Calls::Looking, .call = call});
        EXPECT_EQ(failureOf([] { files::move("C:\\WORK.TXT", "C:\\SHARE\\A.TXT"); }),
                  failures::permissionDenied);
        failing::end();
        EXPECT_EQ(files::read("C:\\SHARE\\A.TXT"), "before") << failing::struck().constData();
        EXPECT_EQ(files::read("C:\\WORK.TXT"), "saved again");
    }
    failing::beforeRename = usual;
}
