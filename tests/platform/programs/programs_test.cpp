#include <gtest/gtest.h>

#include <QFile>
#include <QTimer>

#include "platform/files/files.h"
#include "platform/files/held.h"
#include "platform/files/own_settings.h"
#include "platform/programs/associations.h"
#include "platform/programs/program.h"
#include "platform/wait/wait.h"
#include "support/failure_of.h"
#include "support/long_program.h"
#include "support/test_drives.h"

using programs::Command;

class Programs : public testing::Test {
protected:
    TestDrives drives;
    const own_settings::Writing byHand;

    /// A program that is a script.
    static QString script(const QString& path, const QByteArray& lines) {
        files::createFolder(path.left(path.lastIndexOf('\\')));
        files::write(path, "#!/bin/sh\n" + lines + "\n");
        QFile::setPermissions(files::native(path), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
        return path;
    }
};

TEST_F(Programs, AreStartedWithTheirArgumentsAsTheyAre) {
    const QString program =
        script("C:\\Prog Files\\SHOW.EXE", "for a in \"$@\"; do echo \"[$a]\"; done > seen.txt");
    files::createFolder("C:\\Out");
    const QString odd = "C:\\Out\\a; touch $(x) \"b\" %1 &.dwg";

    const std::pair<QString, QString> cases[] = {
        {"\"c:\\prog files\\show.exe\" /i:%1 \"two words\" /p", "[/i:%1]\n[two words]\n[/p]\n"},
        {"C:\\Prog Files\\SHOW %1", "[%1]\n"},  // a path with blanks, and no extension
    };
    for (const auto& [line, seen] : cases) {
        programs::Program started(Command::of(line).with("%1", odd), {.folder = "C:\\Out"});
        ASSERT_TRUE(started.wait());
        EXPECT_EQ(started.exitCode(), 0);
        EXPECT_EQ(QString(files::read("C:\\Out\\seen.txt")), QString(seen).replace("%1", files::native(odd)));
    }
    EXPECT_EQ(Command::of(program).opening("C:\\A B.DWG").arguments,
              QStringList(files::native("C:\\A B.DWG")));
    // None of these may be taken for a switch or an address.
    for (const char* file : {"a b", "-x", "macro:///x"}) {
        const QStringList whole(QFileInfo(QDir::cleanPath(file)).absoluteFilePath());
        EXPECT_EQ(Command::of("x <infile>").with("<INFILE>", file).arguments, whole);
        EXPECT_EQ(Command::of("x").opening(file).arguments, whole);
    }
}

TEST_F(Programs, MayBeShellsThatTakeNoFileNameForACommand) {
    files::createFolder("C:\\Out");
    const QString folder = "C:\\Out\\", odd = "A'1 $(touch x) `touch x`;touch x&";
    files::write(folder + odd + ".TXT", "plan");
    const Command commands[] = {
        Command::of("sh -c \"cat <INFILE> > <OUTFILE>\""),
        Command::of("sh.exe -ec \"gzip -c '<infile>' | zcat > '<outfile>'\""),
        {"nice", {"/bin/sh", "-o", "nounset", "-ce", "cat \"<INFILE>\" > \"<OUTFILE>\""}},
        Command::of("sh -c \"cd `dirname <INFILE>`; cat <INFILE> > <OUTFILE>\""),
        {"sh", {"-c", "cat \"$1\" > \"$2\"", "x", "<INFILE>", "<OUTFILE>"}}};
    int number = 0;
    for (const Command& command : commands) {
        const QString made = folder + odd + QString::number(++number);
        const Command filled = command.with("<OUTFILE>", made).with("<INFILE>", folder + odd + ".TXT");
        EXPECT_TRUE(programs::Program(filled, {.folder = folder}).wait());
        EXPECT_EQ(files::exists(made) ? files::read(made) : "", "plan") << number;
        EXPECT_FALSE(files::exists(folder + "x")) << number;
    }
    for (const char* line :
         {"flock lock -c \"cat <INFILE>\"", "su -c \"(cat <INFILE>)\" plotter",
          "/usr/bin/ssh plotter cat <INFILE>", "nice ssh plotter cat <INFILE>",
          "sh -c \"ssh plotter cat <INFILE> > x\"", "sh -c \"ssh plotter cat $0\" <INFILE>",
          "sh -c \"su plotter -c 'cat <INFILE>'\""}) {
        EXPECT_EQ(failureOf([&] { (void)Command::of(line).with("<INFILE>", folder + odd); }),
                  failures::invalidArgument)
            << line;
        EXPECT_FALSE(Command::of(line).with("<INFILE>", folder + "A-1 B").takes("<INFILE>")) << line;
    }
    const Command script{"sh", {"/plot", "-scale", "<INFILE>"}};
    EXPECT_EQ(script.with("<INFILE>", "/a b").arguments, QStringList({"/plot", "-scale", "/a b"}));
}

TEST_F(Programs, ThatCannotStartAreReported) {
    files::write("C:\\NOTES.EXE", "no program");
    EXPECT_EQ(failureOf([] { programs::Program({"C:\\NONE.EXE", {}}); }), failures::fileNotFound);
    EXPECT_EQ(failureOf([] { programs::Program({"C:\\NOTES.EXE", {}}); }), failures::fileNotFound);
    const QString program = script("C:\\BAD.EXE", "");
    files::write(program, "no program either");
    EXPECT_EQ(failureOf([&] { programs::Program({program, {}}); }), failures::permissionDenied);
}

TEST_F(Programs, RunOnWhenNobodyWaitsAnyMore) {
    const QString program =
        script("C:\\SLOW.EXE", "while [ ! -e \"$1\" ]; do sleep 0.01; done; echo > \"$2\"; exit 3");
    const Command command{program, {"C:\\GO", "C:\\DONE"}};
    {
        programs::Program first(command), second(command);
        // Only the wait that began last ends.
        QTimer::singleShot(0, [&] {
            QTimer::singleShot(0, [] { programs::stopWaiting(); });
            EXPECT_FALSE(second.wait());
            EXPECT_TRUE(second.running());
            files::write("C:\\GO", "");
        });
        EXPECT_TRUE(first.wait());
        EXPECT_EQ(first.exitCode(), 3);
        EXPECT_TRUE(second.wait());
        files::remove("C:\\GO");
        files::remove("C:\\DONE");
        const programs::Program forgotten(command);
    }
    files::write("C:\\GO", "");
    EXPECT_EQ(waits::until([] { return files::exists("C:\\DONE"); }, std::chrono::seconds(10)),
              waits::End::Done);
}

TEST_F(Programs, ThatTakeTooLongCanBeEnded) {
    programs::Program slow(longProgram());
    EXPECT_FALSE(slow.wait(std::chrono::milliseconds(50)));
    EXPECT_TRUE(slow.running());
    slow.kill();
    EXPECT_FALSE(slow.running());
    EXPECT_EQ(slow.exitCode(), -1);
}

TEST_F(Programs, ThatHandTheirFileOnAreWaitedForUntilItIsClosed) {
    files::write("C:\\A.ODT", "text");
    // The editor that was open before takes the file a little later, and closes it when it has been changed.
    const QString editor =
        script("C:\\EDITOR.EXE", "sleep 0.3; exec 3< \"$1\"; sleep 1; echo changed > \"$2\"");
    const QString helper =
        script("C:\\HELPER.EXE", "'" + files::native(editor).toUtf8() + "' \"$1\" \"$2\" &");
    programs::Program started({helper, {"C:\\A.ODT", "C:\\CHANGED"}}, {.document = "C:\\A.ODT"});
    EXPECT_TRUE(started.wait());
    EXPECT_TRUE(files::exists("C:\\CHANGED"));
}

TEST_F(Programs, ThatSaveTheirFileSlowlyAreStillAtWork) {
    files::write("C:\\A.ODT", "text");
    // An office program that was open before lets go of its file while it saves, but keeps it locked.
    const QString office =
        script("C:\\OFFICE.EXE",
               "lock=$(dirname \"$1\")/.~lock.A.ODT#; touch \"$lock\"; exec 3< \"$1\"; sleep 1; "
               "exec 3<&-; sleep 3; exec 3< \"$1\"; echo changed > \"$2\"; rm \"$lock\"");
    const QString helper =
        script("C:\\HELPER.EXE", "'" + files::native(office).toUtf8() + "' \"$1\" \"$2\" &");
    programs::Program started({helper, {"C:\\A.ODT", "C:\\CHANGED"}}, {.document = "C:\\A.ODT"});
    EXPECT_TRUE(started.wait());
    EXPECT_TRUE(files::exists("C:\\CHANGED"));
    EXPECT_TRUE(started.cameAndWent());
}

TEST_F(Programs, ThatSaveTheirFileQuicklyHaveNotHandedItOn) {
    using programs::Left;
    const std::pair<QByteArray, Left> cases[] = {
        {"exit 0", Left::MaybeOpen},
        {"echo new > \"$1\"", Left::Closed},
        {"echo new > \"$1.tmp\"; mv \"$1.tmp\" \"$1\"", Left::Closed},
        {"echo new > \"$1\"; exit 1", Left::Crashed},
        {"echo new > \"$1\"; touch \"$(dirname \"$1\")/.~lock.A.TXT#\"", Left::Crashed}};
    for (const auto& [lines, left] : cases) {
        files::write("C:\\A.TXT", "text");
        // The clock of files may not have moved on when the program saves.
        QFile document(files::native("C:\\A.TXT"));
        ASSERT_TRUE(document.open(QFile::ReadWrite) &&
                    document.setFileTime(QDate(2020, 1, 1).startOfDay(), QFile::FileModificationTime));
        document.close();
        programs::Program started({script("C:\\EDITOR.EXE", lines), {"C:\\A.TXT"}},
                                  {.document = "C:\\A.TXT"});
        EXPECT_TRUE(started.wait());
        EXPECT_EQ(started.documentLeft(), left) << lines.toStdString();
    }
}

TEST_F(Programs, KeepTheFilesTheyHaveOpen) {
    files::write("C:\\A.DWG", "text");
    {
        // A colleague with the same login, who looks at the drawing.
        const QByteArray show = R"sh(here=$(dirname "$0"); cp "$(command -v tail)" "$here/vlmarkdesk"
            exec 3< "$1"; touch "$1.open"; exec "$here/vlmarkdesk" --pid=$PPID -f /dev/null)sh";
        programs::Program desktop({script("C:\\OPEN.EXE", show), {"C:\\A.DWG"}});
        const auto isFree = [] {
            return files::exists("C:\\A.DWG.open") && files::held({"C:\\A.DWG"}).isEmpty();
        };
        waits::until(isFree, std::chrono::seconds(10));
        EXPECT_TRUE(isFree());
        desktop.kill();
        files::remove("C:\\A.DWG.open");
    }
    programs::Program editor(
        {script("C:\\EDITOR.EXE", "exec tail --pid=$PPID -f /dev/null < \"$1\""), {"C:\\A.DWG"}});
    waits::until([] { return !files::held({"C:\\A.DWG"}).isEmpty(); }, std::chrono::seconds(10));
    EXPECT_EQ(failureOf([] { files::move("C:\\A.DWG", "C:\\B.DWG"); }), failures::permissionDenied);
    EXPECT_EQ(files::list("C:\\", "*.DWG"), QStringList("A.DWG"));
    editor.kill();
    files::move("C:\\A.DWG", "C:\\B.DWG");
    EXPECT_EQ(files::list("C:\\", "*.DWG"), QStringList("B.DWG"));
}

