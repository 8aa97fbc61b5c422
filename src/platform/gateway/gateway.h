#pragma once

#include <QJsonObject>
#include <QStringList>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>

class QLocalServer;

/// The gateway carries requests between the programs of one account. docs/gateway.md describes what they
/// send.

namespace ferrylink {

// Request types and results.
inline constexpr qint32 newReference = 1, display = 2, write = 3;
inline constexpr qint32 done = -1, nobodyAnswered = 5;

/// Who makes a request.
struct Identity {
    QString CompanyName, ProductName, ProgramName;
    qint16 ProgramVersionMajor = 0, ProgramVersionMinor = 0, ProgramVersionBuild = 0;
    QString Notice;

    [[nodiscard]] QString ProgramVersion() const;
};

}  // namespace ferrylink

/// What a request is about: named fields of text.
class FLXML {
public:
    static constexpr qint32 accepted = 1;

    /// -1 for a field that requests don't have.
    [[nodiscard]] qint32 FieldIndex(const QString& name) const;
    [[nodiscard]] QString FieldValue(qint32 index) const { return m_values.value(index); }
    /// Status() says whether it was taken: a field that isn't there and a control character are refused.
    void setFieldValue(qint32 index, const QString& value);
    [[nodiscard]] qint32 Status() const { return m_status; }
    [[nodiscard]] QString XML() const;

    [[nodiscard]] QJsonObject fields() const;
    void takeFields(const QJsonObject& fields);

    /// Of a request that has come in.
    std::optional<ferrylink::Identity> Requester;

private:
    QStringList m_names{QStringLiteral("APPNO")}, m_values{QString()};
    qint32 m_status = accepted;
};

/// One client of the gateway. It sends requests, and receives them once it listens.
class FerrylinkGateway : public ferrylink::Identity {
public:
    /// A handler that doesn't answer leaves the result as it came.
    using Handler = std::function<void(FLXML& request, qint32 type, qint32& result)>;
    struct Events {
        Handler DataDisplay, DataRead, DataWrite;
        /// Something came in that is no request.
        std::function<void(const QString& date, const QString& time, const QString& value,
                           const QString& description, const QString& procedure)>
            Error;
    };

    FerrylinkGateway();
    ~FerrylinkGateway();
    FerrylinkGateway(const FerrylinkGateway&) = delete;
    FerrylinkGateway& operator=(const FerrylinkGateway&) = delete;

    /// A Failure when the gateway's folder can't be used. The instance may end while a handler runs.
    void listen(Events events);

    [[nodiscard]] FLXML& requestObject() { return m_request; }
    /// Passes the request to every client that listens, those of this program too, and waits while the
    /// windows stay alive. It is done when any of them has done it.
    [[nodiscard]] qint32 Request(FLXML& request, qint32 type) const;

    /// Where the clients' sockets lie.
    [[nodiscard]] static QString folder();
    /// How long a client may take; a person may have to close a box there first.
    std::chrono::milliseconds patience = std::chrono::minutes(2);

private:
    FLXML m_request;
    std::shared_ptr<const Events> m_events;
    QLocalServer* m_server = nullptr;
    QString m_socket;
};
