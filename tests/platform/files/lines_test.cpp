#include "platform/files/lines.h"

#include <gtest/gtest.h>

#include "platform/files/files.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

TEST(Lines, AreWrittenForOtherProgramsAndReadAsTheyWriteThem) {
    const TestDrives drives;
    files::writeLines("C:\\A.TXT", {QString::fromUtf8("5 € für Müller"), "", "b"});
    files::appendLine("C:\\A.TXT", "c");
    EXPECT_EQ(files::read("C:\\A.TXT"), "5 \x80 f\xFCr M\xFCller\r\n\r\nb\r\nc\r\n");
    EXPECT_EQ(files::readLines("C:\\A.TXT"),
              QStringList({QString::fromUtf8("5 € für Müller"), "", "b", "c"}));

    files::write("C:\\B.TXT", "a\nb\rc\r\n\x1A");
    EXPECT_EQ(files::readLines("C:\\B.TXT"), QStringList({"a", "b", "c"}));
    files::write("C:\\B.TXT", "");
    EXPECT_EQ(files::readLines("C:\\B.TXT"), QStringList());

    const QString name = QString::fromUtf8("ŁUKASZ");
    files::writeLines("C:\\C.TXT", {name});
    EXPECT_EQ(files::ValueReader("C:\\C.TXT").next(), name);

    // An editor of today writes UTF-8, without a mark.
    files::write("C:\\D.TXT", "Company=Büro Łukasz\n");
    EXPECT_EQ(files::readLines("C:\\D.TXT").value(0), QString::fromUtf8("Company=Büro Łukasz"));
    const QString strange = QString::fromUtf8("Ã¼");
    files::writeLines("C:\\D.TXT", {strange});
    EXPECT_EQ(files::readLines("C:\\D.TXT").value(0), strange) << "no UTF-8, though it looks like it";
}

TEST(Lines, HoldValuesThatEndAtACommaOrTheLine) {
    const TestDrives drives;
    files::write("C:\\A.CFG", "  C:\\Work,Old \r\n\"a, b\" , c\r\n\r\nend");
    files::ValueReader values("C:\\A.CFG");
    for (const QString value : {"C:\\Work", "Old ", "a, b", "c", ""}) EXPECT_EQ(values.next(), value);
    EXPECT_EQ(values.next(), "end");
    EXPECT_TRUE(values.atEnd());
    EXPECT_EQ(failureOf([&] { (void)values.next(); }), failures::pastEnd);
}
