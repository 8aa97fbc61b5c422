// An office that is set up by the README alone: its own commands run in an empty folder, and the people that
// they add work there.

#include <QScopeGuard>
#include <QtEndian>
#include <numeric>

#include "platform/files/lines.h"
#include "program/windows/desktop_program.h"
#include "support/mail_server.h"
#include "support/printing.h"
#include "support/test_drives.h"

namespace {

QString root() {
    return QCoreApplication::applicationDirPath() + "/../../..";
}

/// What the README shows for an office, in its order.
struct Readme {
    QString commands;
    QStringList mailProfile;

    Readme() {
        QFile file(root() + "/README.md");
        EXPECT_TRUE(file.open(QFile::ReadOnly));
        QStringList block;
        bool office = false;
        for (const QString& line : QString::fromUtf8(file.readAll()).split('\n')) {
            if (line.startsWith("## "))
                office = line == "## Setting up an office" || line == "## Over the years";
            if (office && line.startsWith("    ")) {
                block += line.mid(4);
                continue;
            }
            if (block.value(0).startsWith('['))
                mailProfile = block;
            else
                commands += block.join('\n') + '\n';
            block.clear();
        }
    }
};

/// Where a command or a program that doesn't keep to the folder would leave something.
QStringList placesOutside() {
    const QString home = QDir::homePath();
    return {home + "/drives",
            home + "/backup",
            home + "/.config/Vellumark",
            home + "/.local/share/Vellumark",
            root() + "/.data",
            "/srv",
            "/srv/office",
            home + "/.odbc.ini",
            "/etc/odbc.ini",
            "/etc/odbcinst.ini",
            home + "/.my.cnf",
            "/var/lib/mysql"};
}

/// What there is, and when it has changed.
QStringList lookAt(const QStringList& places) {
    QStringList seen;
    const auto add = [&](const QFileInfo& one) {
        if (one.exists()) seen += one.filePath() + one.metadataChangeTime().toString(" hh:mm:ss.zzz");
    };
    for (const QString& place : places) {
        add(QFileInfo(place));
        for (const QFileInfo& entry :
             QDir(place).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot))
            add(entry);
    }
    return seen;
}

/// Passwords are typed, and the desktop isn't started yet.
void run(const QString& commands) {
    QProcess shell;
    shell.setWorkingDirectory(root());
    shell.start("bash", {"-euc",
                         "n=build/desktop/setup/newdataset/newdataset\n"
                         "build/desktop/setup/newdataset/newdataset() { command $n \"$@\" <<<secret; }\n"
                         "build/desktop/vlmarkdesk() { :; }\n" +
                             commands});
    ASSERT_TRUE(shell.waitForFinished(100'000));
    ASSERT_EQ(shell.exitCode(), 0) << shell.readAllStandardError().constData();
}

/// Between what happens before and what is looked at afterwards.
void backUp(const QString& before, const QString& afterwards) {
    run(before + R"(setup/backup "$VELLUMARK_DRIVES/S/Office" "$VELLUMARK_DRIVES/Backup"
                    cd "$VELLUMARK_DRIVES/Backup/Office/Central"
                    )" +
        afterwards);
}

}  // namespace

