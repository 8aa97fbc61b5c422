#include "desktop/desk_documents.h"

#include "foundation/db_access.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "platform/wait/wait.h"
#include "register/read.h"
#include "register/revisions.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"

namespace {

/// Whether it has been archived since or not.
QString ofDocument(const DocKey& document) {
    return QString(" WHERE [DWGNO] = ? AND [SHEETNO] = ? AND [DBSOURCE] IS %1 'SCAN'")
        .arg(isScan(document) ? "" : "NOT");
}

QString keyOf(const DocKey& document) {
    return matchKey(document.DWGNO, document.SHEETNO) + (isScan(document) ? "\nSCAN" : "");
}

QString quotedDesk(int desk) {
    return '[' + deskTable(desk) + ']';
}

/// What belongs together, or nothing of it.
void changeDesk(const std::function<void(database::Connection&)>& change) {
    attempt(
        "An error occured\r\n",
        [&] {
            database::Transaction whole(desktopDb());
            change(desktopDb());
            whole.commit();
        },
        ask::Icon::Critical, "Vellumark Error");
}

qint64 mark(int desk, const QString& condition, const QVariantList& values, bool selected) {
    return desktopDb().execute("UPDATE " + quotedDesk(desk) + " SET [SELECTED] = ?" + condition,
                               QVariantList{selected} + values);
}

void saveMark(const std::function<void()>& save) {
    attempt("An error occured saving selection items\r\n", save, ask::Icon::Exclamation, "Vellumark Error");
}

}  // namespace

QList<DocKey> GetDeskDocs(DeskDocs which) {
    QList<DocKey> documents;
    if (glb_IntCurrentDesktop > recentTray) return documents;
    const QString ticked = which == DeskDocs::Selected ? " WHERE [SELECTED] <> 0" : "";
    auto row = desktopDb().read("SELECT [DWGNO],[SHEETNO],[DBSOURCE] FROM " +
                                quotedDesk(glb_IntCurrentDesktop) + ticked + " ORDER BY [DWGNO],[SHEETNO]");
    while (row.next())
        documents.append({row.text(0).trimmed(), row.text(1).trimmed(), row.text(2).trimmed()});
    return documents;
}

QList<DocKey> knownDeskDocs(DeskDocs which) {
    QList<DocKey> kept;
    attempt(
        "GetDeskDocs:", [&] { kept = onlyKnown(GetDeskDocs(which)); }, ask::Icon::Exclamation);
    return kept;
}

QList<DocRecord> stillThere(const QList<DocKey>& documents, QList<DocKey>* gone) {
    const QList<std::optional<DocRecord>> found = findDocuments(documents);
    QList<DocRecord> there;
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (found[at])
            there.append(*found[at]);
        else if (gone)
            gone->append(documents[at]);
    return there;
}

void tellOfGone(const QString& notDone, const QList<DocKey>& gone) {
    if (gone.isEmpty()) return;
    constexpr qsizetype most = 10;
    QString lines;
    for (const DocKey& key : gone.first(std::min(most, gone.size())))
        lines += "\r\n" + key.DWGNO + " Sht. " + key.SHEETNO + ' ' + whatBecameOf(key);
    if (gone.size() > most) lines += QString("\r\nand %1 more").arg(gone.size() - most);
    ask::message(notDone + ":\r\n" + lines, ask::Icon::Exclamation);
}

DeskTicks::DeskTicks(const QList<DocKey>& ticked) {
    for (const DocKey& document : ticked) m_documents.insert(keyOf(document));
}

bool DeskTicks::has(const DocKey& document) const {
    return m_documents.contains(keyOf(document));
}

bool fnIsDeskDocSelected(const DocKey& document) {
    if (glb_IntCurrentDesktop > recentTray) return false;
    return desktopDb()
               .value("SELECT [SELECTED] FROM " + quotedDesk(glb_IntCurrentDesktop) + ofDocument(document),
                      {document.DWGNO, document.SHEETNO})
               .toInt() != 0;
}

void SaveDeskDocMark(const DocKey& document, bool selected) {
    saveMark([&] {
        const QVariantList sheet = {document.DWGNO, document.SHEETNO};
        if (mark(glb_IntCurrentDesktop, ofDocument(document), sheet, selected) > 0 || !selected) return;
        QString source = document.DBSOURCE;
        (void)AddToDeskTray(document.DWGNO, document.SHEETNO, {}, source);
        if (mark(glb_IntCurrentDesktop, ofDocument(document), sheet, true) == 0)
            throw Failure("Document " + document.DWGNO + " could not be added to the tray");
    });
}
void SaveDeskPartMark(const QString& partNo, bool selected) {
    saveMark([&] { mark(4, " WHERE [PARTNO] = ?", {partNo}, selected); });
}
void SaveDeskItemMark(const QString& item, bool selected) {
    saveMark([&] { mark(5, " WHERE [ITEM] = ?", {item}, selected); });
}

void SubSelectAllDeskDocs() {
    attempt(
        "SubSelectAllDeskDocs\r\n", [] { mark(glb_IntCurrentDesktop, " WHERE [SELECTED] = 0", {}, true); },
        ask::Icon::Exclamation);
}
void SubClearAllDeskDocs() {
    attempt(
        "SubClearAllDeskDocs\r\n", [] { mark(glb_IntCurrentDesktop, " WHERE [SELECTED] <> 0", {}, false); },
        ask::Icon::Exclamation);
}

void removeSelected(int desk) {
    changeDesk([&](auto& db) { db.execute("DELETE FROM " + quotedDesk(desk) + " WHERE [SELECTED] <> 0"); });
}

void leaveOnlySelected(int desk) {
    changeDesk([&](auto& db) {
        db.execute("DELETE FROM " + quotedDesk(desk) + " WHERE [SELECTED] = 0");
        if (desk <= recentTray)
            db.execute("UPDATE " + quotedDesk(desk) + " SET [DISPLAY] = ? WHERE [DISPLAY] = 0", {true});
    });
}

void removeFromDesk(int tray, const QList<DocKey>& documents) {
    if (documents.isEmpty()) return;
    changeDesk([&](auto& db) {
        for (const DocKey& document : documents)
            db.execute("DELETE FROM " + quotedDesk(tray) + ofDocument(document),
                       {document.DWGNO, document.SHEETNO});
    });
}

void removeFromDesk(int desk, const QString& partOrItem) {
    changeDesk([&](auto& db) {
        db.execute(
            "DELETE FROM " + quotedDesk(desk) + (desk == 5 ? " WHERE [ITEM] = ?" : " WHERE [PARTNO] = ?"),
            {partOrItem});
    });
}
