#pragma once

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QFile>
#include <QProcess>
#include <QThread>

#include "platform/database/connection.h"

/// An empty database on a real server, which goes with this object. All tests share one server of their own:
/// the first that needs it starts it, and it ends some seconds after the last of them.
class ServerDatabase {
public:
    ServerDatabase() {
        static int made = 0;
        m_name = QString("test%1_%2").arg(QCoreApplication::applicationPid()).arg(++made);
        m_server.open(server());
        m_server.execute("CREATE DATABASE " + database::Connection::quoted(m_name));
    }
    ~ServerDatabase() { m_server.execute("DROP DATABASE " + database::Connection::quoted(m_name)); }
    ServerDatabase(const ServerDatabase&) = delete;
    ServerDatabase& operator=(const ServerDatabase&) = delete;

    [[nodiscard]] QString source() const {
        return server().replace("Database=vellumark", "Database=" + m_name);
    }

private:
    /// The connection string of the running server. A Failure says why it can't be started.
    static QString server() {
        static const QString running = [] {
            const QString path = QCoreApplication::applicationDirPath() + "/server";
            // The lock that tells "in use" is held until this process ends, however it ends.
            const int lock = ::open(qPrintable(path), O_RDWR | O_CREAT | O_CLOEXEC, 0600);
            try {
                ::flock(lock, LOCK_SH);
                if (!answers(read(path))) {
                    ::flock(lock, LOCK_EX);
                    if (!answers(read(path))) start(path);
                    ::flock(lock, LOCK_SH);
                }
            } catch (...) {
                ::close(lock);  // the next test tries again
                throw;
            }
            return read(path);
        }();
        return running;
    }

    static bool answers(const QString& source) {
        database::Connection connection(database::Kind::Server);
        try {
            if (source.startsWith("Driver=")) connection.open(source);
        } catch (const Failure&) {
        }
        return connection.isOpen();
    }

    static void start(const QString& path) {
        QFile::resize(path, 0);
        QProcess keeper;
        keeper.setProgram(QCoreApplication::applicationDirPath() + "/start_server");
        keeper.setArguments({path});
        keeper.setStandardInputFile(QProcess::nullDevice());
        keeper.setStandardOutputFile(QProcess::nullDevice());
        keeper.setStandardErrorFile(QProcess::nullDevice());
        if (!keeper.startDetached())
            throw Failure("The tests' server can't be started: " + keeper.errorString());
        for (int waited = 0; read(path).isEmpty() && waited < 60000; waited += 20) QThread::msleep(20);
        const QString source = read(path);
        if (!source.startsWith("Driver=")) throw Failure("The tests' server does not start: " + source);
        database::Connection(database::Kind::Server).open(source);
    }

    static QString read(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()).trimmed() : QString();
    }

    QString m_name;
    database::Connection m_server{database::Kind::Server};
};
