#include "program/authority/papers.h"

#include <QFile>

#include "foundation/db_access.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "register/document_state.h"
#include "register/read.h"

namespace authority {

Paper Paper::read(const QByteArray& file) {
    const QStringList parts = QString::fromUtf8(file).trimmed().split('|');
    return parts.size() == 3 ? Paper{parts[0], parts[1], parts[2].toInt()} : Paper();
}

void Paper::write(const QString& path) const {
    files::write(path, text().toUtf8());
    QFile file(files::native(path));
    if (file.open(QIODevice::ReadWrite)) file.setFileTime(clocks::now(), QFile::FileModificationTime);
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

}  // namespace authority
