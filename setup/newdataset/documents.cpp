#include "newdataset/documents.h"

#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"

QString documents::fileName(const DocRecord& document) {
    // The number ends with the revision and a sign before it.
    QString number = document.DWGNO;
    if (number.endsWith(document.REVDESCRIPTION)) number.chop(document.REVDESCRIPTION.size() + 1);
    for (const QChar sign : {'\\', '/', '.', '+'}) number.replace(sign, '-');
    return number + '_' + document.SHEETNO + '_' + document.REVDESCRIPTION;
}

void documents::complete(DocRecord& document, const DataSet& set, const QString& projectFolder) {
    const auto usual = [](QString& member, const QString& value) {
        if (member.isEmpty()) member = value;
    };
    usual(document.DBSOURCE, QStringLiteral("MAIN"));
    document.ARCHIVE = document.DBSOURCE == QLatin1String("ARCH");
    const QString folder = document.ARCHIVE                             ? set.centralPath + "\\OLDIDG"
                           : document.DBSOURCE == QLatin1String("SCAN") ? set.centralPath + "\\Scans"
                                                                        : projectFolder;
    document.DRGNO = fileName(document);
    document.FILEDESC = folder + '\\' + document.DRGNO;
    document.DWGFILE = document.FILEDESC + document.EXT;
    usual(document.USE, QStringLiteral("NO"));
    usual(document.LOCATION, QStringLiteral("ONLINE"));
    usual(document.LOCATIONNOTE, QStringLiteral("n/a"));
    usual(document.ONLINE, QStringLiteral("ONLINE"));
    usual(document.APPROVED, QStringLiteral("NO"));
    usual(document.CHECKED, QStringLiteral("NO"));
    usual(document.DRAWINGREGISTER, QStringLiteral("GENERAL"));
    usual(document.ISSUEBY, QStringLiteral("Not Issued"));
    if (!document.DATE.isValid()) document.DATE = clocks::now();
    if (!document.ISSDATE.isValid()) document.ISSDATE = values::unsetDate();
}

void documents::insert(Databases& databases, const DocRecord& document) {
    static const QStringList columns = [] {
        QStringList names;
        for (const DocField& field : docFields()) names.append(field.name.toString());
        return names;
    }();
    database::Values values;
    for (const DocField& field : docFields()) values.append(field.value(document));
    const QString alias =
        document.DBSOURCE == QLatin1String("MAIN") ? QStringLiteral("CRVDB") : document.DBSOURCE + "DB";
    databases.insert(alias, "NEWMAIN", columns, values);
}
