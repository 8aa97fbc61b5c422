#include "detail/history_list.h"

#include <QTime>

#include "detail/shown_date.h"
#include "docfiles/numbers.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "parts/lists.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "register/read.h"
#include "startup/access_rights.h"

namespace {

/// Empty when the document has none.
QString historyFileOf(const DocRecord& document) {
    const QString description = fnSafeTrim(document.FILEDESC);
    if (description.size() < 2) return {};
    const QString path = description.chopped(2) + ".HST";
    // That of another document has come with it, perhaps from outside.
    const auto isThere = [&](const QString& file) {
        return files::exists(file) && !isNamedByAnother(document, RemoveExtension(file));
    };
    if (isThere(path)) return path;
    const PathParts parts = SplitPath(path);
    const QString shorter = parts.folder + parts.file.mid(1);
    return parts.file.startsWith('D') && isThere(shorter) ? shorter : QString();
}

QString shownTime(const QString& stored) {
    for (const char* pattern : {"h:m:s", "h:m"})
        if (const QTime time = QTime::fromString(stored, pattern); time.isValid())
            return time.toString("hh:mm:ss");
    return stored;
}

}  // namespace

QList<QStringList> LoadIssueHistory(const DocRecord& document) {
    const DocKey key = GetDocKey(document);
    QList<HistoryItem> items = historyOf(key, document.DRAWINGREGISTER);
    if (items.isEmpty() && ImportHistoryFile(document)) items = historyOf(key, document.DRAWINGREGISTER);
    QList<QStringList> rows;
    for (const HistoryItem& item : items)
        rows.append({item.Revfrom, item.Revto, item.Revby, shownDate(item.revDate), item.WfId, item.reason});
    return rows;
}

QList<QStringList> LoadDevHistory(const DocKey& document) {
    const BorrowedTable history("DEVHISTORY", document.DBSOURCE);
    auto row = history->read("SELECT [REVFROM],[REVBY],[REVDATE],[REVTIME],[REASON] FROM " +
                                 history.quoted() + " WHERE [DWGNO] = ? AND [SHEETNO] = ? ORDER BY [REVFROM]",
                             {document.DWGNO, document.SHEETNO});
    QList<QStringList> rows;
    while (row.next()) {
        QString revision = row.text(0).trimmed();
        if (revision.size() > 1 && revision.startsWith('0')) revision.remove(0, 1);
        rows.append({revision, row.text(1).trimmed(), shownDate(row.text(2)),
                     shownTime(row.text(3).trimmed()), row.text(4).trimmed()});
    }
    // They are stored as texts, of which "10" comes before "2".
    std::ranges::stable_sort(rows, labelComesBefore, [](const QStringList& one) { return one[0]; });
    return rows;
}

bool ImportHistoryFile(const DocRecord& document) {
    QStringList lines;
    quietly([&] {
        if (const QString path = historyFileOf(document); !path.isEmpty()) lines = files::readLines(path);
    });
    const DocKey key{document.DWGNO.trimmed(), document.SHEETNO.trimmed(), "MAIN"};
    // The file may have come with a document from outside. No history is as long as that.
    constexpr qsizetype step = 5, mostSteps = 1000;
    if (lines.size() > step * mostSteps) return false;
    qsizetype at = 0;
    for (; at + step <= lines.size(); at += step)
        if (!AddHistoryItem(
                key, {lines[at], lines[at + 1].trimmed(), lines[at + 2], lines[at + 3], lines[at + 4]}))
            break;
    return at > 0;
}

void saveIssueHistory(const DocKey& document, const QList<QStringList>& rows) {
    if (glb_strUserName.trimmed() != builtInManager) return;
    if (!ask::confirmed("Save History", ask::Icon::Question, "Confirm Save")) return;
    bool all = true;
    for (const QStringList& row : rows)
        if (!row[0].trimmed().isEmpty())
            all &= AddHistoryItem(document, {row[0], row[1], row[3], row[2], row[5], row[4]});
    if (all) ask::message("History Saved", ask::Icon::Information, "Confirmation");
}
