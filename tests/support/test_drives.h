#pragma once

#include <QTemporaryDir>

/// Drives of one's own for as long as this lives: C and what else a test names are empty folders.
class TestDrives {
public:
    explicit TestDrives(const QString& letters = {}) : m_before(qgetenv("VELLUMARK_DRIVES")) {
        qputenv("VELLUMARK_DRIVES", QFile::encodeName(m_folder.path()));
        for (const QChar letter : "C" + letters) QDir(m_folder.path()).mkdir(letter);
    }
    ~TestDrives() { qputenv("VELLUMARK_DRIVES", m_before); }
    TestDrives(const TestDrives&) = delete;
    TestDrives& operator=(const TestDrives&) = delete;

    [[nodiscard]] QString folder() const { return m_folder.path(); }

private:
    QTemporaryDir m_folder;
    QByteArray m_before;
};
