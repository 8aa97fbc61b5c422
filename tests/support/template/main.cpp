#include <QCoreApplication>
#include <QDir>
#include <cstdio>

#include "newdataset/documents.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "register/doc_fields.h"

namespace {

void addDocuments(Databases& databases, const DataSet& set, const rows::Table& table) {
    for (const QStringList& row : table.rows) {
        DocRecord document;
        for (qsizetype n = 0; n < row.size(); ++n) docField(table.columns[n])->set(document, row[n]);
        const QString folder =
            databases.connection("CRVDB")
                .value("SELECT [PATH] FROM [PROJECTBL] WHERE [PROJECT] = ?", {document.PROJECT})
                .toString();
        documents::complete(document, set, folder);
        documents::insert(databases, document);
        files::createFolder(document.DWGFILE.left(document.DWGFILE.lastIndexOf('\\')));
        files::write(document.DWGFILE, document.TITLE.toUtf8());
    }
}

}  // namespace

/// make_test_data_set FOLDER ROWS: a data set on drive C below the folder, filled with the rows.
int main(int argc, char** argv) {
    const QCoreApplication program(argc, argv);
    const QStringList arguments = QCoreApplication::arguments();
    try {
        QDir().mkpath(arguments.at(1));
        qputenv("VELLUMARK_DRIVES", QFile::encodeName(arguments.at(1)));
        const DataSet set = DataSet::in("C:\\Vellumark", "Test");
        createFolders(set);
        Databases databases(set);
        databases.create();
        offerDataSet(databases, set);
        chooseDataSet(set);
        QFile rows(arguments.at(2));
        if (!rows.open(QIODevice::ReadOnly)) throw Failure("There are no rows at " + arguments.at(2));
        for (const rows::Table& table : rows::parse(QString::fromUtf8(rows.readAll()))) {
            if (table.name == QLatin1String("NEWMAIN"))
                addDocuments(databases, set, table);
            else
                databases.insert(table.database, table);
        }
    } catch (const Failure& failure) {
        std::fprintf(stderr, "%s\n", qUtf8Printable(failure.description()));
        return 1;
    }
    return 0;
}
