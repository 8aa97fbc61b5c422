#include <gtest/gtest.h>

#include <QApplication>

#include "support/test_drives.h"

int main(int argc, char** argv) {
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const TestDrives drives;  // no test may reach the files of whoever runs it
    const QApplication program(argc, argv);
    testing::InitGoogleTest(&argc, argv);
    return RUN_ALL_TESTS();
}
