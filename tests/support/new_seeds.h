// Random histories beyond those that are played each time.
#pragma once
#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QDeadlineTimer>
#include <QFile>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <functional>
#include <iostream>

/// Histories write many small files, which are safe enough in memory.
class FilesInMemory {
public:
    FilesInMemory() {
        constexpr qint64 enough = 200 << 20;
        if (m_folder.isValid() && QStorageInfo(m_folder.path()).bytesAvailable() > enough)
            qputenv("TMPDIR", QFile::encodeName(m_folder.path()));
    }
    ~FilesInMemory() { m_before.isNull() ? qunsetenv("TMPDIR") : qputenv("TMPDIR", m_before); }
    FilesInMemory(const FilesInMemory&) = delete;
    FilesInMemory& operator=(const FilesInMemory&) = delete;

private:
    const QByteArray m_before = qgetenv("TMPDIR");
    const QTemporaryDir m_folder{"/dev/shm/vellumark-life-XXXXXX"};
};

/// Plays one seed after the other. LIFE_MINUTES says how long, and LIFE_SEED with which one to begin. A fault
/// is followed by the command that shows it again.
inline void playNewSeeds(const std::function<void(quint64 seed)>& play) {
    const int minutes = qEnvironmentVariableIntValue("LIFE_MINUTES");
    if (minutes == 0) GTEST_SKIP() << "./test --life MINUTES plays new seeds";
    const FilesInMemory files;
    int histories = 0;
    quint64 seed = qEnvironmentVariableIsSet("LIFE_SEED") ? qgetenv("LIFE_SEED").toULongLong()
                                                          : QRandomGenerator::global()->generate();
    const testing::TestInfo& test = *testing::UnitTest::GetInstance()->current_test_info();
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    const auto tellHowToRepeat = [&] {
        std::cout << "To play it again:\n    LIFE_MINUTES=1 LIFE_SEED=" << seed << " build/desktop/tests/"
                  << program.toStdString() << " --gtest_filter=" << test.test_suite_name() << '.'
                  << test.name() << std::endl;
    };
    for (const QDeadlineTimer end(std::chrono::minutes{minutes}); !end.hasExpired(); ++seed, ++histories) {
        const int told = test.result()->total_part_count();
        try {
            play(seed);
        } catch (...) {
            tellHowToRepeat();
            throw;
        }
        if (test.result()->total_part_count() > told) tellHowToRepeat();
    }
    std::cout << histories << " histories\n";
}

/// For a player whose play() tells how a fault came about, and nothing if all went well.
template <class Player>
void playWith(quint64 seed) {
    const QString fault = Player(seed).play();
    if (!fault.isEmpty()) ADD_FAILURE() << "Seed " << seed << ":\n" << fault.toStdString();
}
