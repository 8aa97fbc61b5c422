#include "program/authority/public_site.h"

#include "foundation/db_access.h"
#include "foundation/rows_of.h"
#include "platform/files/files.h"
#include "register/read.h"

namespace authority {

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