TEST(Readme, ItsCommandsSetUpAnOfficeInWhichPeopleWork) {
    const QStringList outside = placesOutside(), before = lookAt(outside);
    const TestDrives drives;
    const QString share = drives.folder() + "/share";
    ASSERT_TRUE(QDir().mkpath(share) && QFile::setPermissions(share, QFile::Permissions(0x7775)));
    const auto back = qScopeGuard([home = qgetenv("HOME")] { qputenv("HOME", home); });
    qputenv("HOME", QFile::encodeName(drives.folder()));
    const QString earlier = drives.folder() + "/Import/1234-A-101-B Roof";
    ASSERT_TRUE(QDir().mkpath(drives.folder() + "/Import") && QFile(earlier + ".DWG").open(QFile::WriteOnly));
    const Readme readme;
    // Else the tool's edit() starts what a trigger in the database names.
    EXPECT_FALSE(readme.commands.contains(
        QRegularExpression("^ *sqlite3 (?!-safe )", QRegularExpression::MultilineOption)));
    ASSERT_NO_FATAL_FAILURE(run(QString(readme.commands).replace("/srv/office", share)));
    QFile title(earlier + ".V_I");
    EXPECT_TRUE(title.open(QFile::ReadOnly) && title.readAll() == "\nTITLE\nRoof\nDRGTYPE\nPlan\n");
    const QStringList backups =
        QDir(drives.folder() + "/backup").entryList(QDir::Dirs | QDir::NoDotAndDotDot);
    ASSERT_EQ(backups.size(), 1);
    for (const char* place : {"/Central/Data", "/Central/Data/CRVDB.MDB"})
        EXPECT_TRUE(QFile::permissions(drives.folder() + "/backup/" + backups[0] + "/Office" + place) &
                    QFile::WriteGroup)
            << "once it is restored, only who has restored it could work: " << place;

    qputenv("VELLUMARK_DRIVES", QFile::encodeName(drives.folder() + "/drives"));
    const MailServer smtp;
    files::writeLines("C:\\Vellumark\\Local\\MAILPROFILES.INI",
                      QStringList(readme.mailProfile)
                              .replaceInStrings("mail.example.org", "127.0.0.1")
                              .replaceInStrings("Login=drawings", "Security=None") +
                          QStringList("Port=" + QString::number(smtp.port())));
    {
        DesktopProgram ann;
        ann.logOn("ANN", "secret");
        ann.create("Quay wall", "Plan", "A1", "HARBOUR");
        ann.sees("Would you like to create it", "Yes");
        ann.startSignOff();
        ann.send("BEN");
        ann.leave();
    }
    const QList<MailServer::Received> mail = smtp.received();
    ASSERT_EQ(mail.size(), 1);
    EXPECT_EQ(mail[0].from + " to " + mail[0].to, "ann@example.org to ben@example.org");
    EXPECT_TRUE(mail[0].names.contains("DOC-1001_01_A.ZIP")) << qPrintable(mail[0].names.join(' '));
    // Anybody may write to this one. It isn't started, and keeps nobody from his work.
    const QString update = "S:\\Office\\Central\\VMUPDATE.EXE";
    files::write(update, "#!/bin/sh");
    ASSERT_TRUE(QFile::setPermissions(files::native(update), QFile::Permissions(0x7777)));
    {
        DesktopProgram manager;
        manager.sees("There is an update, which has not been started");
        manager.logOn("MANAGER", "secret");
        manager.approve();
        EXPECT_EQ(manager.desk.column("Documents", "Status"), QStringList("ISSUED"));
        manager.leave();
    }
    ASSERT_TRUE(QDir().rename(share, share + " without a line"));
    {
        DesktopProgram traveller;
        traveller.sees("Work with Away from the next start on ?", "Yes");
        traveller.ends();
    }
    {
        DesktopProgram traveller;
        traveller.logOn("MANAGER", "secret");
        traveller.leave();
    }
    EXPECT_EQ(lookAt(outside), before);
}

TEST(Readme, ABackupHoldsWhatPeopleDoMeanwhileAndLeavesAloneWhereLinksLead) {
    const TestDrives drives;
    files::write("C:\\Own.TXT", "a colleague's");
    const QString central = drives.folder() + "/S/Office/Central";
    ASSERT_TRUE(QDir().mkpath(drives.folder() + "/C/Data") && QDir().mkpath(central) &&
                QFile::link(drives.folder() + "/C/Data", central + "/Data"));
    files::write("C:\\Data\\Own.MDB", {});
    // Behind the first database that is copied, drawings are checked in, replaced, moved and archived.
    const QString before = R"(cd "$VELLUMARK_DRIVES/S/Office/Central"
        for name in CRVDB ARCHDB; do sqlite3 Data/$name.MDB 'CREATE TABLE NEWMAIN (DWGNO)'; done
        sqlite3 Data/CRVDB.MDB 'INSERT INTO NEWMAIN VALUES (1)'
        echo draft | tee Plan.TXT Moved.TXT >Sent.TXT
        touch -d '-1 hour' Sent.TXT
        ln -s "$VELLUMARK_DRIVES/C/Own.TXT" Link.TXT
        sqlite3() {
            command sqlite3 "$@"
            [[ "$*" = *.backup* && -L $VELLUMARK_DRIVES/S/Office/Central/Link.TXT ]] || return 0
            cd "$VELLUMARK_DRIVES/S/Office/Central"
            rm Link.TXT
            echo final | tee Plan.TXT Sent.TXT >Link.TXT
            touch -d yesterday Sent.TXT # when its sender had saved it
            mv Moved.TXT Data
            command sqlite3 Data/ARCHDB.MDB 'INSERT INTO NEWMAIN VALUES (1)'
            command sqlite3 Data/CRVDB.MDB 'DELETE FROM NEWMAIN'
            cd "$OLDPWD"
        }
        export -f sqlite3
        cd "$OLDPWD"
        )",
                  afterwards = R"(for name in Plan Sent Link; do grep -q final $name.TXT; done
        grep -q draft Moved.TXT
        for name in CRVDB ARCHDB; do command sqlite3 Data/$name.MDB 'SELECT * FROM NEWMAIN'; done | grep -q 1
        )";
    backUp(before, afterwards);
    EXPECT_EQ(files::read("C:\\Own.TXT"), "a colleague's");
    EXPECT_TRUE(files::exists("C:\\Data\\Own.MDB") && files::exists("C:\\Data\\CRVDB.MDB"));
}

