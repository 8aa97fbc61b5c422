#include "program/authority/papers.h"

#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "register/document_state.h"
#include "register/read.h"
#include "submissions/publishing.h"

namespace authority {

Paper Paper::read(const QByteArray& file) {
    const QStringList parts = QString::fromUtf8(file).trimmed().split('|');
    return parts.size() == 3 ? Paper{parts[0], parts[1], parts[2].toInt()} : Paper();
}

QString Paper::text() const {
    return application + '|' + name + '|' + QString::number(revision);
}

DocKey Document::key() const {
    return GetDocKey(record);
}

bool Document::isArchived() const {
    return isInRegister(record, u"ARCH");
}

bool Document::isDraft() const {
    return isUnderChange(record);
}

QList<Document> registered() {
    QList<Document> found;
    for (const char* source : {"MAIN", "ARCH"}) {
        const BorrowedTable table("NEWMAIN", source);
        for (auto row = table->read("SELECT * FROM " + table.quoted()); row.next();) {
            const DocRecord record = documentOf(row, source);
            const bool isThere = files::exists(record.DWGFILE);
            found += {record, isThere ? Paper::read(files::read(record.DWGFILE)) : Paper()};
        }
    }
    QMap<QString, int> latest;
    for (const Document& one : std::as_const(found))
        if (int& revision = latest[one.paper.drawing()]; !one.isDraft())
            revision = std::max(revision, one.paper.revision);
    for (Document& one : found) one.isReplaced = one.paper.revision < latest[one.paper.drawing()];
    return found;
}

QString shownUnder(const Paper& paper, const QString& reference) {
    return paper.text() + " under " + reference;
}

QMap<PublicSite::Page, QString> PublicSite::updated() const {
    QMap<Page, QString> pages = m_pages;
    const BorrowedTable requests("PublishRequest", "MAIN");
    auto row = requests->read("SELECT [DWGNO],[SHEETNO],[DBSOURCE],[BOID],[UNPUB] FROM " + requests.quoted());
    while (row.next()) {
        const Page page{matchKey(row.text(0), row.text(1)), row.text(3)};
        const auto document = findDocument(row.text(0), row.text(1), row.text(2));
        if (row.boolean(4))
            pages.remove(page);
        else if (document && files::exists(document->DWGFILE))
            pages[page] = shownUnder(Paper::read(files::read(document->DWGFILE)), row.text(3));
    }
    return pages;
}

QSet<QString> PublicSite::shown() const {
    return {m_pages.begin(), m_pages.end()};
}

QSet<QString> PublicSite::shownTomorrow() const {
    const QMap<Page, QString> pages = updated();
    return {pages.begin(), pages.end()};
}

void PublicSite::update() {
    m_pages = updated();
    const BorrowedTable requests("PublishRequest", "MAIN");
    requests->execute("DELETE FROM " + requests.quoted());
}

}  // namespace authority
