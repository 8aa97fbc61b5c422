#include "transmittals/send/outgoing.h"

#include "docfiles/numbers.h"
#include "foundation/read_together.h"

bool glb_blnAutoDistOpen = false;

QString newTransmittalId(const QString& kind) {
    QString id;
    const auto isTaken = [&] {
        const QString itself = QStringLiteral("[Transid] = ?");
        return rowsAreThere({{"TRANSTBL", "CRVDB", "[Transid]", itself, {id}},
                             {"TRANSENTRIES", "CRVDB", "[Transid]", itself, {id}}})
            .contains(true);
    };
    do id = GetNumber(kind);
    while (isTaken());
    return id;
}
