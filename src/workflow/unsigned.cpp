#include "workflow/unsigned.h"

#include "foundation/db_access.h"
#include "foundation/text.h"
#include "register/doc_key_list.h"

void workflow::Unsigned::leave(const DocKey& key) {
    const BorrowedTable notes("WORKFLOWDOCS", "MAIN"), entries("WORKFLOWENTRIES", "MAIN");
    database::Transaction whole(*notes);
    struct Note {
        QString id, reason;
        DocKeyList documents;
    };
    QList<Note> naming;
    {
        auto row = notes->read("SELECT [DocId],[ComApply],[Document] FROM " + notes.quoted() +
                                   " WHERE [Type] = 'ISN' AND [Complete] = 0 AND [Document] LIKE ?",
                               {DocKeyList::likePattern(key.DWGNO, key.SHEETNO)});
        while (row.next()) naming.append({row.text(0), fnSafeTrim(row.text(1)), ParseDocList(row.text(2))});
    }
    const QString ofNote = " WHERE [DocId] = ?";
    for (auto& [id, reason, documents] : naming) {
        const bool isSigned =
            entries
                ->read("SELECT 1 FROM " + entries.quoted() + ofNote + " AND [Signed] IN ('Yes', 'Rejected')",
                       {id})
                .next();
        // What was signed stays on record. What only lay beside that would sign the next one of its number.
        if (!documents.remove(key) || (isSigned && documents.isEmpty())) continue;
        if (!documents.isEmpty() || !reason.isEmpty()) {
            notes->execute("UPDATE " + notes.quoted() + " SET [Document] = ?" + ofNote,
                           {documents.text(), id});
            continue;
        }
        for (const BorrowedTable* table : {&entries, &notes})
            (*table)->execute("DELETE FROM " + table->quoted() + ofNote, {id});
    }
    whole.commit();
}
