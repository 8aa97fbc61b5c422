#pragma once

#include "foundation/rows_of.h"
#include "lifecycle/import/check.h"
#include "register/revisions.h"
#include "transmittals/inbound/staging.h"

/// What the parts of a delivery's list ask of its rows.

/// The comment on a row that can be imported.
inline const QString ok = QStringLiteral("Ok");

/// That on a row whose place another file has taken, such as the next month's.
inline const QString isAnotherFile = QStringLiteral(
    "This isn't the file that was received. View it, and tick its row to take it as it is now");

/// Whatever else is said.
[[nodiscard]] inline bool isOk(const ImportFileRecord& entry) {
    return entry.COMMENTS == ok || entry.COMMENTS.startsWith(ok + ". ");
}

/// Alike for the rows of one transmittal that would become the same sheet.
[[nodiscard]] inline QString sheetOf(const ImportFileRecord& entry) {
    return entry.TRANSID + '\n' + matchKey(entry.DWGNO, entry.SHEETNO);
}

/// Nobody wants it: another file of its drawing may take its place.
[[nodiscard]] inline bool isCancelled(const ImportFileRecord& entry) {
    return entry.ACTION == solutions::cancel;
}

/// Alike for all revisions of a drawing.
[[nodiscard]] inline QString numberOf(const ImportFileRecord& entry) {
    return entry.DWGNO.chopped(legendAtEnd(entry.DWGNO, entry.REVD));
}
