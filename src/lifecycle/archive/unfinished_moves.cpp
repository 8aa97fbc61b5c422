#include "lifecycle/archive/unfinished_moves.h"

#include "config/state.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "foundation/connections.h"
#include "foundation/report.h"
#include "foundation/state.h"
#include "lifecycle/archive/relations.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"

namespace {

const QString beginning = QStringLiteral("ARCHIVING ");

void itemsGoOn(const DocKey& archived, const DocKey& successor) {
    if (!successor.DWGNO.isEmpty()) itemsFollow(archived, successor);
}

/// A main register that was restored alone still has what was archived since: only its row.
bool hasItsFileInArchive(const DocRecord& document, const DocRecord& copy) {
    return isFileMissing(document) && !isFileMissing(copy);
}

void takeBack(const DocKey& key) {
    // Most moves have come to their end.
    const auto copy = singleDatabase() ? std::nullopt : findDocument(key.DWGNO, key.SHEETNO, "ARCH");
    if (!copy) return;
    JointTransaction whole({.before = {"ARCH", "SCAN"}});
    const auto stays = findDocument(key.DWGNO, key.SHEETNO, "MAIN");
    if (!stays || hasItsFileInArchive(*stays, *copy)) return;
    discardUnfinishedMove(*stays);
    linksFollow({key.DWGNO, key.SHEETNO, "ARCH"}, key);
    whole.commit();
}

/// Throws when it can't be done now.
void takeBack(const QString& file) {
    const QStringList lines = files::readLines(file);
    if (lines.size() >= 3) {
        if (!values::same(lines[0], glb_strDataPath.trimmed())) return;  // in another data set
        const DocKey key{lines[1], lines[2], "MAIN"};
        takeBack(key);
        if (!findDocument(key.DWGNO, key.SHEETNO, "MAIN")) itemsGoOn(key, {lines.value(3), lines[2], "MAIN"});
    }
    files::remove(file);
}

}  // namespace

QString discardUnfinishedMove(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    auto copy = findDocument(key.DWGNO, key.SHEETNO, "ARCH");
    if (!copy) return {};
    const bool wasArchived = hasItsFileInArchive(document, *copy);
    // Its title and its markups may have been changed since.
    const bool sameContent =
        isCopyOf(copy->DWGFILE, document.DWGFILE) ||
        (copy->TITLE == document.TITLE &&
         (wasArchived || holdsOnlyCopies(fnSafeTrim(copy->FILEDESC), fnSafeTrim(document.FILEDESC))));
    // A new row gets a word where nobody had said who drew it.
    const bool sameAuthor = copy->DRAWNBY == document.DRAWNBY || fnSafeTrim(document.DRAWNBY).isEmpty();
    require(copy->DATE == document.DATE && copy->ISSDATE == document.ISSDATE && copy->REV == document.REV &&
                sameAuthor && sameContent,
            "The archive already has another document " + sheetName(document));
    require(fnSaveDoc(*copy, SaveMode::Delete));
    QStringList tables = {"HISTORY", "DEVHISTORY", "DISTRIBUTION", "TREEGROUP", "REFERENCE", "FOLDERTBL"};
    if (glb_ServerSettings.PartsEnabled) tables.append("PARTSLISTBL");
    for (const QString& name : std::as_const(tables)) {
        const BorrowedTable table(name, "ARCH");
        const QString prefix = name == u"FOLDERTBL" ? "F" : "";
        table->execute(
            QString("DELETE FROM %1 WHERE [%2DWGNO] = ? AND [%2SHEETNO] = ?").arg(table.quoted(), prefix),
            {key.DWGNO, key.SHEETNO});
    }
    return wasArchived ? fnSafeTrim(copy->FILEDESC) : QString();
}

bool movedOrTakenBack(const DocKey& document, const DocKey& successor, const std::function<bool()>& move) {
    const auto& [number, sheet, source] = document;
    const QString note = localFile(beginning + files::cleanName(number + ' ' + sheet) + ".TXT");
    quietly([&] { files::writeLines(note, {glb_strDataPath.trimmed(), number, sheet, successor.DWGNO}); });
    const bool moved = move();
    if (moved) itemsGoOn(document, successor);
    quietly([&] {
        if (!moved) takeBack(document);
        files::remove(note);
    });
    return moved;
}

void takeBackUnfinishedMoves() {
    for (const QString& name : files::list(glb_strLocalPath.trimmed(), beginning + '*'))
        quietly([&] { takeBack(localFile(name)); });
}
