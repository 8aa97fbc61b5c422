#include <gtest/gtest.h>

#include <QCoreApplication>

#include "support/test_drives.h"

int main(int argc, char** argv) {
    const QCoreApplication program(argc, argv);
    const TestDrives drives;  // no test may reach the files of whoever runs it
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
