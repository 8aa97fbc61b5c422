#include "startup/receipts.h"

Condition broughtDocument() {
    return {"[Actioned] <> 0 AND [action] NOT IN (?,?,?)",
            {solutions::markUps, solutions::replace, solutions::cancel}};
}

TableQuestion receiptsOf(const DocKey& document) {
    const Condition wanted =
        Condition{"[Dwgno] = ? AND [Sheetno] = ?", {document.DWGNO, document.SHEETNO}} && broughtDocument() &&
        Condition{"[TransID] NOT IN (SELECT [TransID] FROM [INTRANSTBL] WHERE [Comments] LIKE ?)",
                  {fromRemoteWorking}};
    return {"INTRANSENTRIES", "CRVDB", {}, wanted.text, wanted.values};
}
