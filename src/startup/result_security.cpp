#include "startup/result_security.h"

#include <QElapsedTimer>
#include <QHash>
#include <QSet>
#include <span>

#include "config/state.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/remote.h"
#include "startup/access_rights.h"

namespace {

struct Found {
    qint64 row = 0;
    DocKey document;
    QString project;
    int code = access_code::read;
    bool stays = false;
};
using Some = std::span<Found>;

/// Looks some of the documents up in a register. Those that it has get its name and their project, where
/// these are missing.
template <typename Wanted>
void lookUp(Some documents, const QString& source, Wanted wanted) {
    QStringList numbers;
    for (const Found& found : documents)
        if (wanted(found)) numbers.append(found.document.DWGNO);
    if (numbers.isEmpty()) return;

    QHash<QString, QString> projects;
    rowsOf(
        BorrowedTable("NEWMAIN", source), "[DWGNO],[SHEETNO],[PROJECT]", "DWGNO", numbers,
        [&](const auto& row) { projects.insert(matchKey(row.text(0), row.text(1)), row.text(2).trimmed()); });
    for (Found& found : documents) {
        if (!wanted(found)) continue;
        const auto project = projects.constFind(matchKey(found.document.DWGNO, found.document.SHEETNO));
        if (project == projects.constEnd()) continue;
        if (found.document.DBSOURCE.isEmpty()) found.document.DBSOURCE = source;
        if (found.project.isEmpty()) found.project = *project;
    }
}

void complete(Some documents) {
    for (const QString source : {"MAIN", "ARCH", "SCAN"}) {
        lookUp(documents, source, [](const Found& found) { return found.document.DBSOURCE.isEmpty(); });
        lookUp(documents, source, [&](const Found& found) {
            return found.project.isEmpty() && found.document.DBSOURCE == source;
        });
    }
    // Some documents of the main register took their project with them into the archive.
    lookUp(documents, "ARCH",
           [](const Found& found) { return found.project.isEmpty() && found.document.DBSOURCE == "MAIN"; });
}

/// Needs register and project. A document that is in no register can only be looked at.
void judge(Some documents) {
    QList<ProjectSheet> sheets;
    sheets.reserve(qsizetype(documents.size()));
    for (const Found& found : documents)
        sheets.append({found.document.DWGNO, found.document.SHEETNO, found.project});
    const QList<TrusteeRights> rights = GetDocRights(sheets, glb_strUserName.trimmed());

    for (size_t i = 0; i < documents.size(); ++i) {
        const TrusteeRights& his = rights[qsizetype(i)];
        const QString& source = documents[i].document.DBSOURCE;
        documents[i].stays = his.Exist;
        documents[i].code = source == "ARCH"                                    ? access_code::archived
                            : source == "SCAN"                                  ? access_code::scanned
                            : source == "MAIN" && his.Edit && glb_blnSecEditDoc ? access_code::write
                                                                                : access_code::read;
    }
}

/// Who sees issued documents only doesn't find any others either. One that has left its register, as the
/// drawings of an old transmittal have, isn't among them.
void hideUnissued(Some documents) {
    if (!glb_blnSecIssuedDocOnly) return;
    for (const QString source : {"MAIN", "ARCH", "SCAN"}) {
        QStringList numbers;
        for (const Found& found : documents)
            if (found.document.DBSOURCE == source) numbers.append(found.document.DWGNO);
        if (numbers.isEmpty()) continue;
        QSet<QString> unissued;
        rowsOf(BorrowedTable("NEWMAIN", source), "[DWGNO],[SHEETNO],[ISSUE]", "DWGNO", numbers,
               [&](const auto& row) {
                   if (!maySeeStatus(row.text(2))) unissued.insert(matchKey(row.text(0), row.text(1)));
               });
        for (Found& found : documents)
            if (found.document.DBSOURCE == source)
                found.stays &= !unissued.contains(matchKey(found.document.DWGNO, found.document.SHEETNO));
    }
}

/// What keeps a document of the main register from being edited, whoever asks.
std::optional<int> hindrance(const DocRecord& document) {
    const QString place = fnSafeTrim(document.ONLINE), use = fnSafeTrim(document.USE);
    // A copy on the portable data set is marked like the document that is out, but its file is at hand.
    const bool atHand =
        place.isEmpty() || place.contains("ONLINE", Qt::CaseInsensitive) ||
        (place == u"REMOTE" && (!isCopiedOut(document) || document.LOCATION.startsWith(remoteLocation)));
    if (!atHand) return access_code::offline;
    if (use.isEmpty() || use.startsWith("NO", Qt::CaseInsensitive)) return {};
    return use == "BY " + glb_strUserName.trimmed() ? access_code::inUseByUser : access_code::inUse;
}

/// What the desktop shows of a pass over a number of rows.
class Progress {
public:
    explicit Progress(qsizetype rows) : m_step(100.0 / double(rows + 2)) {
        m_sinceEvents.start();
        if (rows > 0) showStatus("Checking Security");
        endProgress();
    }
    ~Progress() {
        endProgress();
        showStatus({});
    }
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;

