#pragma once

#include <QCoreApplication>
#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/files/own_settings.h"
#include "platform/values/failure.h"
#include "transmittals/mail/mail.h"

/// A real mail server for as long as this lives; the script mail_server says how it behaves.
class MailServer {
public:
    /// A message as another parser than ours has read it.
    struct Received {
        QString from, to, headers, name, subject, text;
        QStringList names;
        QByteArrayList files;
    };

    explicit MailServer(const QString& mode = "plain") {
        m_process.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        m_process.start(QCoreApplication::applicationDirPath() + "/../tests/mail_server",
                        {m_folder.path(), mode});
        while (!m_process.canReadLine())
            if (!m_process.waitForReadyRead(60'000)) throw Failure("The mail server did not start");
        m_port = m_process.readLine().trimmed().toInt();
    }
    ~MailServer() {
        m_process.kill();
        m_process.waitForFinished();
    }

    [[nodiscard]] int port() const { return m_port; }
    [[nodiscard]] QString file(const QString& name) const { return files::system(m_folder.filePath(name)); }

    /// Makes it the server of the workstation's default profile.
    void useAsDefault(const QStringList& settings = {"Security=None"}) const {
        const own_settings::Writing byHand;
        files::writeLines(mailProfilesFile(),
                          QStringList{"[Profiles]", "Default=Office", "[Office]", "Server=127.0.0.1",
                                      "Port=" + QString::number(m_port)} +
                              settings);
    }

    [[nodiscard]] QList<Received> received() const {
        QList<Received> messages;
        for (const QString& name : QDir(m_folder.path()).entryList({"*.json"})) {
            const QJsonObject json = QJsonDocument::fromJson(files::read(file(name))).object();
            const auto text = [&](const char* key) { return json[key].toString(); };
            messages += {text("from"),
                         text("to"),
                         text("headers"),
                         text("name"),
                         text("subject"),
                         text("text"),
                         json["names"].toVariant().toStringList(),
                         {}};
            for (const QJsonValue& content : json["files"].toArray())
                messages.last().files += QByteArray::fromBase64(content.toString().toLatin1());
        }
        return messages;
    }

private:
    QTemporaryDir m_folder;
    QProcess m_process;
    int m_port = 0;
};
