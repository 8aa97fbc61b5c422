#pragma once

#include "platform/gateway/gateway.h"

/// What the monitor does with the gateway, apart from its window.

/// The title of its boxes.
inline const QString monitorTitle = QStringLiteral("DERorered V1.0");

[[nodiscard]] QString FormatBCUID(qint16 number);

/// Shows the requests that pass, and answers them as the two switches say.
class RequestWatcher {
public:
    using Show = std::function<void(const FLXML& request, qint32 type)>;
    explicit RequestWatcher(Show show) : DisplayFerrylinkInfo(std::move(show)) {}

    bool Respond = false, GenerateBCRef = false;

    /// A Failure when the gateway can't be reached.
    void start();
    void stop() { m_objFlink.reset(); }
    /// Does nothing unless it has been started.
    void setIdentity(const ferrylink::Identity& identity) {
        if (m_objFlink) static_cast<ferrylink::Identity&>(*m_objFlink) = identity;
    }

private:
    void answer(const FLXML& request, qint32 type, qint32& result) const;
    void answerRead(FLXML& request, qint32 type, qint32& result);

    Show DisplayFerrylinkInfo;
    std::unique_ptr<FerrylinkGateway> m_objFlink;
    qint16 m_references = 0;
};

/// The texts of the Display tab, as they were typed.
struct DisplayRequest {
    QString company, product, program, majorVersion, minorVersion, reference;
};
/// Asks the gateway's clients to display the documents of a reference, and tells how that went.
void requestDisplay(const DisplayRequest& typed);
