#include "submissions/publish_tables.h"

#include <QMultiHash>

#include "config/condition.h"
#include "foundation/db_access.h"
#include "foundation/read_together.h"
#include "foundation/rows_of.h"
#include "register/read.h"

namespace {

using database::Type;

const QString tagTable = QStringLiteral("PublishTag"), publishedTable = QStringLiteral("PublishOn"),
              takenOffTable = QStringLiteral("PublishOff"), insteadTable = QStringLiteral("PublishInstead");

bool isThere(const QString& name) {
    const BorrowedTable table(name, "CRVDB");
    return table->catalogue().table(table.name()).has_value();
}

bool hasRow(const BorrowedTable& table, const DocKey& document) {
    return table->read("SELECT 1 FROM " + table.quoted() + whereDocument, keyValues(document)).next();
}

void createTable(const QString& name, const QList<database::Column>& further = {}) {
    const QList<database::Column> key = {
        {"DWGNO", Type::Text, 30}, {"SHEETNO", Type::Text, 4}, {"DBSOURCE", Type::Text, 30}};
    const BorrowedTable table(name, "CRVDB");
    table->catalogue().createTable(table.name(), key + further);
}

void setRow(const QString& name, const DocKey& document, bool isThere) {
    const BorrowedTable table(name, "CRVDB");
    if (!table->catalogue().table(table.name())) createTable(name);
    if (!isThere)
        table->execute("DELETE FROM " + table.quoted() + whereDocument, keyValues(document));
    else if (!hasRow(table, document))
        table->execute("INSERT INTO " + table.quoted() + " ([DWGNO],[SHEETNO],[DBSOURCE]) VALUES (?,?,?)",
                       keyValues(document));
}

}  // namespace

database::Values keyValues(const DocKey& document) {
    return {document.DWGNO, document.SHEETNO, document.DBSOURCE};
}

void CreatePublishTagTable(const QString& name) {
    createTable(name);
}

void CreatePublishRequestTable(const QString& name) {
    createTable(name, {{"SUBID", Type::Text, 30},
                       {"BOID", Type::Text, 30},
                       {"COMMENT", Type::Text, 30},
                       {"PUB_BY", Type::Text, 30},
                       {"PUB_DATE", Type::Date},
                       {"FAILED", Type::Boolean},
                       {"UNPUB", Type::Boolean}});
}

void subSetPublishTag(const DocKey& document, bool publishable) {
    // Nor is it published because that was asked for before. The mark goes last: until it has, everybody sees
    // that there is something left to do.
    if (!publishable) (void)takeBackRequest(document);
    setRow(tagTable, document, publishable);
}

bool takeBackRequest(const DocKey& document) {
    const BorrowedTable requests(publishRequests, "CRVDB");
    if (!requests->catalogue().table(requests.name())) return false;
    const QString which = whereDocument + " AND [UNPUB] = 0";
    if (!replacesWithdrawal(document))
        return requests->execute("DELETE FROM " + requests.quoted() + which, keyValues(document)) > 0;
    const bool waited =
        requests->execute("UPDATE " + requests.quoted() + " SET [UNPUB] = ?, [FAILED] = ?" + which,
                          database::Values{true, false} + keyValues(document)) > 0;
    if (waited) setPublished(document, false);
    setReplacesWithdrawal(document, false);
    return waited;
}

bool replacesWithdrawal(const DocKey& document) {
    return isThere(insteadTable) && hasRow(BorrowedTable(insteadTable, "CRVDB"), document);
}

void setReplacesWithdrawal(const DocKey& document, bool replaces) {
    if (replaces || isThere(insteadTable)) setRow(insteadTable, document, replaces);
}

bool fnIsDocPublishable(const DocKey& document) {
    return hasRow(BorrowedTable(tagTable, "CRVDB"), document);
}

QList<bool> arePublishable(const QList<DocKey>& documents) {
    QList<bool> marks;
    for (const OnWebSite& one : onWebSite(documents)) marks.append(one.publishable);
    return marks;
}

QList<OnWebSite> onWebSite(const QList<DocKey>& documents) {
    constexpr qsizetype atOnce = 500;
    const bool hasRequests = isThere(publishRequests), hasPublished = isThere(publishedTable);
    QMultiHash<std::pair<QString, QString>, OnWebSite*> sites;
    QStringList numbers;
    QList<OnWebSite> all(documents.size());
    for (qsizetype at = 0; at < documents.size(); ++at) {
        const DocKey& one = documents[at];
        sites.insert({matchKey(one.DWGNO, one.SHEETNO), matchKey(one.DBSOURCE)}, &all[at]);
        numbers.append(one.DWGNO);
    }
    numbers.removeDuplicates();
    for (qsizetype from = 0; from < numbers.size(); from += atOnce) {
        const Condition some = columnIsOneOf("DWGNO", numbers.mid(from, atOnce));
        const auto ask = [&](const QString& table, const QString& further = {}) {
            return TableQuestion{table, "CRVDB", "[DWGNO],[SHEETNO],[DBSOURCE]", some.text + further,
                                 some.values};
        };
        QList<TableQuestion> questions{ask(tagTable)};
        if (hasRequests)
            questions += {ask(publishRequests, " AND [FAILED] <> 0 AND [UNPUB] = 0"),
                          ask(publishRequests, " AND [FAILED] <> 0 AND [UNPUB] <> 0")};
        const qsizetype published = hasPublished ? questions.size() : -1;
        if (hasPublished) questions += ask(publishedTable);
        readTogether(questions, [&](qsizetype question, const database::Reader& row) {
            const auto [begin, end] =
                sites.equal_range({matchKey(row.text(0), row.text(1)), matchKey(row.text(2))});
            for (auto site = begin; site != end; ++site)
                if (question == 0)
                    (*site)->publishable = (*site)->mayBePublic = true;
                else if (question == published)
                    (*site)->mayBePublic = true;
                else if (question == 1)
                    (*site)->failure = "The submission server could not publish this document !!";
                else
                    **site = {(*site)->publishable, true,
                              "The submission server could not take this document off the web site !!"};
        });
    }
    return all;
}

void setPublished(const DocKey& document, bool isOn) {
    setRow(publishedTable, document, isOn);
}

bool wasPublished(const DocKey& document) {
    return isThere(publishedTable) && hasRow(BorrowedTable(publishedTable, "CRVDB"), document);
}

void setTakenOff(const DocKey& document, bool isOff) {
    setRow(takenOffTable, document, isOff);
}

QSet<QString> takenOff(const QStringList& numbers) {
    QSet<QString> found;
    const BorrowedTable table(takenOffTable, "CRVDB");
    if (table->catalogue().table(table.name()))
        rowsOf(table, "[DWGNO],[SHEETNO]", "DWGNO", numbers,
               [&](const database::Reader& row) { found += matchKey(row.text(0), row.text(1)); });
    return found;
}