    void next() {
        m_done += m_step;
        if (!provided<StatusLine>() || m_sinceEvents.elapsed() < betweenEvents) return;
        showProgress(int(m_done));
        waits::yield();
        m_sinceEvents.start();
    }

private:
    static constexpr int betweenEvents = 50;  ///< milliseconds: painting is not to take longer than checking

    double m_step, m_done = 0;
    QElapsedTimer m_sinceEvents;
};

/// The rows of a list, each document once: rows that repeat the one before them are handed over as such.
QList<Found> readFound(const QString& table, QList<qint64>& repeated) {
    auto row = desktopDb().read("SELECT rowid,[DWGNO],[SHEETNO],[DBSOURCE],[PROJECT] FROM " + table +
                                " ORDER BY [DWGNO],[SHEETNO],rowid");
    QList<Found> all;
    DocKey last;
    while (row.next()) {
        const DocKey document{row.text(1).trimmed(), row.text(2).trimmed(), row.text(3).trimmed()};
        if (document.DWGNO == last.DWGNO && document.SHEETNO == last.SHEETNO) {
            repeated.append(row.integer(0));
            continue;
        }
        all.append({row.integer(0), document, row.text(4).trimmed()});
        last = document;
    }
    return all;
}

}  // namespace

int CheckResultSecurity(const QString& table) {
    constexpr size_t atOnce = 1000;
    const waits::Busy busy;
    const QString name = database::Connection::quoted(table);
    QList<qint64> gone;
    QList<Found> all = readFound(name, gone);

    {
        Progress progress(all.size());
        for (Some rest(all); !rest.empty(); rest = rest.subspan(std::min(atOnce, rest.size()))) {
            const Some some = rest.first(std::min(atOnce, rest.size()));
            complete(some);
            judge(some);
            hideUnissued(some);
            for (size_t i = 0; i < some.size(); ++i) progress.next();
        }
    }

    database::Connection& desk = desktopDb();
    database::Transaction change(desk);
    int staying = 0;
    for (const Found& found : all) {
        if (!found.stays) {
            gone.append(found.row);
            continue;
        }
        ++staying;
        desk.execute("UPDATE " + name + " SET [DBSOURCE] = ?, [PROJECT] = ?, [ACCESS] = ? WHERE rowid = ?",
                     {found.document.DBSOURCE, found.project, found.code, found.row});
    }
    for (const qint64 row : gone) desk.execute("DELETE FROM " + name + " WHERE rowid = ?", {row});
    change.commit();
    return staying;
}

QList<bool> mayKnowOf(const QList<DocKey>& documents) {
    QList<Found> all;
    all.reserve(documents.size());
    for (const DocKey& document : documents) all.append({0, document, {}});
    // Otherwise neither project nor register counts.
    if (glb_ServerSettings.ProjectSecurity || glb_blnSecIssuedDocOnly) complete(all);
    judge(all);
    hideUnissued(all);
    QList<bool> known;
    known.reserve(all.size());
    for (const Found& found : all) known.append(found.stays);
    return known;
}

QList<DocKey> onlyKnown(const QList<DocKey>& documents) {
    const QList<bool> known = mayKnowOf(documents);
    QList<DocKey> kept;
    for (qsizetype at = 0; at < documents.size(); ++at)
        if (known[at]) kept.append(documents[at]);
    return kept;
}

QList<std::optional<int>> accessCodes(const QList<const DocRecord*>& documents) {
    QList<Found> all;
    all.reserve(documents.size());
    for (const DocRecord* document : documents)
        all.append({0,
                    {document->DWGNO.trimmed(), document->SHEETNO.trimmed(), registerKey(document->DBSOURCE)},
                    document->PROJECT.trimmed()});
    // Their registers are known; projects count only where they have trustees.
    if (glb_ServerSettings.ProjectSecurity) complete(all);
    judge(all);

    QList<std::optional<int>> codes(all.size());
    for (qsizetype i = 0; i < all.size(); ++i) {
        if (!all[i].stays) continue;
        const auto held = all[i].document.DBSOURCE == "MAIN" ? hindrance(*documents[i]) : std::nullopt;
        codes[i] = held.value_or(all[i].code);
    }
    return codes;
}

bool mayStillBe(int accessCode, const DocRecord& document) {
    if (registerKey(document.DBSOURCE) != u"MAIN") return true;
    if (const auto held = hindrance(document)) return accessCode == *held;
    return accessCode == access_code::read || accessCode == access_code::write;
}
