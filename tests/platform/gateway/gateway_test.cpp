#include "platform/gateway/gateway.h"

#include <gtest/gtest.h>

#include <QLocalServer>
#include <QLocalSocket>

#include "platform/wait/wait.h"
#include "support/printing.h"
#include "support/test_drives.h"

using namespace std::chrono_literals;

namespace {

class GatewayTest : public testing::Test {
protected:
    qint32 send(qint32 type, const QString& reference = "BC/1 <&>") {
        request.setFieldValue(request.FieldIndex("APPNO"), reference);
        return sender.Request(request, type);
    }
    static FerrylinkGateway::Handler answers(qint32 answer) {
        return [answer](FLXML&, qint32, qint32& result) { result = answer; };
    }

    TestDrives drives;
    FerrylinkGateway sender;
    FLXML& request = sender.requestObject();
};

}  // namespace

TEST_F(GatewayTest, EveryClientSeesARequestAndOneThatDoesItIsEnough) {
    EXPECT_EQ(send(ferrylink::display), ferrylink::nobodyAnswered);
    sender.ProgramName = "Planner";
    sender.ProgramVersionMajor = 3;
    QStringList seen;
    FerrylinkGateway failing, watching;
    failing.listen({.DataDisplay = answers(0)});
    watching.listen({.DataDisplay = [&](FLXML& got, qint32, qint32&) {
        seen.append(got.Requester->ProgramName + got.Requester->ProgramVersion() + got.XML().simplified());
    }});
    EXPECT_EQ(send(ferrylink::display), 0);
    EXPECT_EQ(seen, QStringList("Planner3.0.0<FLXML> <APPNO>BC/1 &lt;&amp;&gt;</APPNO> </FLXML>"));
    {
        FerrylinkGateway doing;
        doing.listen(
            {.DataDisplay = answers(ferrylink::done), .DataRead = [](FLXML& got, qint32, qint32& result) {
                 got.setFieldValue(0, "NEW-1");
                 result = ferrylink::done;
             }});
        EXPECT_EQ(send(ferrylink::display), ferrylink::done);
        EXPECT_EQ(send(ferrylink::write), ferrylink::nobodyAnswered);
        EXPECT_EQ(send(ferrylink::newReference), ferrylink::done);
        EXPECT_EQ(request.FieldValue(0), "NEW-1");
    }
    EXPECT_EQ(send(ferrylink::display), 0);
}

TEST_F(GatewayTest, AClientThatDiesIsSilentOrTalksNonsenseCountsAsNoAnswer) {
    auto ending = std::make_unique<FerrylinkGateway>();
    ending->listen({.DataDisplay = [&](FLXML&, qint32, qint32&) { ending.reset(); }});
    const QString stale = FerrylinkGateway::folder() + "/0.client";
    ASSERT_TRUE(QFile(stale).open(QFile::WriteOnly));
    sender.patience = 300ms;
    for (const QByteArray& answer : {QByteArray("hang up"), QByteArray(), QByteArray("{\"result\":\"-1\"}\n"),
                                     QByteArray(200'000, 'x')}) {
        QLocalServer other;
        ASSERT_TRUE(other.listen(FerrylinkGateway::folder() + "/1.client"));
        QObject::connect(&other, &QLocalServer::newConnection, [&] {
            QLocalSocket* socket = other.nextPendingConnection();
            answer == "hang up" ? socket->abort() : void(socket->write(answer));
        });
        EXPECT_EQ(send(ferrylink::display), ferrylink::nobodyAnswered) << answer.left(20).toStdString();
    }
    EXPECT_FALSE(QFile::exists(stale));
    EXPECT_EQ(ending, nullptr);
}

TEST_F(GatewayTest, NonsenseFromASenderIsAnErrorAndTheNextRequestWorks) {
    int errors = 0;
    FerrylinkGateway client;
    client.listen({.DataDisplay = answers(ferrylink::done), .Error = [&](auto&&...) { ++errors; }});
    const QDir folder(FerrylinkGateway::folder());
    QLocalSocket socket;
    socket.connectToServer(folder.filePath(folder.entryList(QDir::System).value(0)));
    socket.write("GET / HTTP/1.0\n");
    EXPECT_EQ(waits::until([&] { return errors == 1; }, 20s), waits::End::Done);
    EXPECT_EQ(send(ferrylink::display), ferrylink::done);
}
