#include "docfiles/packages.h"
#include "docfiles/outdated_files.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QScopeGuard>
#include <QtEndian>

#include "docfiles/incoming_files.h"
#include "docfiles/state.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "platform/clock/clock.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/settings/installation.h"
#include "platform/zip/entries.h"
#include "platform/zip/zip.h"
#include "register/read.h"
#include "support/at_once.h"
#include "support/data_set.h"
#include "support/kills.h"
#include "support/printing.h"
#include "support/scripted_person.h"

namespace {

class Packages : public testing::Test {
protected:
    Packages() {
        files::createFolder("C:\\In");
        files::write(drawing, "the drawing");
        files::write("C:\\In\\D7A1.001", "a markup");
        files::writeLines(
            "C:\\In\\D7A1.V_I",
            QString("Vellumark Title File|TITLE|EXT||skipped|DWGNO|X-1/B|SEEDFILE|C:\\SECRET.DWG|"
                    "EXT|.DWG|TMPOS|BR-200-A|ISSUE|READY_FOR_REISSUE|NOFIELD|1|REV|32767|IREV|32767")
                .split('|'));
    }

    static void addUtility(const QString& name, const QString& line, const QString& parameters = {}) {
        desktopDb().execute(
            "INSERT INTO [UTILITY] ([NAME],[RUNLINE],[outputtype],[Externalfile]) VALUES (?,?,'.OUT',?)",
            {name, line, parameters});
    }

    TestDataSet data;
    ScriptedPerson person;
    const QString drawing = "C:\\In\\D7A1.DWG", temp = data.set.localPath + "\\TEMP";
};

}  // namespace

TEST_F(Packages, ArriveWithTheirFieldsEachInAFolderOfItsOwn) {
    settings::setInstalled("PackagePassword", "0123456789");
    QFile::copy(files::native(drawing),
                files::native(drawing).chopped(3) + "dwg");  // the receiver has room for one
    const MadeFile package =
        CompressFile(drawing, "..\\X/1", "VMPACKAGE", Packing::WholeSet, PackagePassword());
    ASSERT_TRUE(package);
    EXPECT_EQ(package.file, temp + "\\-X-1.VZP");
    EXPECT_FALSE(files::read(package.file).contains("the drawing"));

    clocks::hold(clocks::now());
    const DocRecord first = PrepareImportRec(package.file), second = PrepareImportRec(package.file);
    clocks::hold({});
    EXPECT_EQ(first.DWGNO + first.TITLE + first.EXT + first.APP, "X-1/BEXT.DWG[INTERNAL]");
    EXPECT_EQ(first.TMPOS + first.ISSUE, "REGISTERED") << "it replaces no drawing of ours";
    EXPECT_LT(std::max(first.REV, first.IREV), 32767) << "no revision could follow it";
    EXPECT_EQ(files::read(first.SEEDFILE), "the drawing");
    EXPECT_EQ(files::set(RemoveExtension(first.SEEDFILE)).filter(".DWG", Qt::CaseInsensitive).size(), 1);
    EXPECT_EQ(files::read(RemoveExtension(first.SEEDFILE) + ".001"), "a markup");
    EXPECT_NE(first.SEEDFILE, second.SEEDFILE);
    EXPECT_TRUE(person.messages.isEmpty());
}

TEST_F(Packages, AreRefusedWithAWrongPasswordOrCutOff) {
    const QString locked = CompressFile(drawing, "locked", "VMPACKAGE", Packing::WholeSet, "right").file;
    settings::setInstalled("PackagePassword", "wrong");
    EXPECT_THROW((void)UnpackPackage(locked), Failure);
    settings::setInstalled("PackagePassword", "right");
    files::write("C:\\In\\cut.VZP", files::read(locked).chopped(40));
    EXPECT_THROW((void)UnpackPackage("C:\\In\\cut.VZP"), Failure);
    for (const QString& folder : files::folders(temp))
        EXPECT_TRUE(files::list(temp + '\\' + folder).isEmpty());
}

