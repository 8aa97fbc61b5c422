#pragma once

#include <QTemporaryDir>

/// Drives and settings of one's own for as long as this lives: C and what else a test names are empty
/// folders.
class TestDrives {
public:
    explicit TestDrives(const QString& letters = {}) {
        take("VELLUMARK_DRIVES", m_folder.path());
        take("XDG_CONFIG_HOME", home());
        take("XDG_DATA_HOME", home());
        take("XDG_RUNTIME_DIR", m_folder.path() + "/running");
        // Whatever is installed on this computer opens none of the documents.
        for (const char* places : {"XDG_DATA_DIRS", "XDG_CONFIG_DIRS"}) take(places, home());
        take("ODBCINI", m_folder.path() + "/odbc.ini");
        for (const QChar letter : "C" + letters) QDir(m_folder.path()).mkdir(letter);
        QDir(m_folder.path()).mkdir("running", QFile::Permissions(0x7700));
    }
    ~TestDrives() {
        for (const auto& [name, value] : m_before) value.isNull() ? qunsetenv(name) : qputenv(name, value);
    }
    TestDrives(const TestDrives&) = delete;
    TestDrives& operator=(const TestDrives&) = delete;

    [[nodiscard]] QString folder() const { return m_folder.path(); }
    /// What the desktop system keeps of the user.
    [[nodiscard]] QString home() const { return m_folder.path() + "/home"; }

private:
    void take(const char* name, const QString& value) {
        m_before.append({name, qgetenv(name)});
        qputenv(name, QFile::encodeName(value));
    }

    QTemporaryDir m_folder;
    QList<std::pair<const char*, QByteArray>> m_before;
};
