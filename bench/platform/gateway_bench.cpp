#include <QLocalServer>
#include <QLocalSocket>
#include <QThread>

#include "bench.h"
#include "platform/gateway/gateway.h"
#include "support/test_drives.h"

BENCH("Gateway: a request and its answer, against a bare round trip over a local socket", 3) {
    const TestDrives drives;
    const QString bareName = drives.folder() + "/bare";
    // Both answer from a thread of their own, as another program would.
    std::atomic<bool> ready = false;
    const std::unique_ptr<QThread> other(QThread::create([&] {
        FerrylinkGateway client;
        client.listen({.DataDisplay = [](FLXML&, qint32, qint32& result) { result = ferrylink::done; }});
        QLocalServer bare;
        bare.listen(bareName);
        QObject::connect(&bare, &QLocalServer::newConnection, [&] {
            QLocalSocket* socket = bare.nextPendingConnection();
            socket->waitForReadyRead();
            socket->write(socket->readAll());
            socket->flush();
            delete socket;
        });
        ready = true;
        QEventLoop().exec();
    }));
    other->start();
    while (!ready) QThread::yieldCurrentThread();

    constexpr int requests = 300;
    FerrylinkGateway sender;
    int done = 0;
    const double ratio = bench::ratio(
        [&] {
            for (int n = 0; n < requests; ++n)
                done += sender.Request(sender.requestObject(), ferrylink::display) == ferrylink::done;
        },
        [&] {
            for (int n = 0; n < requests; ++n) {
                QLocalSocket socket;
                socket.connectToServer(bareName);
                socket.write(QByteArray(150, 'x'));
                socket.waitForReadyRead();
            }
        });
    other->quit();
    other->wait();
    if (done == 0 || done % requests != 0) throw std::runtime_error("requests were lost");
    return ratio;
}
