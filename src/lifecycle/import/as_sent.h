#pragma once

#include "register/doc_record.h"

/// How senders have named and sorted their files, whatever has become of these here.

/// Empty for what we have made ourselves.
[[nodiscard]] QString oursOnArrival(const DocRecord& existing);
/// As its sender has named the file, whatever revision it has become here.
[[nodiscard]] QString revisionInName(const DocRecord& received);

/// That of "House 1\\PDF\\A-101.PDF" is "House 1".
[[nodiscard]] QString folderOnArrival(const DocRecord& document);
/// Whether that is called "Superseded" or "Old".
[[nodiscard]] bool wasPutAway(const DocRecord& document);
struct Folders {
    QString ours, theirs;
};
/// Those that tell one file from the other: each house may have an "Architect" within.
[[nodiscard]] Folders foldersOf(const DocRecord& existing, const DocRecord& incoming);
/// Each house of a project may have a "Ground floor.pdf". The days, numbers and purposes of deliveries tell
/// nothing, nor do folders without letters.
[[nodiscard]] bool cameFromOthers(const DocRecord& existing, const DocRecord& incoming);
/// The same for folders that are plainly beside each other, as "House 1" and "House 2" are.
[[nodiscard]] bool cameFromOtherParts(const DocRecord& existing, const DocRecord& incoming);
/// Whether both lay in folders of one name, as in "North\\Plans" and "South\\Plans".
[[nodiscard]] bool cameFromNamesake(const DocRecord& existing, const DocRecord& incoming);
