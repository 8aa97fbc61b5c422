#include <gtest/gtest.h>

#include <QCheckBox>
#include <QLabel>
#include <QLineEdit>
#include <QLocalServer>
#include <QLocalSocket>
#include <QPlainTextEdit>
#include <QProcess>

#include "monitor/ini_file.h"
#include "monitor/registry.h"
#include "monitor/windows/frm_main.h"
#include "platform/files/files.h"
#include "platform/settings/registry.h"
#include "support/printing.h"
#include "support/scripted_person.h"
#include "support/test_drives.h"

using namespace std::chrono_literals;

namespace {

class MonitorTest : public testing::Test {
protected:
    ~MonitorTest() override { Form::unloadAll({"frmMain"}); }

    template <class Control = QLineEdit>
    static Control& control(const char* name) {
        return *Form::of<FrmMain>().findChild<Control*>(name);
    }
    QStringList display() {
        person.messages.clear();
        control<QPushButton>("cmdDisplayBCRef").click();
        QStringList texts;
        for (const ask::Message& message : std::as_const(person.messages)) texts.append(message.text);
        return texts;
    }

    TestDrives drives;
    ScriptedPerson person;
};

}  // namespace

TEST_F(MonitorTest, SendsADisplayRequestAndShowsWhatPasses) {
    control("txtBCRef").setText("BC/7");
    control("txtFLDisplayProgram").setText(" Planner ");
    control("txtFLDisplayMajor").setText("99999");
    control("txtFLDisplayMinro").setText("x");
    EXPECT_EQ(display(), QStringList({"Error:\"99999\" is no number for Program Version Major",
                                      "Error:\"x\" is no number for Program Version Minor",
                                      "Succesfully Set FLXML requested BC_REF:BC/7", "No Client Respone"}));
    control("txtFLDisplayMajor").setText("2");
    EXPECT_EQ(person.messages.last().title, "DERorered V1.0");

    control<QCheckBox>("chkMonitor").click();
    EXPECT_EQ(display().last(), "No Client Respone") << "shown, but not answered";
    EXPECT_EQ(control<QLabel>("lblRequestInfo").text(), "Ferrylink Request =2");
    EXPECT_EQ(control("txtProgramName").text() + control("txtProgramVersion").text(), "Planner2.0.0");
    EXPECT_TRUE(control<QPlainTextEdit>("txtFLData").toPlainText().contains("<APPNO>BC/7</APPNO>"));

    FerrylinkGateway failing;
    failing.listen({.DataDisplay = [](FLXML&, qint32, qint32& result) { result = 0; }});
    EXPECT_EQ(display().last(), "Failed To Display 'BC/7'");
    control<QCheckBox>("chkRespond").click();
    EXPECT_EQ(display().last(), "Displayed 'BC/7'");

    control<QCheckBox>("chkMonitor").click();
    EXPECT_EQ(control("txtProgramName").text(), "No RequestFlink Object");
    EXPECT_EQ(display().last(), "Failed To Display 'BC/7'");
}

TEST_F(MonitorTest, HandsOutReferencesForRequestsOfThatTypeOnly) {
    for (const char* box : {"chkMonitor", "chkGenerateBCRef"}) control<QCheckBox>(box).click();
    FerrylinkGateway sender;
    FLXML& request = sender.requestObject();
    EXPECT_EQ(sender.Request(request, 7), ferrylink::nobodyAnswered);
    for (const char* expected : {"BCUID-0001", "BCUID-0002"}) {
        EXPECT_EQ(sender.Request(request, ferrylink::newReference), ferrylink::done);
        EXPECT_EQ(request.FieldValue(request.FieldIndex("APPNO")), expected);
    }
    EXPECT_EQ(person.messages.last().text, "Returned Unique ID 'BCUID-0002'");
}

TEST_F(MonitorTest, WithoutATrayItIsShownAndCloseEndsIt) {
    FrmMain& window = Form::of<FrmMain>();
    EXPECT_TRUE(window.isVisible());
    window.menus()["mnuFileClose"].click();
    EXPECT_EQ(Form::loaded<FrmMain>(), nullptr);
}

