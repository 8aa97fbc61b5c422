#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <QFile>

#include "platform/files/files.h"
#include "platform/settings/folder.h"
#include "platform/settings/ini.h"
#include "platform/settings/installation.h"
#include "platform/settings/registry.h"
#include "support/failure_of.h"
#include "support/test_drives.h"

namespace {
const QString key = "HKEY_CURRENT_USER\\Software\\Maker\\Viewer";
}

TEST(Settings, OfAUserAreKeptByKeyAndName) {
    const TestDrives drives;
    EXPECT_FALSE(settings::hasKey(key));
    settings::setValue(key + "\\Preferences", "SnapTolerance", 4);
    settings::setValue(key + "\\Preferences\\", "", QString::fromUtf8("own \"value\"\r\n€"));
    settings::setValue(key + "\\Print", "Portion", QString("2"));

    EXPECT_EQ(settings::value(key.toUpper() + "\\preferences", "SNAPTOLERANCE"), QVariant(4));
    EXPECT_EQ(settings::value(key + "\\Preferences", "").toString(), QString::fromUtf8("own \"value\"\r\n€"));
    EXPECT_FALSE(settings::value(key + "\\Preferences", "Missing").isValid());
    EXPECT_FALSE(settings::value(key + "\\Missing", "").isValid());
    EXPECT_EQ(settings::keysBelow(key), QStringList({"Preferences", "Print"}));
    EXPECT_TRUE(settings::hasKey(key));

    settings::removeValue(key + "\\Preferences", "snaptolerance");
    EXPECT_EQ(settings::names(key + "\\Preferences"), QStringList(""));
    settings::removeKey("HKEY_CURRENT_USER\\Software");
    EXPECT_FALSE(settings::hasKey(key));
}

TEST(Settings, ChangedBySeveralProgramsAtOnceLoseNothing) {
    const TestDrives drives;
    constexpr int programs = 4, changes = 10;
    for (int program = 0; program < programs; ++program) {
        if (fork() != 0) continue;
        for (int i = 0; i < changes; ++i) {
            settings::setValue(key, QString("%1-%2").arg(program).arg(i), i);
            settings::setIniValue("C:\\A.INI", "S", QString("%1-%2").arg(program).arg(i), "1");
        }
        _exit(0);
    }
    int end = 0;
    while (wait(&end) > 0) EXPECT_EQ(end, 0);
    EXPECT_EQ(settings::names(key).size(), programs * changes);
    EXPECT_EQ(files::read("C:\\A.INI").count("=1\r\n"), programs * changes);
}

TEST(Settings, InIniFilesChangeNothingElse) {
    const TestDrives drives;
    files::write("C:\\A.INI", "; ours\r\n[One]\r\nName = \" a \"\r\n\r\n[Two]\r\nname=b\r\n");
    EXPECT_EQ(settings::iniValue("C:\\A.INI", "one", "NAME"), " a ");
    EXPECT_EQ(settings::iniValue("C:\\A.INI", "Three", "Name"), "");
    EXPECT_EQ(settings::iniValue("C:\\B.INI", "One", "Name"), "");
    settings::setIniValue("C:\\A.INI", "Two", "Name", " c");
    settings::setIniValue("C:\\A.INI", "One", "New", "d=e");
    settings::setIniValue("C:\\A.INI", "Three", "Name", "f");
    EXPECT_EQ(
        files::read("C:\\A.INI"),
        "; ours\r\n[One]\r\nName = \" a \"\r\nNew=d=e\r\n\r\n[Two]\r\nName=\" c\"\r\n[Three]\r\nName=f\r\n");
    EXPECT_EQ(settings::iniValue("C:\\A.INI", "Two", "name"), " c");
    EXPECT_EQ(failureOf([] { settings::setIniValue("C:\\A.INI", "A", "B", "c\r\n[Two]"); }),
              failures::invalidArgument);
}

TEST(Settings, OfTheInstallationAreReadByNobodyElse) {
    const TestDrives drives;
    EXPECT_EQ(settings::serverLogin(), "vmSuper");
    EXPECT_EQ(settings::databasePassword(), "");
    const QString password = QString::fromUtf8(" \"pä;ß\"#");
    settings::setInstalled("DatabasePassword", password);
    EXPECT_EQ(settings::databasePassword(), password);

    const QString file = files::native(settings::folder() + "\\Installation.ini");
    const auto others = QFile::ReadGroup | QFile::ReadOther | QFile::WriteGroup | QFile::WriteOther;
    EXPECT_FALSE(QFile::permissions(file) & others);
    QFile::setPermissions(file, QFile::permissions(file) | others);
    EXPECT_EQ(settings::installed("Company", "none"), "none");
    EXPECT_FALSE(QFile::permissions(file) & others);
}
