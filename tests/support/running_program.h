#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLocalServer>
#include <QLocalSocket>
#include <QProcess>
#include <QTemporaryFile>
#include <QUuid>
#include <iostream>

/// One of the built programs in a process of its own, used with mouse and keyboard through the plug-in in
/// remote_control/. Everything is found by what a person reads there:
///     RunningProgram program("vlmarkdesk");
///     program.window("Vellumark - Desktop").choose("Search", "Main By Dwgno");
///     program.answer("Number", "BR-100");
///     program.sees("found");
/// Each step waits until it can be done. One that can't, or that meets a box which the test didn't expect,
/// throws and tells what was on the screen.
class RunningProgram {
public:
    class Window {
    public:
        Window(RunningProgram& program, const QString& title) : m_program(program), m_title(title) {}

        /// A button or a field, or an entry of the menu or list that has dropped down.
        void click(const QString& name) const { ask({{"click", name}}); }
        void click(const QString& list, const QString& cell) const { ask({{"list", list}, {"click", cell}}); }
        void tab(const QString& caption) const { ask({{"click", caption}, {"kind", "QTabBar"}}); }
        void choose(const QString& menu, const QString& entry) const {
            ask({{"click", menu}, {"kind", "QMenuBar"}});
            click(entry);
        }
        void pick(const QString& dropDownList, const QString& entry) const {
            click(dropDownList);
            click(entry);
        }
        void press(const QString& key) const { ask({{"press", key}}); }
        /// Over whatever the control with the focus holds.
        void type(const QString& text) const { ask({{"press", "Ctrl+A"}, {"type", text}}); }
        void fill(const QString& field, const QString& text) const {
            click(field);
            type(text);
        }

        [[nodiscard]] QString text(const QString& control) const {
            return ask({{"read", control}}).toString();
        }
        [[nodiscard]] QStringList column(const QString& list, const QString& heading) const {
            QStringList cells;
            for (const QJsonValue& row : ask({{"read", list}, {"kind", "QAbstractItemView"}}).toArray()) {
                if (!row.toObject().contains(heading))
                    fail(list + " has the columns " + row.toObject().keys().join(", "));
                cells += row[heading].toString();
            }
            return cells;
        }

        void waitFor(const QString& control, const QString& words) const {
            ask({{"read", control}, {"until", words}});
        }
        /// Until what was last begun in this window is over.
        void waitUntilFree() const { ask({}); }

    private:
        QJsonValue ask(QJsonObject request) const {
            request["window"] = m_title;
            return m_program.ask(request);
        }

        RunningProgram& m_program;
        QString m_title;
    };

    explicit RunningProgram(const QString& name, const QStringList& arguments = {}) : m_name(name) {
        const QString tests = QCoreApplication::applicationDirPath(),
                      plugIn = tests + "/support/remote_control";
        if (!m_output.open() || !m_server.listen(QUuid::createUuid().toString(QUuid::Id128)))
            fail("Nothing can be written to the temporary folder");
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("QT_PLUGIN_PATH", plugIn);
        m_process.setProcessEnvironment(environment);
        m_process.setWorkingDirectory(plugIn);
        m_process.setProcessChannelMode(QProcess::MergedChannels);
        m_process.setStandardOutputFile(m_output.fileName());
        m_process.start(tests + "/../" + name,
                        QStringList{"-platform", "offscreen:configfile=screen.json", "-plugin",
                                    "remotecontrol:" + m_server.serverName()} +
                            arguments);
        if (!m_process.waitForStarted(hungMs) || !m_server.waitForNewConnection(hungMs))
            fail(name + " did not start: " + QString::fromUtf8(m_output.readAll()));
        m_socket = m_server.nextPendingConnection();
    }

    ~RunningProgram() {
        m_process.kill();
        m_process.waitForFinished();
        for (const QByteArray& line : m_output.readAll().split('\n')) {
            if (line.startsWith("Inside a transaction"))
                ADD_FAILURE() << line.constData();
            else if (!line.isEmpty() && !line.startsWith("This plugin does not support"))
                std::cerr << qPrintable(m_name) << ": " << line.constData() << '\n';
        }
    }

    [[nodiscard]] Window window(const QString& title) { return {*this, title}; }

    /// The next message box has these words, and is left by that button.
    void sees(const QString& words, const QString& button = "OK") {
        ask({{"box", words}, {"click", button}});
    }
    /// The next input box has these words.
    void answer(const QString& words, const QString& text) {
        ask({{"box", words}, {"press", "Ctrl+A"}, {"type", text}});
        sees(words);
    }

    /// It ends by itself, without another box, and reports success.
    void ends() {
        if (const auto answer = send({{"window", "(the end of the program)"}}))
            fail(m_name + " did not end. " + (*answer)["failure"].toString());
        m_process.waitForFinished(hungMs);
        if (fate() != u"ended with the code 0") fail(m_name + ' ' + fate());
    }

protected:
    [[noreturn]] static void fail(const QString& why) { throw std::runtime_error(why.toStdString()); }

    /// What the plug-in understands is told there.
    QJsonValue ask(const QJsonObject& request) {
        const auto answer = send(request);
        if (answer && !answer->contains("failure")) return (*answer)["content"];
        if (!answer) m_process.waitForFinished(1000);
        fail(QString::fromUtf8(QJsonDocument(request).toJson(QJsonDocument::Compact)) + ": " +
             (answer ? (*answer)["failure"].toString() : m_name + ' ' + fate()));
    }

private:
    /// Longer than the plug-in's own patience.
    static constexpr int hungMs = 80'000;

    /// Nothing when the program has ended or hangs.
    std::optional<QJsonObject> send(const QJsonObject& request) {
        m_socket->write(QJsonDocument(request).toJson(QJsonDocument::Compact) + '\n');
        while (!m_socket->canReadLine())
            if (!m_socket->waitForReadyRead(hungMs)) return std::nullopt;
        return QJsonDocument::fromJson(m_socket->readLine()).object();
    }

    [[nodiscard]] QString fate() const {
        if (m_process.state() != QProcess::NotRunning) return "hangs";
        if (m_process.exitStatus() == QProcess::CrashExit) return "crashed";
        return "ended with the code " + QString::number(m_process.exitCode());
    }

    QString m_name;
    QTemporaryFile m_output;
    QLocalServer m_server;
    QLocalSocket* m_socket = nullptr;
    QProcess m_process;
};