TEST_F(MonitorTest, ClosingItEndsTheProgramWhileARequestWaitsForAnAnswer) {
    QDir().mkpath(FerrylinkGateway::folder());
    QLocalServer silent;
    ASSERT_TRUE(silent.listen(FerrylinkGateway::folder() + "/1.client"));
    FrmMain& window = Form::of<FrmMain>();
    QObject::connect(&window, &FrmMain::over, [] { QCoreApplication::exit(7); });
    QObject::connect(&silent, &QLocalServer::newConnection, [&] { window.menus()["mnuFileClose"].click(); });
    QTimer::singleShot(0, [] { control<QPushButton>("cmdDisplayBCRef").click(); });
    QElapsedTimer since;
    since.start();
    EXPECT_EQ(QApplication::exec(), 7);
    EXPECT_LT(since.elapsed(), 60'000);
}

TEST_F(MonitorTest, OpensOneBoxHoweverMuchNonsenseComes) {
    struct : ScriptedPerson {
        ask::Answer message(const ask::Message& message) override {
            const ask::Answer answer = ScriptedPerson::message(message);
            std::exchange(meanwhile, [] {})();
            return answer;
        }
        std::function<void()> meanwhile = [] {};
    } reader;
    const auto send = [](const QByteArray& line) {
        const QDir folder(FerrylinkGateway::folder());
        QLocalSocket socket;
        socket.connectToServer(folder.filePath(folder.entryList(QDir::System).value(0)));
        socket.write(line);
        waits::until([&] { return socket.state() == QLocalSocket::UnconnectedState; }, 10s);
    };
    control<QCheckBox>("chkMonitor").click();
    reader.meanwhile = [&] { send("more\n"); };
    send("nonsense\n");
    EXPECT_EQ(reader.messages.size(), 1);
    send("again\n");
    EXPECT_EQ(reader.messages.size(), 2);
}

TEST_F(MonitorTest, LogsWhatCannotBeCentred) {
    EXPECT_EQ(CentreCoordinate(1024, 345, false), 340);
    EXPECT_EQ(CentreCoordinate(300, 400, false), -50);
    EXPECT_EQ(CentreCoordinate(300, 400, true), 0);
    const CErrorLog log;
    log.Delete();
    EXPECT_EQ(CentreCoordinate(2'000'000'000, -2'000'000'000, false), 0);
    const QStringList lines = QString::fromLatin1(files::read(log.LogFilePath())).split("\r\n");
    EXPECT_EQ(lines.mid(4), QStringList({"Error Procedure =GeneralRoutinesCentreCoordinate", "", ""}));
    EXPECT_EQ(lines.value(2), "Error Value =6");
    EXPECT_TRUE(log.Delete());
    EXPECT_FALSE(log.Delete());
}

TEST_F(MonitorTest, KeepsSettingsInKeysAndIniFiles) {
    CRegistry writer, reader;
    const quint32 root = CRegistry::currentUser;
    ASSERT_TRUE(writer.SaveRegistryValue(root, "Maker\\A\\B\\C", "Name", "text"));
    settings::setValue("HKEY_CURRENT_USER\\Maker\\A\\B\\C", "Count", 3);
    EXPECT_EQ(reader.GetRegistryValue(root, "Maker\\A\\B\\C", "NAME", "none"), "text");
    EXPECT_EQ(reader.ValueCount(), 1) << "only texts are listed";
    QStringList errors;
    reader.Error = [&](const ErrorTexts& error) { errors.append(error.procedure + ' ' + error.description); };
    EXPECT_EQ(reader.GetRegistryValue(root, "Other", "Name", "none"), "none");
    EXPECT_EQ(errors.value(0), "Name.GetKeyInfo Unable to open Key");
    EXPECT_FALSE(reader.SaveRegistryValue(root, "Other", "Name", "text"))
        << "reading has turned AutoCreate off";
    writer.setKey("Maker");
    EXPECT_EQ(writer.GetSubKey(0), "A");
    EXPECT_EQ(writer.DeleteKeyAdv("A"), 0);
    EXPECT_EQ(writer.DeleteKeyAdv("A"), -1);
    EXPECT_FALSE(reader.ValueExists(root, "Maker\\A\\B\\C", "Name"));

    const CIniFile ini;
    ASSERT_TRUE(ini.SaveIniFileValue("C:\\A.INI", "Main", "Size", "12 cm"));
    EXPECT_EQ(ini.GetIniFileStringValue("C:\\A.INI", "main", "size"), "12 cm");
    EXPECT_EQ(ini.GetIniFileIntegerValue("C:\\A.INI", "Main", "Size"), 12);
    EXPECT_EQ(ini.GetIniFileIntegerValue("C:\\B.INI", "Main", "Size"), -1);
    EXPECT_FALSE(ini.SaveIniFileValue("Q:\\A.INI", "Main", "Size", "1"));
}

TEST_F(MonitorTest, TheProgramStartsAndStaysUp) {
    QProcess program;
    program.start(QCoreApplication::applicationDirPath() + "/../flinkmonitor", {});
    ASSERT_TRUE(program.waitForStarted());
    EXPECT_FALSE(program.waitForFinished(1500)) << program.readAllStandardError().toStdString();
    program.kill();
    program.waitForFinished();
}
