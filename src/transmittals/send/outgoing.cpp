#include "transmittals/send/outgoing.h"

#include "config/state.h"
#include "docfiles/numbers.h"
#include "foundation/read_together.h"
#include "platform/values/values.h"

bool glb_blnAutoDistOpen = false;

QString newTransmittalId(const QString& kind) {
    const QString itself = QStringLiteral("[Transid] = ?");
    const auto isTaken = [&](const QString& id) {
        return rowsAreThere({{"TRANSTBL", "CRVDB", "[Transid]", itself, {id}},
                             {"TRANSENTRIES", "CRVDB", "[Transid]", itself, {id}}})
            .contains(true);
    };
    // With one prefix, the counter that is ahead gives a free one at once.
    const bool isShared = values::same(glb_ServerSettings.TransPrefix, glb_ServerSettings.MailPrefix);
    const QString other = !isShared ? kind : kind == u"TRANSID" ? "MAILREF" : "TRANSID";
    for (;;)
        for (const QString& one : {kind, other})
            if (const QString id = GetNumber(one); !isTaken(id)) return id;
}
