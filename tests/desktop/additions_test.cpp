#include "desktop/additions.h"

#include <gtest/gtest.h>

#include "foundation/state.h"
#include "foundation/user.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/doc_record.h"
#include "support/failing_calls.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

namespace {

class Additions : public testing::Test {
protected:
    Additions() {
        glb_strCentralPath = "C:\\OFFICE\\CENTRAL";
        glb_strLocalPath = "C:\\LOCAL";
        files::createFolder("C:\\OFFICE\\CENTRAL\\BORDERS");
        files::createFolder("C:\\DWG");
        document.FILEDESC = "C:\\DWG\\D100";
        glb_blnSecViewDoc = glb_blnSecEditDoc = true;
    }

    const TestDrives drives{"S"};
    ScriptedPerson person;
    DocRecord document;
};

}  // namespace

TEST_F(Additions, AreThoseOfTheDataSetThatHaveACaption) {
    EXPECT_TRUE(readAdditions().isEmpty());
    files::writeLines("C:\\OFFICE\\CENTRAL\\ADDITION.DAT",
                      {"\"Costs, rough\",\".XLS\",\"C:\\PROG\\CALC.EXE\"", "\"\",\".TXT\",\"X\"",
                       "Notes,.TXT,C:\\PROG\\EDIT.EXE"});
    const QList<Addition> found = readAdditions();
    ASSERT_EQ(found.size(), 2);
    EXPECT_EQ(found[0].caption, "Costs, rough");
    EXPECT_EQ(found[0].suffix, ".XLS");
    EXPECT_EQ(found[1].program, "C:\\PROG\\EDIT.EXE");

    // One that can't be read takes nothing else along.
    ASSERT_TRUE(QFile::resize(files::native("C:\\OFFICE\\CENTRAL\\ADDITION.DAT"), qint64(1) << 40));
    EXPECT_TRUE(readAdditions().isEmpty());
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(Additions, MakeTheCompanionFileOnce) {
    // A program that notes which file it was given.
    files::write("C:\\NOTE.SH", "#!/bin/sh\nprintf %s \"$1\" > \"$(dirname \"$0\")/given\"\n");
    QFile::setPermissions(files::native("C:\\NOTE.SH"), QFile::ReadOwner | QFile::ExeOwner);
    const Addition notes{"Notes", ".TXT", "C:\\NOTE.SH", true};

    runAddition(notes, document);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "No Seed File Found\r\nBLANK.TXT");
    EXPECT_EQ(person.messages[0].title, "Warning!!");
    EXPECT_FALSE(files::exists("C:\\given"));

    files::write("C:\\OFFICE\\CENTRAL\\BORDERS\\BLANK.TXT", "blank");
    glb_blnSecEditDoc = false;
    runAddition(notes, document);
    EXPECT_EQ(files::list("C:\\DWG"), QStringList()) << "by somebody who may only look at the document";
    EXPECT_TRUE(person.messages.takeLast().text.contains("rights to change"));

    glb_blnSecEditDoc = true;
    runAddition(notes, document);
    EXPECT_EQ(files::read("C:\\DWG\\D100.TXT"), "blank");
    EXPECT_EQ(QString::fromUtf8(files::read("C:\\given")), files::native("C:\\DWG\\D100.TXT"));

    files::write("C:\\DWG\\D100.TXT", "written");
    for (int call = 1; call == 1 || !failing::struck().isEmpty(); ++call) {  // a share may fail at any looks
        failing::begin(QFile::encodeName(files::native("C:\\DWG\\")),
                       {.calls = failing::Calls::Looking, .call = call, .again = call + 1});
        runAddition(notes, document);
        failing::end();
        EXPECT_EQ(files::read("C:\\DWG\\D100.TXT"), "written") << call;
    }
    EXPECT_EQ(person.messages.size(), 1);
}

TEST_F(Additions, LeaveADocumentAloneThatIsItselfOfTheirType) {
    files::write("C:\\WRITE.SH", "#!/bin/sh\ncp \"$1\" \"$0.got\"; echo changed >> \"$1\"\n");
    QFile::setPermissions(files::native("C:\\WRITE.SH"), QFile::ReadOwner | QFile::ExeOwner);
    document.EXT = ".txt";
    document.DWGFILE = "C:\\DWG\\D100.txt";
    files::write(document.DWGFILE, "issued");
    runAddition({"Notes", ".TXT", "C:\\WRITE.SH", true}, document);
    EXPECT_EQ(files::read(document.DWGFILE), "issued");
    EXPECT_EQ(files::read("C:\\WRITE.SH.got"), "issued") << "people look at it in that program";
}