TEST_F(Packages, WriteNothingOutsideTheirFolder) {
    files::write("C:\\In\\__-__-A.DWG", "climbing");
    files::copy("C:\\In\\D7A1.V_I", "C:\\In\\__-__-A.V_I");
    const QString package = CompressFile("C:\\In\\__-__-A.DWG", "bad", "VMPACKAGE", Packing::WholeSet).file;
    files::write(package, files::read(package).replace("__-__-A", "../../A"));
    const QString unpacked = UnpackPackage(package);
    EXPECT_EQ(files::read(unpacked), "climbing");
    EXPECT_TRUE(unpacked.startsWith(temp + '\\' + files::folders(temp).value(0) + "\\A"));
    EXPECT_FALSE(files::exists(data.set.localPath + "\\A.DWG"));

    QList<zips::Member> members = {{"T.V_I", ""}};
    for (const char* name :
         {"/etc/a.DWG", "C:\\b.DWG", "con.DWG", "c?:.DWG", "d\u202Egwd.exe", "nul", "../.. "})
        members.append({QString::fromUtf8(name), ""});
    files::write("C:\\In\\names.VZP", zips::archiveOf(members));
    QDir(files::native(temp)).removeRecursively();
    EXPECT_FALSE(unpackDocuments("C:\\In\\names.VZP").isEmpty());
    EXPECT_EQ(files::list(temp + '\\' + files::folders(temp).value(0)).join(' '),
              "_ _con.DWG _nul a.DWG b.DWG c--.DWG d-gwd.exe T.V_I");
}

