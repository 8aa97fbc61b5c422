#include "transmittals/remote/stayed_copies.h"

#include "foundation/report.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/remote.h"
#include "register/save.h"
#include "transmittals/remote/run.h"
#include "viewer/file_settings.h"

namespace remote {

WentOut& StayedCopies::returned(const QString& session) {
    return m_returned.try_emplace(session, returnedCopies(session)).first->second;
}

void StayedCopies::add(const DocKey& document, const QString& session) {
    auto copy = m_portable.read(document);
    if (!copy) return;
    if (const QString before = sessionOfReturned(*copy); !before.isEmpty()) returned(before).forget(document);
    copy->LOCATION = "ONLINE";
    copy->LOCATIONNOTE = broughtBack + session;
    database::Connection& there = m_portable[document.DBSOURCE];
    database::Transaction whole(there);
    if (const SaveResult saved = fnRW_WriteToMain(*copy, SaveMode::Old, there); !saved)
        throw Failure(saved.error);
    whole.commit();
    quietly([&] {
        WentOut& files = returned(session);
        files.forget(document);
        files.add(document, filesOf(*readCopy(m_portable, document)));
    });
}

bool StayedCopies::isAsReturned(const DocRecord& copy, const QString& file) {
    const QString session = sessionOfReturned(copy);
    return !session.isEmpty() && returned(session).isAsSent(GetDocKey(copy), file);
}

/// Their times and sizes spare reading all files. One that was received there has its sender's time.
bool StayedCopies::hasChanged(const DocRecord& copy) {
    const WentOut& last = returned(sessionOfReturned(copy));
    if (!last.has(GetDocKey(copy))) return false;
    const QDateTime begun = last.begun();
    return std::ranges::any_of(filesOf(copy, files::Look::AsKnown), [&](const QString& file) {
        const bool mayBeAnother =
            !begun.isValid() || files::modified(file) > begun || last.hasOtherSize(GetDocKey(copy), file);
        return mayBeAnother && !isViewerSettings(file) && !isAsReturned(copy, file);
    });
}

QStringList StayedCopies::changed() {
    QStringList names;
    for (const char* source : {"MAIN", "SCAN"}) {
        if (!m_portable.fnRW_ConnectPortable(source)) continue;
        database::Connection& there = m_portable[source];
        const BorrowedTable documents = portableTable("NEWMAIN", source, there);
        auto row = documents->read(
            "SELECT * FROM " + documents.quoted() + " WHERE [LOCATIONNOTE] LIKE ? ORDER BY [DWGNO],[SHEETNO]",
            {broughtBack + '%'});
        while (row.next())
            if (const DocRecord copy = documentOf(row, source);
                !sessionOfReturned(copy).isEmpty() && hasChanged(copy))
                names.append(sheetName(copy));
    }
    return names;
}

}  // namespace remote
