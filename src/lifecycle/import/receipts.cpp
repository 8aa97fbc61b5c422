#include "lifecycle/import/receipts.h"

#include "lifecycle/import/check.h"

TableQuestion receiptsOf(const DocKey& document) {
    return {"INTRANSENTRIES",
            "CRVDB",
            {},
            "[Dwgno] = ? AND [Sheetno] = ? AND [Actioned] <> 0 AND [action] NOT IN (?,?,?) AND [TransID] NOT "
            "IN (SELECT [TransID] FROM [INTRANSTBL] WHERE [Comments] LIKE ?)",
            {document.DWGNO, document.SHEETNO, solutions::markUps, solutions::replace, solutions::cancel,
             fromRemoteWorking}};
}
