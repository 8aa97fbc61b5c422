#pragma once

#include "newdataset/documents.h"
#include "parts/parts_fixture.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "register/trustees.h"
#include "support/data_set.h"

/// Stands in the number and in all texts of the documents that somebody may not know of.
inline const QString secretWord = QStringLiteral("KESTREL");

/// Whoever signs a note, or opens a colleague's transmittal, learns the numbers of what is attached to it.
inline bool isNumberOfAttached(const QString& place) {
    const auto isNumber = [&](const QString& list) {
        const QString title = list + ": " + secretWord;
        return place.startsWith(title) && place != title;
    };
    return isNumber("Vellumark - Workflow/Documents Effected") ||
           isNumber("Vellumark Communications Center/Attachments");
}

/// Makes a document that only MANAGER may know of, and connects it with another one by everything that can: a
/// folder, a reference, a parts list, a transmittal, equipment, a note, and the log of somebody's work.
inline void hideBeside(const DocKey& key, TestDataSet& data) {
    const auto insert = [&](const QString& alias, const QString& row, const database::Values& values) {
        const QString places = QString("?,").repeated(values.size()).chopped(1);
        data.databases.connection(alias).execute("INSERT INTO " + row + " VALUES (" + places + ')', values);
    };
    const auto registerOf = [](const DocKey& document) {
        return document.DBSOURCE == u"MAIN" ? QString("CRVDB") : document.DBSOURCE + "DB";
    };
    DocRecord secret = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE).value();
    const QString end = key.DWGNO.mid(2).right(20);  // some numbers have no room for more
    secret.DWGNO = secretWord + end;
    for (QString* text : {&secret.TITLE, &secret.NOTES, &secret.CUSTOMER, &secret.VMUSER1, &secret.DRGTYPE})
        *text = secretWord;
    secret.TMPOS.clear();
    secret.FILEDESC.clear();
    documents::complete(secret, data.set, data.set.centralPath + "\\Projects\\Bridge");
    documents::insert(data.databases, secret);
    files::write(secret.DWGFILE, secretWord.toUtf8());
    SetDocTrustee("MANAGER", "P", secret.DWGNO, "01", TrusteeRights::all());
    const DocKey hidden = GetDocKey(secret);
    addRows(hidden, {{.partNo = "BOLT", .label = "1", .quantity = 2}});

    const QString id = "T" + end.mid(1), source = key.DBSOURCE;
    for (const auto& [from, to] : {std::pair(key, hidden), std::pair(hidden, key)}) {
        insert(registerOf(key), "[REFERENCE]", {from.DWGNO, "01", source, to.DWGNO, "01", source});
        insert(registerOf(key), "[FOLDERTBL]",
               {from.DWGNO, "01", secret.PROJECT, source, to.DWGNO, "01", source});
        insert("CRVDB", "[TRANSENTRIES] ([Transid],[Dwgno],[Sheetno],[dbSource],[title])",
               {id, from.DWGNO, "01", source, from == hidden ? secretWord : "A document"});
    }
    insert("CRVDB", "[TRANSTBL] ([Transid],[FAO],[Date],[By],[Comments1],[Commited])",
           {id, "Cora Client", QDate(2026, 1, 1), "MANAGER", "Drawings", true});
    insert(
        "CRVDB",
        "[WORKFLOWDOCS] ([DocId],[WorkPath],[Type],[Waiting],[WorkflowState],[ComApply],[Document],[SubMit])",
        {"CR" + id, "Change", "ECR", "MANAGER", "Request", "Wider",
         hidden.DWGNO + ",01," + source + ';' + key.DWGNO + ",01," + source, "MANAGER"});
    insert("CRVDB", "[WORKFLOWENTRIES] ([DocId],[SignBy],[Position],[Signed],[StateName])",
           {"CR" + id, "MANAGER", 1, "False", "Request"});
    insert("LOGDB", "[LOGTBL] ([DWGNO],[SHEETNO],[USER],[ETIME],[REASON],[OPERATION])",
           {hidden.DWGNO, "01", "ENGINEER", QDate(2026, 1, 1).startOfDay(), secretWord, "EDIT Access"});
    insert("PLINTHDB", "[EQUIPMENT] ([ITEM],[DESC],[Dwgno],[Sheetno])", {id, "Pump", hidden.DWGNO, "01"});
}