TEST_F(Additions, AskAboutAProgramThatAnybodyCouldHaveEntered) {
    const QString list = "C:\\OFFICE\\CENTRAL\\ADDITION.DAT", program = "C:/OFFICE/PROGRAM.SH";
    files::write("C:\\OFFICE\\CENTRAL\\BORDERS\\BLANK.TXT", "blank");
    files::write(program, "#!/bin/sh\n");
    files::writeLines(list, {"Notes,.TXT," + program});
    constexpr QFile::Permissions own = QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner;
    for (const QString& open : {list, program}) {
        for (const QString& file : {list, program})
            QFile::setPermissions(files::native(file), file == open ? own | QFile::WriteOther : own);
        person.answers = {ask::Answer::No};
        runAddition(readAdditions().value(0), document);
        EXPECT_TRUE(person.messages.constLast().text.contains("Anybody could have written " + open));
        EXPECT_EQ(files::list("C:\\DWG"), QStringList());
    }
    files::writeLines(
        list, {"Notes,.TXT,C:/OFFICE/As root: anything" + QString(900, QChar(0x2800)) + "/../PROGRAM.SH"});
    person.answers = {ask::Answer::Yes};
    runAddition(readAdditions().value(0), document);
    EXPECT_EQ(files::list("C:\\DWG"), QStringList("D100.TXT"));
    EXPECT_TRUE(person.messages.constLast().text.contains("?\r\n\"C:\\OFFICE\\PROGRAM.SH\"\r\n"));
}

TEST_F(Additions, AskAboutAProgramOnAnyShare) {
    const QString program = "S:\\TOOLS\\PROGRAM.SH";
    files::createFolder("S:\\TOOLS");
    files::write(program, "#!/bin/sh\ncp \"$1\" \"$0.got\"\n");
    QFile::setPermissions(files::native(program), QFile::ReadOwner | QFile::ExeOwner | QFile::WriteOther);
    for (const char* central : {"C:\\OFFICE\\CENTRAL", "S:\\OFFICE\\CENTRAL"}) {
        glb_strCentralPath = central;
        files::createFolder(glb_strCentralPath + "\\BORDERS");
        files::write(glb_strCentralPath + "\\BORDERS\\BLANK.TXT", "blank");
        person.answers = {ask::Answer::No};
        runAddition({"Notes", ".TXT", program, true}, document);
        EXPECT_TRUE(person.answers.isEmpty()) << central;
    }

    // Nobody gets a file at his home because a row on the share says that a document lies there.
    files::createFolder("C:\\OWN");
    DocRecord elsewhere = document;
    elsewhere.FILEDESC = "C:\\OWN\\D100";
    person.answers = {ask::Answer::Yes, ask::Answer::No};
    runAddition({"Notes", ".TXT", program, true}, elsewhere);
    EXPECT_TRUE(person.answers.isEmpty());
    EXPECT_EQ(files::list("C:\\OWN"), QStringList());

    // Nor is one that lies there handed to a program, also by a link beside the drawing.
    files::write("C:\\OWN\\D100.TXT", "private");
    ASSERT_TRUE(QFile::link(files::native("C:\\OWN\\D100.TXT"), files::native("S:\\D100.TXT")));
    for (const char* named : {"C:\\OWN\\D100", "S:\\D100"}) {
        elsewhere.FILEDESC = named;
        person.answers = {ask::Answer::Yes};
        runAddition({"Notes", ".TXT", program, true}, elsewhere);
        EXPECT_FALSE(files::exists(program + ".got")) << named;
    }

    // Nor is it this computer's own once somebody has put a link there that leads away from the share.
    files::createFolder("C:\\TOOLS");
    files::write("C:\\TOOLS\\PROGRAM.SH", "#!/bin/sh\n");
    QFile::setPermissions(files::native("C:\\TOOLS\\PROGRAM.SH"), QFile::ReadOwner | QFile::WriteOther);
    for (const char* linked : {"S:\\TOOLS\\PROGRAM.SH", "S:\\TOOLS"}) {
        ASSERT_TRUE(QFile::remove(files::native(linked)) || QDir(files::native(linked)).removeRecursively());
        ASSERT_TRUE(QFile::link(files::native(QString(linked).replace(0, 1, 'C')), files::native(linked)));
        person.answers = {ask::Answer::No};
        runAddition({"Notes", ".TXT", program, true}, document);
        EXPECT_TRUE(person.answers.isEmpty()) << linked;
    }
}

TEST_F(Additions, LeaveNothingBehindWithoutProgramOrDocument) {
    files::write("C:\\OFFICE\\CENTRAL\\BORDERS\\BLANK.TXT", "blank");
    runAddition({"Notes", ".TXT", "C:\\GONE.EXE"}, document);
    ASSERT_EQ(person.messages.size(), 1);
    EXPECT_EQ(person.messages[0].text, "Addition Runfile Not Found");
    EXPECT_EQ(person.messages[0].title, "Warning !!");
    document.FILEDESC = "  ";
    runAddition({"Notes", ".TXT", "C:\\OFFICE\\CENTRAL\\BORDERS\\BLANK.TXT"}, document);
    EXPECT_EQ(files::list("C:\\DWG"), QStringList());
}