TEST_F(Programs, AreFoundByTheKindOfAFile) {
    qputenv("XDG_DATA_DIRS", "/usr/share");  // which describes the kinds; `drives` puts it back
    const QString home = drives.home();
    script("C:\\My Viewer\\view", "");
    for (const char* folder : {"/applications/kde", "/mime/packages"}) QDir().mkpath(home + folder);
    const QString quoted = "\"" + files::native("C:\\My Viewer\\view") + "\"";
    const auto write = [&](const QString& name, const QString& text) {
        files::write(home + '/' + name, text.toUtf8());
    };
    write("mimeapps.list",
          "[Default Applications]\napplication/pdf=gone.desktop;kde-view.desktop;\n"
          "application/x-ms-dos-executable=edit.desktop;\napplication/x-java-archive=edit.desktop;\n"
          "application/x-jar=edit.desktop;\ntext/vbs=kde-view.desktop;\n"
          "[Added Associations]\nimage/svg+xml=edit.desktop;\n");
    write("applications/kde/view.desktop",
          "[Desktop Entry]\nName=Viewer\nName[de]=Betrachter\nIcon=viewer\nExec=" + quoted +
              " --open=%f --caption %c \"a b\"\n");
    write("applications/edit.desktop", "[Desktop Entry]\nName=Editor\nExec=sh\nMimeType=text/plain;\n");
    // Some file managers bring a second kind of script.
    write("mime/packages/other.xml",
          "<mime-info xmlns='http://www.freedesktop.org/standards/shared-mime-info'>"
          "<mime-type type='application/x-vbscript'><glob pattern='*.vbs'/></mime-type>"
          "<mime-type type='text/vbscript'><sub-class-of type='text/plain'/><alias type='text/vbs'/>"
          "<glob pattern='*.vbs'/></mime-type></mime-info>");

    const auto viewer = programs::associated("Plan 1.PDF");
    ASSERT_TRUE(viewer);
    EXPECT_EQ(viewer->name, "Viewer");
    EXPECT_EQ(viewer->command.program, files::native("C:\\My Viewer\\view"));
    EXPECT_EQ(viewer->command.opening("C:\\A.PDF").arguments,
              QStringList({"--open=" + files::native("C:\\A.PDF"), "--caption", "a b"}));
    // A kind without a program of its own is opened by that of the wider kind.
    const auto editor = programs::associated(".log");
    ASSERT_TRUE(editor);
    EXPECT_EQ(editor->command.opening("/x").arguments, QStringList("/x"));
    for (const char* edited : {"A.SVG", "A.VBS"})
        EXPECT_EQ(programs::associated(edited).value_or(programs::Application()).name, "Editor") << edited;
    for (const char* shown : {"A.PDF", "A.dwg", "A.dxf", "A.svg", "A.docx", "A.odt", "A.xls", "A.csv",
                              "A.jpg", "A.zip", "A.eml", "A.html"})
        EXPECT_TRUE(programs::isOnlyShown(shown)) << shown;
    for (const char* run : {".OXT", ".DEB", "A.remmina", "A.m", "A.exe", "A.jnlp"})
        EXPECT_FALSE(programs::isOnlyShown(run)) << run;
    for (const char* none : {"A.NOSUCHKIND", "Plan.PDF.EXE", "Plan.jar"})
        EXPECT_FALSE(programs::associated(none)) << none;
}
