#include "desktop/search/search.h"

#include <QElapsedTimer>
#include <QHash>

#include "config/state.h"
#include "desktop/state.h"
#include "foundation/db_access.h"
#include "foundation/logs.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/status_line.h"
#include "platform/ask/ask.h"
#include "platform/wait/busy.h"
#include "platform/wait/wait.h"
#include "register/state.h"
#include "register/trays.h"
#include "startup/result_security.h"
#include "startup/state.h"

namespace {

constexpr int betweenEvents = 50;  ///< milliseconds

/// In the order in which they are searched: a document that is in two of them is found in the first.
QStringList registersOf(const QString& scope) {
    static const QHash<QString, QStringList> registers = {{"", {"MAIN"}},
                                                          {"MAIN", {"MAIN"}},
                                                          {"ARCH", {"ARCH"}},
                                                          {"SCAN", {"SCAN"}},
                                                          {"ACTIVE", {"MAIN", "SCAN"}},
                                                          {"MAINARCH", {"MAIN", "ARCH"}},
                                                          {"ARCHSCAN", {"SCAN", "ARCH"}},
                                                          {"ALL", {"MAIN", "SCAN", "ARCH"}}};
    const auto found = registers.constFind(scope);
    if (found == registers.constEnd()) throw Failure("There is no register \"" + scope + '"');
    return *found;
}

void checkColumns(const BorrowedTable& table, const QStringList& columns) {
    for (const QString& column : columns)
        if (!table->catalogue().column(table.name(), column))
            throw Failure("The register has no field \"" + column + '"');
}

QList<FoundDocument> searchRegister(const QString& source, const Condition& wanted) {
    const BorrowedTable table("NEWMAIN", source);
    checkColumns(table, wanted.columns);
    QString statement = "SELECT [DWGNO],[SHEETNO],[PARTNO],[PROJECT] FROM " + table.quoted();
    if (!wanted.isEmpty()) statement += " WHERE " + wanted.text;
    if (glb_blnSQLLog) WriteSQLLog("SQLSearchByADO", statement, source);

    QList<FoundDocument> found;
    QElapsedTimer sinceEvents;
    sinceEvents.start();
    auto row = table->read(statement, wanted.values);
    while (!glbInterrupt && row.next()) {
        const QString number = row.text(0).trimmed();
        if (!number.isEmpty())
            found.append(
                {{number, row.text(1).trimmed(), source}, row.text(2).trimmed(), row.text(3).trimmed()});
        if (sinceEvents.elapsed() < betweenEvents) continue;
        waits::yield();
        sinceEvents.start();
    }
    return found;
}

/// How many of the documents the person wants, when there are more than a list loads without asking.
std::optional<qsizetype> truncated(qsizetype count) {
    const int most = glb_UserDeskSettings.Truncate;
    if (count <= most) return {};
    const QString question = QString(
                                 "Your search would return at least %1 documents.\r\n(NB:may be many "
                                 "more)\r\nWould you like to truncate this to %2")
                                 .arg(count)
                                 .arg(most);
    return ask::confirmed(question, ask::Icon::Information, "Search Results High", 2) ? most : count;
}

void stage(const QList<FoundDocument>& documents) {
    database::Transaction whole(desktopDb());
    EmptyDeskTable("TempDesktop");
    QSet<QString> staged;
    for (const FoundDocument& found : documents) {
        const DocKey& document = found.document;
        const QString key = matchKey(document.DWGNO, document.SHEETNO);
        if (staged.contains(key)) continue;
        staged.insert(key);
        desktopDb().execute(
            "INSERT INTO [TempDesktop] "
            "([DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[SELECTED],[DISPLAY],[ACCESS]) "
            "VALUES (?,?,?,?,?,?,?,?)",
            {document.DWGNO, document.SHEETNO, found.PARTNO, document.DBSOURCE, found.PROJECT, false, true,
             -1});
    }
    whole.commit();
}

/// Documents that lie in the tray already stay as they are, with their ticks.
void takeStaged(const QString& tray, bool replace) {
    const auto notIn = [](const QString& table, const QString& other) {
        return " WHERE NOT EXISTS (SELECT 1 FROM " + other + " WHERE " + other + ".[DWGNO] = " + table +
               ".[DWGNO] AND " + other + ".[SHEETNO] = " + table + ".[SHEETNO])";
    };
    database::Transaction whole(desktopDb());
    if (replace) desktopDb().execute("DELETE FROM " + tray + notIn(tray, "[TempDesktop]"));
    const QString columns = "[DWGNO],[SHEETNO],[PARTNO],[DBSOURCE],[PROJECT],[DISPLAY],[ACCESS]";
    desktopDb().execute("INSERT INTO " + tray + " (" + columns + ") SELECT " + columns +
                        " FROM [TempDesktop]" + notIn("[TempDesktop]", tray));
    whole.commit();
}

/// The message line is emptied when a search ends, however it does.
struct Message {
    explicit Message(const QString& text) { showStatus(text); }
    ~Message() { showStatus({}); }
};

}  // namespace

bool ConfirmSearchResults(qsizetype count) {
    if (count > 0)
        return ask::confirmed(
            QString("Vellumark has found Approx..%1 item(s)\r\nto put on your desktop ! Accept ?")
                .arg(count));
    ask::message(
        "Vellumark was unable to find any items\r\nmatching your search criteria ! \r\nThey may already be "
        "on you "
        "desktop list",
        ask::Icon::Information);
    return false;
}

bool takeFound(const QList<FoundDocument>& documents, Accept accept) {
    if (accept == Accept::Ask && !ConfirmSearchResults(documents.size())) return false;
    if (documents.isEmpty()) return false;
    const Message message("Checking File Security");
    stage(documents);
    if (CheckResultSecurity("TempDesktop") == 0) {
        if (accept == Accept::Ask) (void)ConfirmSearchResults(0);
        return false;
    }
    takeStaged('[' + deskTable(glb_IntCurrentDesktop) + ']', glb_UserDeskSettings.ReplaceDesktop);
    return true;
}

bool SQLSearchByADO(const QString& scope, const Condition& wanted) {
    const Message message("Searching for Matching entries");
    glbInterrupt = false;
    QList<FoundDocument> found;
    const bool searched = attempt("The query you tried to perform is Invalid\r\n", [&] {
        const waits::Busy busy;
        for (const QString& source : registersOf(scope)) found += searchRegister(source, wanted);
    });
    if (!searched) return false;
    const auto most = truncated(found.size());
    if (!most) return takeFound(found);
    found.resize(*most);
    return takeFound(found, Accept::Unasked);
}
