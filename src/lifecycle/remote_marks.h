#pragma once

#include "register/remote.h"

/// For a new record made from one that is copied out: it isn't out itself, and no return would clear its
/// marks. On the portable data set it stays in its original's session, and so comes back with it.
inline void clearCopiedOutMarks(DocRecord& made) {
    if (!values::same(fnSafeTrim(made.ONLINE), u"REMOTE") ||
        made.LOCATION.startsWith(remoteLocation, Qt::CaseInsensitive))
        return;
    made.ONLINE = made.LOCATION = "ONLINE";
    made.LOCATIONNOTE = "n/a";
}
