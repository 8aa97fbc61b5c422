#include "startup/interrupted_session.h"

#include "foundation/text.h"
#include "platform/ask/ask.h"
#include "register/read.h"
#include "register/state.h"
#include "startup/access_rights.h"

namespace {

/// The session, with its document as glb_CurrentDoc; nothing when there is no such document any more.
std::optional<EditSessions::Pending> ReadPendingSessionDoc(const Subsystems& subsystems) {
    if (!subsystems.sessions || !subsystems.lifeCycle) return std::nullopt;
    const auto session = subsystems.sessions->ReadRecoverInfo();
    if (!session || session->document.DWGNO.isEmpty()) return std::nullopt;
    const auto& [number, sheet, source] = session->document;
    const auto document = ReadRdb(number, sheet, source);
    if (!document) return std::nullopt;
    glb_CurrentDoc = *document;
    return session;
}

void takeUp(const Subsystems& subsystems, const EditSessions::Pending& session) {
    if (session.mode == "VIEW") return subsystems.lifeCycle->endViewSession(glb_CurrentDoc);
    glb_SessionDoc = glb_CurrentDoc;
    subsystems.lifeCycle->ShowCheckInWindow();
}

}  // namespace

bool askToRecover(const QString& user, const DocRecord& document) {
    // Somebody else may have gone on at this computer.
    const QString title = mayKnowOf(document) ? "\r\nTitle: " + fnSafeTrim(document.TITLE) : QString();
    const QString question =
        "The last Vellumark Session Ended in an unusual way\r\nIt was being used by: " + user +
        "\r\nThe document being edited was\r\n\r\nDwgno: " + fnSafeTrim(document.DWGNO) +
        "  sht: " + fnSafeTrim(document.SHEETNO) + title + "\r\nWould you like to Recover this session ?";
    return ask::confirmed(question, ask::Icon::Question, "Vellumark - Working Document Security");
}

void OfferSessionRecovery(const Subsystems& subsystems) {
    const auto session = ReadPendingSessionDoc(subsystems);
    if (!session) return;
    if (askToRecover(session->user, glb_CurrentDoc))
        takeUp(subsystems, *session);
    else
        subsystems.sessions->BackupOrphanFiles();
}

void TakeUpSessionDocument(const Subsystems& subsystems) {
    if (const auto session = ReadPendingSessionDoc(subsystems)) takeUp(subsystems, *session);
}
