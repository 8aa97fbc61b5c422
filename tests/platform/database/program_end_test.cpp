#include <gtest/gtest.h>

#include "platform/database/connection.h"
#include "platform/database/data_file.h"
#include "support/test_drives.h"

TEST(ProgramEnd, ConnectionsMayLiveAsLongAsTheProgram) {
    const TestDrives drives;
    for (const char* path : {"C:\\A.MDB", "C:\\B.MDB"}) database::createFile(path);
    EXPECT_EXIT(
        {
            static database::Connection open(database::Kind::File);
            open.open("C:\\A.MDB");
            database::Connection(database::Kind::File).open("C:\\B.MDB");
            std::exit(0);
        },
        testing::ExitedWithCode(0), "");
}
