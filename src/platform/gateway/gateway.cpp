#include "platform/gateway/gateway.h"

#include <QCoreApplication>
#include <QDirIterator>
#include <QJsonDocument>
#include <QLocalServer>
#include <QLocalSocket>
#include <QStandardPaths>

#include "platform/clock/clock.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "platform/wait/wait.h"

using ferrylink::Identity;

namespace {

constexpr qint64 longestLine = 64 * 1024;
const QString socketSuffix = QStringLiteral(".client");

QByteArray lineOf(const QJsonObject& message) {
    return QJsonDocument(message).toJson(QJsonDocument::Compact) + '\n';
}

bool hasMessage(const QLocalSocket& socket) {
    return socket.canReadLine() || socket.bytesAvailable() >= longestLine;
}

/// Empty when the line is no JSON object.
QJsonObject readMessage(QLocalSocket& socket) {
    return QJsonDocument::fromJson(socket.readLine(longestLine)).object();
}

QJsonObject written(const Identity& who) {
    return {{"company", who.CompanyName},
            {"product", who.ProductName},
            {"program", who.ProgramName},
            {"major", who.ProgramVersionMajor},
            {"minor", who.ProgramVersionMinor},
            {"build", who.ProgramVersionBuild},
            {"notice", who.Notice}};
}

Identity identityIn(const QJsonObject& who) {
    return {who["company"].toString(),    who["product"].toString(),    who["program"].toString(),
            qint16(who["major"].toInt()), qint16(who["minor"].toInt()), qint16(who["build"].toInt()),
            who["notice"].toString()};
}

QJsonObject answerTo(const QJsonObject& message, const FerrylinkGateway::Events& events) {
    const qint32 type = message["type"].toInt();
    FLXML request;
    request.takeFields(message["fields"].toObject());
    if (message["requester"].isObject()) request.Requester = identityIn(message["requester"].toObject());
    const auto& handler = type == ferrylink::display ? events.DataDisplay
                          : type == ferrylink::write ? events.DataWrite
                                                     : events.DataRead;
    qint32 result = ferrylink::nobodyAnswered;
    try {
        if (handler) handler(request, type, result);
    } catch (const Failure&) {
        result = 0;
    }
    return {{"result", result}, {"fields", request.fields()}};
}

/// One request a connection. The socket has no owner meanwhile, since a handler may wait, and its gateway
/// end.
void serve(QLocalSocket* socket, const FerrylinkGateway::Events& events) {
    socket->disconnect();
    socket->setParent(nullptr);
    const QJsonObject message = readMessage(*socket);
    const bool understood = message["type"].isDouble();
    if (understood) {
        socket->write(lineOf(answerTo(message, events)));
        socket->flush();
    }
    socket->disconnectFromServer();
    socket->deleteLater();
    if (understood || !events.Error) return;
    const QDateTime now = clocks::now();
    events.Error(values::format(now, u"dd/mm/yyyy"), values::format(now, u"hh:nn:ss"),
                 QString::number(failures::invalidArgument), "A program sent something that is no request",
                 "FerrylinkGateway.Request");
}

QStringList clientSockets() {
    QStringList sockets;
    for (QDirIterator found(FerrylinkGateway::folder(), QDir::System | QDir::Files); found.hasNext();)
        if (const QString path = found.next(); path.endsWith(socketSuffix)) sockets.append(path);
    sockets.sort();
    return sockets;
}

/// Empty when the client is gone, dies, is silent for too long or talks nonsense.
QJsonObject exchange(const QString& client, const QByteArray& line, std::chrono::milliseconds patience) {
    QLocalSocket socket;
    socket.setReadBufferSize(longestLine);
    socket.connectToServer(client);
    if (!socket.waitForConnected(1000)) {
        // Left behind by a program that was killed.
        if (socket.error() == QLocalSocket::ConnectionRefusedError ||
            socket.error() == QLocalSocket::ServerNotFoundError)
            QFile::remove(client);
        return {};
    }
    socket.write(line);
    socket.flush();
    QObject::connect(&socket, &QLocalSocket::readyRead, waits::wakeUp);
    waits::until([&] { return hasMessage(socket) || socket.state() != QLocalSocket::ConnectedState; },
                 patience);
    return readMessage(socket);
}

}  // namespace

FerrylinkGateway::FerrylinkGateway() = default;

FerrylinkGateway::~FerrylinkGateway() {
    if (!m_server) return;
    m_server->close();
    m_server->deleteLater();
    QFile::remove(m_socket);
}

QString FerrylinkGateway::folder() {
    // It belongs to the account alone, so nobody else can ask or answer.
    const QString runtime = qEnvironmentVariable("XDG_RUNTIME_DIR");
    return (runtime.isEmpty() ? QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) : runtime) +
           "/ferrylink";
}

void FerrylinkGateway::listen(Events events) {
    if (m_server) throw Failure("This client of the gateway listens already", failures::invalidArgument);
    static int made = 0;
    m_socket = QString("%1/%2-%3-%4%5")
                   .arg(folder(), QString::number(QDateTime::currentMSecsSinceEpoch(), 36))
                   .arg(QCoreApplication::applicationPid())
                   .arg(++made)
                   .arg(socketSuffix);
    auto server = std::make_unique<QLocalServer>();
    server->setSocketOptions(QLocalServer::UserAccessOption);
    if (!QDir().mkpath(folder()) || !server->listen(m_socket))
        throw Failure("The gateway can't be reached: " + server->errorString(), failures::pathNotFound);
#ifdef Q_OS_WIN
    QFile(m_socket).open(QFile::WriteOnly);  // a pipe has no file by which it could be found
#endif
    m_events = std::make_shared<const Events>(std::move(events));
    m_server = server.release();
    QObject::connect(m_server, &QLocalServer::newConnection, m_server,
                     [server = m_server, handlers = std::weak_ptr(m_events)] {
                         while (QLocalSocket* socket = server->nextPendingConnection()) {
                             socket->setReadBufferSize(longestLine);
                             QObject::connect(socket, &QLocalSocket::disconnected, socket,
                                              &QObject::deleteLater);
                             QObject::connect(socket, &QLocalSocket::readyRead, socket, [socket, handlers] {
                                 if (const auto alive = handlers.lock(); alive && hasMessage(*socket))
                                     serve(socket, *alive);
                             });
                         }
                     });
}

qint32 FerrylinkGateway::Request(FLXML& request, qint32 type) const {
    qint32 result = ferrylink::nobodyAnswered;
    for (const QString& client : clientSockets()) {
        const QJsonObject answer = exchange(
            client, lineOf({{"type", type}, {"requester", written(*this)}, {"fields", request.fields()}}),
            patience);
        const qint32 given = answer["result"].toInt(ferrylink::nobodyAnswered);
        if (given == ferrylink::done && type == ferrylink::newReference)
            request.takeFields(answer["fields"].toObject());
        if (given != ferrylink::nobodyAnswered && result != ferrylink::done) result = given;
    }
    return result;
}
