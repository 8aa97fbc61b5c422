#include "docfiles/in_use_mark.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/session/edit_session.h"
#include "docfiles/session/session_data_set.h"
#include "foundation/db_access.h"
#include "foundation/report.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/read.h"

namespace {

/// Names the marked document. It outlasts a program that is killed.
QString notePath() {
    return localFile("MARKED.JSN");
}

void writeNote(const DocKey& key, const QString& mark) {
    const QJsonObject note{{"number", key.DWGNO},
                           {"sheet", key.SHEETNO},
                           {"register", key.DBSOURCE},
                           {"mark", mark},
                           {"dataSetPlace", placeOfDataSet()}};
    files::write(notePath(), QJsonDocument(note).toJson());
}

void removeNote() {
    quietly([] { files::remove(notePath()); });
}

DocRecord stored(const ChangeResult& result) {
    if (!result) throw Failure(result.error);
    return result.document;
}

void takeOff(const DocKey& key, const QString& mark) {
    if (const auto now = findDocument(key.DWGNO, key.SHEETNO, key.DBSOURCE); now && now->USE == mark) {
        DocRecord freed = *now;
        freed.USE = "NO";
        stored(changeDocument(*now, freed));
    }
    removeNote();
}

/// What this run could not take off, since the databases had gone in the middle of a command.
struct Left {
    DocKey key;
    QString mark, dataSet;
    bool operator==(const Left&) const = default;
};
QList<Left> left;

Left leftOn(const DocRecord& document) {
    return {GetDocKey(document), document.USE, placeOfDataSet()};
}

}  // namespace

InUseMark::InUseMark(const DocRecord& read, const QStringList& reliedOn) : m_marked(read) {
    m_marked.USE = EditSession::of(read, true).mark();
    quietly([&] { writeNote(GetDocKey(read), m_marked.USE); });
    const database::Doubt doubt;
    const ChangeResult result = changeDocument(read, m_marked, reliedOn + QStringList{"USE", "FILEDESC"});
    if (!result && doubt) left += leftOn(m_marked);
    if (!result && !doubt) removeNote();
    m_marked = stored(result);
}

InUseMark::~InUseMark() {
    if (!m_stored && !quietly([&] { takeOff(GetDocKey(m_marked), m_marked.USE); })) left += leftOn(m_marked);
}

DocRecord InUseMark::store(const std::function<void(DocRecord&)>& change,
                           const std::function<void(const DocRecord&)>& together) {
    const DocRecord now = stored(changeDocument(m_marked, m_marked, {"FILEDESC"}));
    DocRecord wanted = now;
    change(wanted);
    // The files have been changed, so the row follows even if the lock was cleared meanwhile.
    if (now.USE == m_marked.USE) wanted.USE = "NO";
    if (together) {
        const BorrowedTable documents("NEWMAIN", now.DBSOURCE);
        database::Transaction whole(*documents);
        wanted = stored(changeDocument(now, wanted));
        together(wanted);
        whole.commit();
    } else {
        wanted = stored(changeDocument(now, wanted));
    }
    m_stored = true;
    removeNote();
    return wanted;
}

DocRecord withoutLeftMark(const DocRecord& read) {
    if (left.isEmpty()) return read;
    const Left one = leftOn(read);
    if (!left.contains(one)) {
        // It is free; what marks it from now on is another's, or an edit of this person's.
        const auto isSame = [&](const Left& other) {
            return other.key == one.key && other.dataSet == one.dataSet;
        };
        if (left.removeIf(isSame) > 0) removeNote();
        return read;
    }
    if (!quietly([&] { takeOff(one.key, one.mark); })) return read;
    left.removeAll(one);
    return findDocument(read.DWGNO, read.SHEETNO, read.DBSOURCE).value_or(read);
}

void endInterruptedMark() {
    quietly([] {
        if (!files::exists(notePath())) return;
        const QJsonObject note = QJsonDocument::fromJson(files::read(notePath())).object();
        if (values::same(note["dataSetPlace"].toString(), placeOfDataSet()))
            takeOff({note["number"].toString(), note["sheet"].toString(), note["register"].toString()},
                    note["mark"].toString());
    });
}
