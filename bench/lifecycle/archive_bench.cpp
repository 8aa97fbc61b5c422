#include "bench.h"
#include "foundation/db_access.h"
#include "foundation/user.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/joint_transaction.h"
#include "platform/files/files.h"
#include "register/read.h"
#include "support/data_set.h"

namespace {

constexpr int documents = 1000, turns = 1;

QList<DocRecord> fill(const QString& series) {
    const BorrowedTable table("NEWMAIN");
    DocRecord document = *findDocument("BR-300-A", "01", "MAIN");
    const QString folder = *fnGetProjectPath("BRIDGE");
    QList<DocRecord> all;
    database::Transaction whole(*table);
    for (int number = 0; number < documents; ++number) {
        document.DWGNO = document.DRGNO = series + QString::number(number);
        document.FILEDESC = folder + "\\D" + document.DRGNO;
        files::append(document.FILEDESC + document.EXT, QByteArray(20'000, 'x'));
        require(fnSaveDoc(document, SaveMode::New));
        all.append(document);
    }
    whole.commit();
    return all;
}

}  // namespace

BENCH("Archiving 1,000 documents, against moving their files and rows", 2) {
    const TestDataSet data;
    glb_blnSecIssue = true;
    const BorrowedTable keptOpen("NEWMAIN", "ARCH");
    QList<DocRecord> ours = fill("A"), bare = fill("B");
    const auto archive = [&] {
        for (const DocRecord& listed : std::exchange(ours, {}))
            require(archiveInBatch(*findDocument(listed.DWGNO, "01", "MAIN")).done, "Not archived");
    };
    const auto moveDirectly = [&] {
        for (DocRecord& document : std::exchange(bare, {})) {
            files::move(document.FILEDESC + document.EXT,
                        glb_strCentralPath + "\\OLDIDG\\D" + document.DRGNO + document.EXT);
            DocRecord archived = document;
            archived.DBSOURCE = "ARCH";
            require(fnSaveDoc(archived, SaveMode::New));
            require(fnSaveDoc(document, SaveMode::Delete));
        }
    };
    return bench::ratio(archive, moveDirectly, turns);
}