TEST(Readme, ABackupComesToItsEndWhilePeopleStoreWhatTheyDo) {
    const TestDrives drives;
    ASSERT_TRUE(QDir().mkpath(drives.folder() + "/S/Office/Central/Data"));
    run(R"(cd "$VELLUMARK_DRIVES"
        file=S/Office/Central/Data/CRVDB.MDB
        sqlite3 $file 'CREATE TABLE NEWMAIN AS SELECT randomblob(100000000)'
        touch working
        while [ -e working ]; do
            sqlite3 -cmd '.timeout 20000' $file 'CREATE TABLE X (Y); DROP TABLE X'
            sleep 0.05
        done &
        cd "$OLDPWD"
        timeout 20 setup/backup "$VELLUMARK_DRIVES/S/Office" "$VELLUMARK_DRIVES/Backup" || ended=$?
        rm "$VELLUMARK_DRIVES/working"
        wait
        exit ${ended:-0})");
}

TEST(Readme, ABackupTakesBackWhatAPowerCutHasLeftAndDeletesNothing) {
    const TestDrives drives;
    files::write("C:\\Own.TXT", "a backup of yesterday");
    ASSERT_TRUE(QDir().mkpath(drives.folder() + "/S/Office/Central/Data"));
    run(R"(cd "$VELLUMARK_DRIVES/S/Office/Central/Data"
        sqlite3 CRVDB.MDB 'CREATE TABLE NEWMAIN (DWGNO); INSERT INTO NEWMAIN VALUES (1)'
        sqlite3 CRVDB.MDB <<'END'
            PRAGMA cache_size = 1; BEGIN; UPDATE NEWMAIN SET DWGNO = 2; CREATE TABLE X AS SELECT randomblob(1000000);
.system cp CRVDB.MDB cut; cp CRVDB.MDB-journal cut-journal
END
        mv cut CRVDB.MDB
        mv cut-journal CRVDB.MDB-journal)");
    backUp({}, "sqlite3 Data/CRVDB.MDB 'SELECT * FROM NEWMAIN' | grep -qx 1");

    // The database tool ends a change to several databases by deleting what their journals name.
    const QByteArray named = QFile::encodeName(files::native("C:\\Own.TXT"));
    QByteArray end = named + QByteArray(8, 0) + "\xd9\xd5\x05\xf9\x20\xa1\x63\xd7";
    qToBigEndian(quint32(named.size()), end.data() + named.size());
    qToBigEndian(std::accumulate(named.begin(), named.end(), quint32()), end.data() + named.size() + 4);
    files::append("S:\\Office\\Central\\Data\\CRVDB.MDB-journal", end);
    run(R"(! setup/backup "$VELLUMARK_DRIVES/S/Office" "$VELLUMARK_DRIVES/Another")");
    EXPECT_TRUE(files::exists("C:\\Own.TXT"));

    run(R"(cd "$VELLUMARK_DRIVES/S/Office/Central/Data"
        rm CRVDB.MDB-journal
        mkfifo CRVDB.MDB-journal
        cd "$OLDPWD"
        timeout 20 setup/backup "$VELLUMARK_DRIVES/S/Office" "$VELLUMARK_DRIVES/Third" || [ $? = 1 ])");
}
