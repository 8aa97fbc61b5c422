#pragma once

#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

#include "platform/files/files.h"
#include "support/both_kinds.h"

/// The way to a data set's databases, which a test breaks off and mends again: the folder of the files, or
/// the socket of the server.
class BrokenLine {
public:
    BrokenLine(const TestDataSet& data, const std::optional<MovedToServer>& server)
        : m_way(files::native(data.set.dataPath)) {
        if (!server) return;
        m_server = server->source();
        const QString socket = m_server.section("Socket=", 1).section(';', 0, 0);
        m_way = m_folder.filePath("socket");
        QFile::link(socket, m_way);
        CloseAllConnections();
        fnSaveProvider(server->source().replace(socket, m_way), "%", "_", "AUTO");
        OpenDatabases();
    }
    ~BrokenLine() { mend(); }
    BrokenLine(const BrokenLine&) = delete;
    BrokenLine& operator=(const BrokenLine&) = delete;

    /// Connections that are open break, too.
    void cut() {
        std::filesystem::rename(way(), away());
        if (m_server.isEmpty()) return CloseAllConnections();
        database::Connection other(database::Kind::Server);
        other.open(m_server);
        QStringList connections;
        auto row = other.read(
            "SELECT ID FROM INFORMATION_SCHEMA.PROCESSLIST WHERE DB = DATABASE() AND ID <> CONNECTION_ID()");
        while (row.next()) connections.append(row.text(0));
        for (const QString& each : std::as_const(connections)) other.execute("KILL " + each);
    }
    /// The server's socket takes connections from now on, and nobody answers there.
    void fallSilent() {
        cut();
        sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
        std::ranges::copy(QFile::encodeName(m_way), address.sun_path);
        m_silent = ::socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
        if (::bind(m_silent, reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0 ||
            ::listen(m_silent, 100) != 0)
            throw Failure("No socket can be made at " + m_way);
    }
    void mend() {
        if (m_silent >= 0) {
            std::filesystem::remove(way());
            ::close(std::exchange(m_silent, -1));
        }
        if (std::filesystem::exists(std::filesystem::symlink_status(away())))
            std::filesystem::rename(away(), way());
    }
    /// The shell command that cuts it while no connection is open.
    [[nodiscard]] QByteArray cutting() const {
        return "mv '" + QFile::encodeName(m_way) + "' '" + QFile::encodeName(m_way) + ".away'\n";
    }

private:
    [[nodiscard]] std::filesystem::path way() const { return m_way.toStdString(); }
    [[nodiscard]] std::filesystem::path away() const { return m_way.toStdString() + ".away"; }

    QTemporaryDir m_folder;
    QString m_way, m_server;
    int m_silent = -1;
};
