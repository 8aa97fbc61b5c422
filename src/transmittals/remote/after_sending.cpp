#include "transmittals/remote/after_sending.h"

#include <QHash>

#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "register/document_state.h"
#include "register/links.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/save.h"
#include "startup/access_rights.h"

namespace remote {

namespace {

QList<DocKey> sameOnBothSides(Portable& portable, const QString& session, const QList<DocKey>& documents) {
    const QList<std::optional<DocRecord>> here = findDocuments(documents);
    QList<DocKey> same;
    for (qsizetype at = 0; at < documents.size(); ++at) {
        if (!here[at] || !portable.fnRW_ConnectPortable(documents[at].DBSOURCE)) continue;
        const auto there = portable.read(documents[at]);
        if (there && (sessionOfCopy(*there) == session || wereRegisteredTogether(*there, *here[at])))
            same.append(documents[at]);
    }
    return same;
}

struct Filed {
    DocKey folder, entry;
};

/// Read together: an officer may have hundreds of applications on his laptop.
QList<Filed> filedIn(const QList<DocKey>& folders, const BorrowedTable& table) {
    QHash<QString, DocKey> wanted;
    QStringList numbers;
    for (const DocKey& folder : folders) {
        wanted.insert(matchKey(folder.DWGNO, folder.SHEETNO), folder);
        numbers.append(folder.DWGNO);
    }
    QList<Filed> filed;
    rowsOf(table, "[FDWGNO],[FSHEETNO],[CDWGNO],[CSHEETNO],[CDBSOURCE]", "FDWGNO", numbers,
           [&](const database::Reader& row) {
               const QString folder = matchKey(row.text(0), row.text(1));
               if (wanted.contains(folder) && folder != matchKey(row.text(2), row.text(3)))
                   filed.append({wanted[folder],
                                 {row.text(2).trimmed(), row.text(3).trimmed(), row.text(4).trimmed()}});
           });
    return filed;
}

}  // namespace

void fillFolders(Portable& portable, const QString& session) {
    for (const char* source : {"MAIN", "SCAN", "ARCH"}) {
        if (!portable.fnRW_ConnectPortable(source)) continue;
        database::Connection& there = portable[source];
        const QString areOut = "[FDWGNO] = [CDWGNO] AND [FSHEETNO] = [CSHEETNO] AND EXISTS (SELECT 1 FROM " +
                               portableTable("NEWMAIN", source, there).quoted() +
                               " WHERE [DWGNO] = [FDWGNO] AND [SHEETNO] = [FSHEETNO] AND [LOCATION] LIKE ?)";
        const QList<DocKey> folders =
            links::documents(portableTable("FOLDERTBL", source, there), "[FDWGNO],[FSHEETNO],[FDBSOURCE]",
                             areOut, {remoteLocation + '%'});
        const QList<Filed> filed =
            filedIn(sameOnBothSides(portable, session, folders), BorrowedTable("FOLDERTBL", source));
        QList<DocKey> entries;
        for (const Filed& one : filed)
            if (!entries.contains(one.entry)) entries.append(one.entry);
        const QList<DocKey> same = sameOnBothSides(portable, session, entries);
        for (const Filed& one : filed)
            if (same.contains(one.entry)) fnRW_Addtofold(one.folder, one.entry, there);
    }
}

void archiveWhatIsArchivedHere(Portable& portable) {
    const BorrowedTable documents = portableTable("NEWMAIN", "MAIN", portable["MAIN"]);
    QList<DocRecord> copies;
    QList<DocKey> originals;
    auto row =
        documents->read("SELECT * FROM " + documents.quoted() + " WHERE [ISSUE] IN ('ISSUED','ISSUED_')");
    while (row.next())
        if (const DocRecord copy = documentOf(row, "MAIN");
            !sessionOfCopy(copy).isEmpty() || !sessionOfReturned(copy).isEmpty()) {
            copies.append(copy);
            originals.append({copy.DWGNO, copy.SHEETNO, "ARCH"});
        }
    const QList<std::optional<DocRecord>> archived = findDocuments(originals);
    for (qsizetype at = 0; at < copies.size(); ++at) {
        if (!archived[at] || !wereRegisteredTogether(*archived[at], copies[at])) continue;
        copies[at].ISSUE = archived[at]->ISSUE;
        if (const SaveResult saved = fnRW_WriteToMain(copies[at], SaveMode::Old, portable["MAIN"]); !saved)
            throw Failure(saved.error);
    }
}

void noteWhoSeesMore(Portable& portable, const QList<DocRecord>& sent, Run& run) {
    const QList<DocRecord> restricted = closedTo({}, sent);
    if (restricted.isEmpty()) return;
    auto row =
        portable["MAIN"].read("SELECT [NAME] FROM [NAMESTBL] WHERE [USERTYPE] = 'VMUSER' ORDER BY [NAME]");
    while (row.next()) {
        const QString name = row.text(0).trimmed();
        if (values::same(name, builtInManager)) continue;
        QStringList documents;
        for (const DocRecord& one : closedTo(name, restricted)) documents.append(sheetName(one));
        run.note(name + " can open there what is closed to him here", documents);
    }
}

}  // namespace remote
