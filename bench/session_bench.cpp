#include <QFile>

#include "bench.h"
#include "docfiles/local_files.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "platform/files/disk.h"
#include "platform/values/failure.h"
#include "support/edit_sessions.h"

namespace {

void copyAndFlush(const QString& from, const QString& to) {
    QFile source(files::native(from)), copy(files::native(to));
    if (!source.open(QFile::ReadOnly) || !copy.open(QFile::WriteOnly)) throw Failure("Can't copy " + from);
    while (!source.atEnd()) copy.write(source.read(1 << 20));
    disk::flush(copy);
}

}  // namespace

BENCH("Checking 200 MB out and in", 1.5) {
    const TestDataSet data;
    const QString stored = minutes().DWGFILE;
    files::write(stored, QByteArray(200 << 20, 'x'));
    return bench::ratio(
        [] {
            DocRecord document = minutes();
            if (checkOut(document, {.sourceBase = document.FILEDESC, .edits = true}) != CheckedOut::Done ||
                CheckInDoc(ReadSessionRecord().value(), {}) != CheckedIn::Done)
                throw Failure("The session failed");
        },
        [&] {
            copyAndFlush(stored, localFile("BARE.TXT"));
            copyAndFlush(localFile("BARE.TXT"), stored);
            files::remove(localFile("BARE.TXT"));
        },
        3);
}
