#include "register/receipts.h"

TableQuestion receiptsOfDocuments() {
    return {"INTRANSENTRIES",
            "CRVDB",
            {},
            "[Actioned] <> 0 AND [action] NOT IN (?,?,?)",
            {solutions::markUps, solutions::replace, solutions::cancel}};
}

TableQuestion receiptsOf(const DocKey& document) {
    TableQuestion asked = receiptsOfDocuments();
    asked.condition +=
        " AND [Dwgno] = ? AND [Sheetno] = ?"
        " AND [TransID] NOT IN (SELECT [TransID] FROM [INTRANSTBL] WHERE [Comments] LIKE ?)";
    asked.values << document.DWGNO << document.SHEETNO << fromRemoteWorking;
    return asked;
}
