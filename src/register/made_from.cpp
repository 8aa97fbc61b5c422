#include "register/made_from.h"

#include <QRandomGenerator>
#include <limits>

#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/values/values.h"
#include "register/doc_fields.h"
#include "register/document_state.h"
#include "register/remote.h"

namespace {

using Text = QString DocRecord::*;

enum Fate { Kept, New };

struct Member {
    QStringView name;
    Fate revision, sheet, received;
};

/// Every member of a DocRecord has its line: who adds one to the register decides it here.
constexpr Member members[] = {
    // What names it, which the caller changes.
    {u"DWGNO", Kept, Kept, Kept},
    {u"SHEETNO", Kept, Kept, Kept},
    {u"REV", Kept, New, Kept},
    {u"REVDESCRIPTION", Kept, Kept, Kept},
    {u"DBSOURCE", New, New, New},
    {u"ARCHIVE", New, New, New},
    {u"TMPOS", New, New, New},
    // What describes it.
    {u"UI", New, New, New},
    {u"TITLE", Kept, Kept, Kept},
    {u"PARTNO", Kept, Kept, Kept},
    {u"NOTES", Kept, Kept, Kept},
    {u"DRAWINGREGISTER", Kept, Kept, Kept},
    {u"DATE", Kept, New, Kept},
    {u"PROJECT", Kept, Kept, Kept},
    {u"DRAWNBY", Kept, New, Kept},
    {u"CUSTOMER", Kept, Kept, Kept},
    {u"DRGTYPE", Kept, Kept, Kept},
    {u"DSIZE", Kept, Kept, Kept},
    {u"MOD1", Kept, Kept, New},
    {u"NOSHEET", Kept, Kept, Kept},
    {u"SCALE", Kept, Kept, Kept},
    {u"TIMETAKEN", Kept, New, Kept},
    {u"VMUSER1", Kept, Kept, Kept},
    {u"VMUSER2", Kept, Kept, Kept},
    {u"VMUSER3", Kept, Kept, Kept},
    {u"VMUSER4", Kept, Kept, Kept},
    {u"VMUSER5", Kept, Kept, Kept},
    {u"VMUSER6", Kept, Kept, Kept},
    {u"VMUSER7", Kept, Kept, Kept},
    {u"VMUSER8", Kept, Kept, Kept},
    {u"VMUSER9", Kept, Kept, Kept},
    {u"VMUSER10", Kept, Kept, Kept},
    {u"VOLUME", Kept, Kept, New},
    {u"CHECKED", Kept, New, New},
    // Its own file, which it doesn't have yet.
    {u"DRGNO", New, New, Kept},
    {u"FILEDESC", New, New, New},
    {u"EXT", Kept, Kept, Kept},
    {u"APP", Kept, Kept, Kept},
    {u"SEEDFILE", Kept, Kept, Kept},
    {u"ONLINE", New, New, New},
    {u"LOCATION", New, New, New},
    {u"LOCATIONNOTE", New, New, New},
    // What people have done with the original, and not with this one.
    {u"USE", New, New, New},
    {u"ISSUE", New, New, Kept},
    {u"ISSUEBY", New, New, Kept},
    {u"ISSDATE", New, New, Kept},
    {u"APPROVED", New, New, New},
    {u"IREV", New, New, Kept},
    {u"ACTIVEWFID", New, New, New},
};

const DocRecord& blank() {
    static const DocRecord record{.USE = "NO",
                                  .ISSUE = "REGISTERED",
                                  .REV = 1,
                                  .ISSDATE = values::unsetDate(),
                                  .ISSUEBY = "NOT ISSUED",
                                  .LOCATION = "ONLINE",
                                  .LOCATIONNOTE = "n/a",
                                  .ONLINE = "ONLINE",
                                  .DBSOURCE = "MAIN"};
    return record;
}

Fate fateOf(QStringView name, MadeAs how) {
    const auto member = std::ranges::find(members, name, &Member::name);
    if (member == std::end(members)) throw Failure("Nothing says what becomes of " + name.toString());
    return how == MadeAs::Revision ? member->revision
           : how == MadeAs::Sheet  ? member->sheet
                                   : member->received;
}

}  // namespace

DocRecord madeFrom(const DocRecord& original, MadeAs how) {
    DocRecord made = original;
    for (const DocField& field : docFields())
        if (fateOf(field.name, how) == New) field.set(made, field.value(blank()));
    made.DWGFILE.clear();
    if (how == MadeAs::Received) {
        made.ISSUE = statusOnArrival(original.ISSUE);
        return made;
    }
    if (how == MadeAs::Sheet) {
        made.DRAWNBY = glb_strUserName.trimmed();
        made.DATE = clocks::now();
    }
    // An approval that was applied for names the next revision, and is given when that is issued.
    if (how == MadeAs::Revision && original.APPROVED.contains(']')) made.APPROVED = original.APPROVED;
    // On the portable data set it stays in its original's session, and so comes back with it.
    if (original.LOCATION.startsWith(remoteLocation, Qt::CaseInsensitive))
        for (const Text place : {&DocRecord::ONLINE, &DocRecord::LOCATION, &DocRecord::LOCATIONNOTE})
            made.*place = original.*place;
    return made;
}

void markAsNew(DocRecord& made) {
    made.UI = qint16(QRandomGenerator::global()->bounded(1, std::numeric_limits<qint16>::max()));
}

QString statusOnArrival(const QString& elsewhere) {
    constexpr Statuses unfinished = Status::InWorkflow | Status::Rejected | Status::ReleasedForChange |
                                    Status::ReadyForReissue | Status::Archived;
    const Status status = statusOf(elsewhere);
    if (status == Status::IssuedUnderChange) return "ISSUED";
    return unfinished.testFlag(status) ? "REGISTERED" : elsewhere;
}
