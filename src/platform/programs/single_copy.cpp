#include "platform/programs/single_copy.h"

#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>

#include "platform/files/disk.h"
#include "platform/files/files.h"
#include "platform/wait/wait.h"

#ifdef Q_OS_WIN
#include <windows.h>
#else
#include <sys/socket.h>
#endif

using namespace std::chrono_literals;

namespace {

/// The file of the program at the other end of a connection; empty when it can't be told.
QString programBehind(const QLocalSocket& socket) {
#ifdef Q_OS_WIN
    ULONG id = 0;
    if (!GetNamedPipeServerProcessId(reinterpret_cast<HANDLE>(socket.socketDescriptor()), &id)) return {};
    const HANDLE process = OpenProcess(PROCESS_QUERY_LIMITED_INFORMATION, FALSE, id);
    if (!process) return {};
    wchar_t path[4096];
    DWORD length = DWORD(std::size(path));
    const bool known = QueryFullProcessImageNameW(process, 0, path, &length);
    CloseHandle(process);
    return known ? QFileInfo(QString::fromWCharArray(path, int(length))).canonicalFilePath() : QString();
#else
    ucred peer{};
    socklen_t size = sizeof peer;
    if (::getsockopt(int(socket.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) != 0) return {};
    return QFileInfo(QString("/proc/%1/exe").arg(peer.pid)).canonicalFilePath();
#endif
}

}  // namespace

programs::SingleCopy::SingleCopy(const QString& place, std::function<QString()> answer)
    : m_answer(std::move(answer)),
      m_place(std::make_shared<QLockFile>(files::native(place) + "/.~running.lock")) {
    m_place->setStaleLockTime(0);  // people work for days
    // The folder for what runs now belongs to the user alone, so nobody else can answer in our name.
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    const QByteArray key = files::native(place).toLower().toUtf8();
    m_name = folder + "/vlmarkdesk-" +
             QString::fromLatin1(QCryptographicHash::hash(key, QCryptographicHash::Sha1).toHex());
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this] { answerOthers(); });
    look();
}

void programs::SingleCopy::look() {
    // Of two that start at the same moment, one must find the other.
    QLockFile oneAtATime(m_name + ".lock");
    oneAtATime.lock();
    auto* other = new QLocalSocket(&m_server);
    other->connectToServer(m_name, QIODevice::ReadOnly);
    m_anotherRuns = other->waitForConnected(1000);
    if (!m_anotherRuns) {
        delete other;
        QLocalServer::removeServer(m_name);  // left behind by one that crashed
        m_server.listen(m_name);
        // Sockets are found on this computer alone.
        qint64 id = 0;
        QString program;
        if (!disk::tryLock(m_place)) std::ignore = m_place->getLockInfo(&id, &m_otherComputer, &program);
        return;
    }
    oneAtATime.unlock();
    const bool ours =
        programBehind(*other) == QFileInfo(QCoreApplication::applicationFilePath()).canonicalFilePath();
    waits::until([other] { return other->canReadLine() || other->state() != QLocalSocket::ConnectedState; },
                 3s);
    m_answerOfOther = ours ? QString::fromUtf8(other->readLine()).trimmed() : QString();
    // The connection lasts as long as both copies do.
    QObject::connect(other, &QLocalSocket::disconnected, &m_server, [this, other] {
        other->deleteLater();
        look();
    });
}

void programs::SingleCopy::takePlace() {
    m_otherComputer.clear();
    QFile::remove(m_place->fileName());
    std::ignore = disk::tryLock(m_place);
}

void programs::SingleCopy::answerOthers() {
    while (QLocalSocket* other = m_server.nextPendingConnection()) {
        QObject::connect(other, &QLocalSocket::disconnected, other, &QObject::deleteLater);
        other->write(m_answer().toUtf8() + '\n');
    }
}
