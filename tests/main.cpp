#include <gtest/gtest.h>

#include <QGuiApplication>

#include "platform/values/plain_letters.h"
#include "platform/wait/no_events.h"
#include "support/test_drives.h"

int main(int argc, char** argv) {
    // Reports measure their letters, so there must be fonts; nothing is shown.
    if (!qEnvironmentVariableIsSet("QT_QPA_PLATFORM")) qputenv("QT_QPA_PLATFORM", "offscreen");
    const TestDrives drives;  // no test may reach the files of whoever runs it
    const QGuiApplication program(argc, argv);
    usePlainLetters();
    testing::InitGoogleTest(&argc, argv);
    waits::onEventsInTransaction(
        [](const QString& what) { ADD_FAILURE() << "Inside a transaction: " << what.toStdString(); });
    return RUN_ALL_TESTS();
}