/// Each name is compared with those that look alike to the library. Anybody can make up thousands of them.
TEST_F(Packages, AreNotReadIfTheyHoldTooManyFiles) {
    QList<zips::Member> members = {{"A.DWG", "drawing"}, {QString(60'000, 'x') + '/', ""}};
    files::write("C:\\In\\one.ZIP", zips::archiveOf(members));
    EXPECT_EQ(onlyDocumentOf("C:\\In\\one.ZIP"), "A.DWG");
    while (members.size() < 200) members.append({QString::number(members.size()) + members[1].name, ""});
    files::write("C:\\In\\long.ZIP", zips::archiveOf(members));
    EXPECT_EQ(onlyDocumentOf("C:\\In\\long.ZIP"), "");
    EXPECT_THROW((void)UnpackPackage("C:\\In\\long.ZIP"), Failure);
}

TEST_F(Packages, LeaveNothingBehindWhenTheyAreNotWhatTheySayOrAreStopped) {
    QList<zips::Member> many = {{"A.V_I", "title"}};
    for (int n = 0; n < 50'000; ++n) many.append({QString::number(n) + ".DWG", ""});
    const struct {
        QList<zips::Member> members;
        std::optional<quint32> claims;  ///< each of them
        QString refusal;
    } cases[] = {
        {many, 0xFFFFFFF0, "Disk full"},
        {{{"A.V_I", QByteArray(1 << 20, ' ')}}, 1000, "larger than the archive says"},
        {{{"A.V_I", QByteArray(1 << 20, ' ')}}, 0x7FFFFFFF, "Its 1 kB would become 2 GB"},
        {{{"A.DWG", "one"}, {"b/a.dwg", "other"}, {"A.V_I", ""}}, {}, "Two files in it are named a.dwg"},
        {{{"A.DWG", "no title"}}, {}, "holds no .V_I file"}};
    for (const auto& [members, claims, refusal] : cases) {
        QByteArray archive = zips::archiveOf(members);
        for (qsizetype at = 0; claims && (at = archive.indexOf("PK\1\2", at)) >= 0; at += 4)
            qToLittleEndian(*claims, archive.data() + at + 24);
        files::write("C:\\In\\odd.VZP", archive);
        EXPECT_FALSE(attempt({}, [] { (void)unpackDocuments("C:\\In\\odd.VZP"); }));
        EXPECT_TRUE(person.messages.last().text.contains(refusal))
            << person.messages.last().text.toStdString();
        EXPECT_TRUE(files::folders(temp).isEmpty());
    }

    // A side file describes the file of its own name, even where another comes first.
    files::write("C:\\In\\two.VZP",
                 zips::archiveOf({{"A.DWG", ""}, {"B.DWG", ""}, {"B.V_I", "\nEXT\n.DWG"}}));
    EXPECT_TRUE(UnpackPackage("C:\\In\\two.VZP").endsWith("\\B.DWG"));
    QDir(files::native(temp)).removeRecursively();

    struct : StatusLine {
        void show(const QString& message) override { said += message; }
        void progress(int, const QString&) override {}
        bool stopWanted() override { return true; }
        QStringList said;
    } line;
    files::write("C:\\In\\many.VZP", zips::archiveOf(many));
    EXPECT_TRUE(unpackDocuments("C:\\In\\many.VZP", &line).isEmpty());
    EXPECT_EQ(line.said, QStringList({"Unpacking many.VZP", ""}));
    EXPECT_TRUE(files::folders(temp).isEmpty());
}

TEST_F(Packages, SayWhyNothingWasPacked) {
    addUtility("Half", "cp <INFILE> <outfile>");
    addUtility("Idle", "true <INFILE> <OUTFILE>");
    addUtility("Full disk", R"(sh -c ": > $1" <INFILE> <OUTFILE>)");
    addUtility("Killed", R"(sh -c "echo half > $1; kill -9 $$" <INFILE> <OUTFILE>)");
    addUtility("Killed in a script", R"(sh -c "echo half > $1; exit 137" <INFILE> <OUTFILE>)");
    files::write(outputPath("old", ".OUT"), "of an earlier run");
    files::write(outputPath("old", ".ZIP"), "of an earlier run");
    const QString failed = "Failed to create compressed file";
    const std::pair<QString, QString> cases[] = {{"Other", "Unable to Implement utility Other"},
                                                 {"Half", "Compression incorrectly configured"},
                                                 {"Idle", failed},
                                                 {"Full disk", failed},
                                                 {"Killed", failed},
                                                 {"Killed in a script", failed},
                                                 {"VZP2", failed},
                                                 {"INTERNAL", failed}};
    for (const auto& [utility, error] : cases)
        EXPECT_EQ(CompressFile("C:\\In\\D7A1.GONE", "old", utility, Packing::WholeSet).error, error);

    addUtility("With warnings", R"(sh -c "echo whole > $1; exit 1" <INFILE> <OUTFILE>)");
    EXPECT_TRUE(CompressFile("C:\\In\\D7A1.GONE", "new", "With warnings", Packing::WholeSet));
}

TEST_F(Packages, UtilitiesGetEachPathAsOneArgumentAndTheirParameterFilesBack) {
    const QString input = "C:\\In\\a b; touch 'x'.DWG", parameters = "C:\\In\\plot.cfg";
    files::write(input, "awkward");
    files::write(parameters, "name=<outfile>\n");
    addUtility("Copy", "cp <infile> <OUTFILE>");
    addUtility("Plot", "cp " + parameters + " <OUTFILE>", "C:\\In\\missing.cfg;" + parameters);
    EXPECT_EQ(files::read(RunUtility(input, "copy", "Copy").file), "awkward");
    EXPECT_EQ(files::read(RunUtility(input, "plot", "Plot").file), "name=plot\r\n");
    EXPECT_EQ(files::read(parameters), "name=<outfile>\n");
    files::write(parameters, "FILE=\"<INFILE>\"\n");  // which a script may read as its own text
    for (const QString& path :
         {input, QString("C:\\In\\$(touch x).DWG"), QString("C:\\In\\\";touch x;\".DWG")}) {
        files::write(path, "awkward");
        if (path == input)
            EXPECT_TRUE(files::read(RunUtility(path, "plot", "Plot").file).contains("touch 'x'"));
        else
            EXPECT_THROW((void)RunUtility(path, "plot", "Plot"), Failure) << qPrintable(path);
    }
    const QString script = "C:\\In\\plot.sh";
    files::write(script, "#!/bin/sh\nplot <INFILE>\n");
    addUtility("Script", "cp " + script + " <OUTFILE>", script);
    EXPECT_THROW((void)RunUtility(input, "script", "Script"), Failure) << "it would run touch";
    const QString named = "C:\\R&D (old)\\Plan.DWG", trap = "C:\\Quay$(touch x)\\Plan.DWG";
    for (const QString& path : {named, trap}) {
        files::createFolder(SplitPath(path).folder);
        files::copy(drawing, path);
    }
    for (const char* quoted :
         {"\"<INFILE>\"", "\"of <INFILE>\"", "'<INFILE>'", "$(sh -c 'echo \"<INFILE>\"')"}) {
        files::write(script, QByteArray("#!/bin/sh\nplot ") + quoted);
        for (const QString& own : {drawing, named})
            EXPECT_FALSE(files::read(RunUtility(own, "script", "Script").file).contains('\r'));
        EXPECT_THROW((void)RunUtility(trap, "script", "Script"), Failure)
            << "any colleague can name a folder";
    }
    const QString folder = "C:\\R&D';touch x;'\\", file = "C:\\In\\A) touch x #.DWG",
                  line = "C:\\In\\A\ntouch x.DWG";
    const std::pair<const char*, QString> others[] = {{"sh -c 'plot \"<INFILE>\"'", folder + "Plan.DWG"},
                                                      {"plot $(basename <INFILE>)", file},
                                                      {"plot <INFILE>", line}};
    files::createFolder(folder);
    for (const auto& [command, path] : others) {
        files::copy(drawing, path);
        files::write(script, QByteArray("#!/bin/sh\n") + command);
        EXPECT_THROW((void)RunUtility(path, "script", "Script"), Failure) << command;
    }
    files::copy(drawing, "C:\\In\\A`touch x`.DWG");
    EXPECT_THROW((void)RunUtility(QString::fromUtf8("C:\\In\\A\u1FEFtouch x\u1FEF.DWG"), "script", "Script"),
                 Failure)
        << "these letters are the same ones to Unicode";
    files::write(script, "#!/bin/sh\necho \"($1) plots <INFILE> (A3)\"\n");
    const QString old = "C:\\Plans (old)\\Plan (2).DWG";
    files::createFolder(SplitPath(old).folder);
    files::copy(drawing, old);
    EXPECT_TRUE(files::read(RunUtility(old, "script", "Script").file).contains("Plan (2).DWG"));
    files::write(script, "#!/bin/sh\nplot <OUTFILE>\n");
    for (const char* number : {"$(touch x)", "@{[qx(touch x)]}"})
        EXPECT_THROW((void)RunUtility(drawing, number, "Script"), Failure) << "it may be a stranger's";
    for (const char* left : {"C:\\In\\.~plot.cfg.unfilled", "C:\\In\\.~plot.sh.unfilled"})
        EXPECT_FALSE(files::exists(left));
}

TEST_F(Packages, AUtilityThatHangsUntilTheProgramIsEndedPlotsTheNextDocument) {
    const QString parameters = "C:\\Share\\plot.cfg", other = "C:\\In\\other.cfg";
    files::createFolder("C:\\Share");
    files::write(parameters, "quality=2\nplot <INFILE>\n");
    files::write(other, "plot <INFILE>\n");
    addUtility("Plot", "cp " + parameters + " <OUTFILE>", parameters);
    addUtility("Other", "cp " + other + " <OUTFILE>", other);
    addUtility("Hang", "sh -c \"kill -9 $PPID\"", parameters);
    EXPECT_TRUE(killedAt(0, [&] { (void)RunUtility("C:\\In\\BEFORE.DWG", "before", "Hang"); }));
    ASSERT_TRUE(files::read(parameters).contains("BEFORE"));
    files::createFolder(glb_strLocalPath += "\\Colleague");  // that computer stays off
    const auto plotsWith = [&](const char* utility) {
        EXPECT_TRUE(files::read(RunUtility(drawing, "plot", utility).file).contains("D7A1")) << utility;
    };
    for (const char* utility : {"Other", "Plot", "Plot"}) plotsWith(utility);
    EXPECT_EQ(files::read(parameters), "quality=2\nplot <INFILE>\n");
    glb_strLocalPath = data.set.localPath;
    EXPECT_TRUE(killedAt(0, [&] { (void)RunUtility("C:\\In\\BEFORE.DWG", "before", "Hang"); }));
    {
        const own_settings::Writing byHand;
        files::write(parameters, "quality=3\nplot <INFILE>\n");
    }
    plotsWith("Plot");
    EXPECT_EQ(files::read(parameters), "quality=3\nplot <INFILE>\n") << "somebody has put it right by hand";
}

TEST_F(Packages, TwoWhoseUtilitiesShareAParameterFilePlotTheirOwnDrawings) {
    const QString parameters = "C:\\In\\plot.cfg";
    files::write(parameters, "plot <INFILE>");
    addUtility("Plot", "cp " + parameters + " <OUTFILE>", parameters);
    const QList<int> right = atOnce([&](int who) {
        files::createFolder(glb_strLocalPath += QString::number(who));
        const QString own = "DRAWING" + QString::number(who);
        return files::read(RunUtility("C:\\In\\" + own + ".DWG", own, "Plot").file).contains(own.toUtf8());
    });
    EXPECT_EQ(right.size(), 2);
    EXPECT_EQ(files::read(parameters), "plot <INFILE>");
}

TEST_F(Packages, UtilitiesFillInNoFileOfThePersonThatALinkOnTheShareLeadsTo) {
    const QString drives = qEnvironmentVariable("VELLUMARK_DRIVES"), home = drives + "/person";
    const auto back = qScopeGuard([was = qgetenv("HOME")] { qputenv("HOME", was); });
    qputenv("HOME", QFile::encodeName(home));
    for (const QString& folder : {home, drives + "/S"}) QDir().mkpath(folder);
    QFile profile(home + "/.profile");
    ASSERT_TRUE(profile.open(QFile::WriteOnly) && QFile::link(profile.fileName(), drives + "/S/plot.cfg"));
    addUtility("Plot", "cp <INFILE> <OUTFILE>", "S:\\plot.cfg");
    EXPECT_THROW((void)RunUtility(drawing, "plot", "Plot"), Failure);
    ASSERT_TRUE(QFile::remove(drives + "/S/plot.cfg"));
    files::write("S:\\plot.cfg", "name=<OUTFILE>");
    EXPECT_TRUE(RunUtility(drawing, "plot", "Plot"));
    EXPECT_THROW(files::copy(drawing, "C:\\In\\.~plot.sh.unfilled"), Failure)
        << "a row may have sent a file there, and the next run would take it for a script";
}

TEST_F(Packages, TheIssueCommandLeavesARunningSessionsFilesAlone) {
    const DocRecord document = *findDocument("BR-300-A", "01", "MAIN");
    EXPECT_FALSE(RunIssueCommand(document));
    addUtility("Stamp", "sh -c \"cp " + files::native(drawing) +
                            " $0; echo stamped > $(dirname $0)/FOLIANT.PDF\" <INFILE>");
    desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = 'Stamp' WHERE [APPNAME] = 'NOTE'");
    const QString working = data.set.localPath + "\\FOLIANT.TXT";
    files::write(working, "unsaved work");
    files::write(document.FILEDESC + ".DAT", "survey points");
    files::write(document.FILEDESC + ".pdf", "as its sender has plotted it");
    QFile plot(files::native(document.FILEDESC + ".pdf"));  // whose clock was ahead
    ASSERT_TRUE(plot.open(QFile::ReadWrite) &&
                plot.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime));
    plot.close();
    EXPECT_TRUE(RunIssueCommand(document));
    EXPECT_EQ(files::read(plotOf(document.DWGFILE).path), "stamped\n");
    EXPECT_EQ(files::read(document.FILEDESC + ".TXT"), "the drawing");
    EXPECT_EQ(files::read(document.FILEDESC + ".DAT"), "survey points") << "and not the title file";
    EXPECT_EQ(files::read(working), "unsaved work");

    addUtility("Crash", R"(sh -c ": > $0; kill -9 $$" <INFILE>)");
    addUtility("Full disk", R"(sh -c ": > $0" <INFILE>)");
    for (const char* utility : {"Crash", "Full disk"}) {
        desktopDb().execute("UPDATE [AppsTable] SET [IssueCommand] = ? WHERE [APPNAME] = 'NOTE'", {utility});
        EXPECT_THROW(RunIssueCommand(document), Failure) << utility;
        EXPECT_EQ(files::read(document.FILEDESC + ".TXT"), "the drawing") << "not what is left of it";
    }
}

TEST_F(Packages, FilesWithoutASideFileAreKnownByTheirNames) {
    files::writeLines(data.set.centralPath + "\\SEPARATOR.TXT", {"-"});
    files::write("C:\\In\\ab-7_02_C.v2.pdf", "");
    const DocRecord record = PrepareImportRec("C:\\In\\ab-7_02_C.v2.pdf");
    EXPECT_EQ(QStringList({record.DWGNO, record.SHEETNO, record.APP, record.TITLE}).join('|'),
              "AB-7-C|02|PDF|ab-7_02.v2");
    zips::pack({"C:\\In\\ab-7_02_C.v2.pdf"}, "C:\\In\\AB-8_01_A.ZIP", {});
    const DocRecord compressed = PrepareImportRec("C:\\In\\AB-8_01_A.ZIP");
    EXPECT_EQ(compressed.DWGNO + GetFileNameOfPath(compressed.SEEDFILE), "AB-8-AAB-8_01_A.pdf");

    // As Windows packs "Øì-8_01_A.v2.pdf" in the west of Europe, and "Øı-8_01_A.v2.pdf" in Turkey.
    files::write("C:\\In\\sent.ZIP",
                 files::read("C:\\In\\AB-8_01_A.ZIP").replace("ab-7_02_C.v2", "\x9D\x8D-8_01_A.v2"));
    const bool isTurkish = QLocale::system().language() == QLocale::Turkish;
    EXPECT_EQ(GetFileNameOfPath(PrepareImportRec("C:\\In\\sent.ZIP").SEEDFILE),
              QString::fromUtf8(isTurkish ? "Øı-8_01_A.v2.pdf" : "Øì-8_01_A.v2.pdf"));

    QStringList thousands = {"C:\\In\\ab-7_02_C.v2.pdf"};
    for (int number = 0; number < 1500; ++number) {
        thousands += QString("C:\\In\\._%1").arg(number);
        EXPECT_TRUE(QFile(files::native(thousands.last())).open(QFile::WriteOnly));
    }
    zips::pack(thousands, "C:\\In\\AB-9_01_A.ZIP", {});
    EXPECT_TRUE(PrepareImportRec("C:\\In\\AB-9_01_A.ZIP").SEEDFILE.endsWith(".ZIP"))
        << "nobody could stop it";
}
