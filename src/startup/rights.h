#pragma once

/// What a person may do by himself, whichever document it is about (see foundation/user.h). What the trustees
/// of a document let him do comes on top (startup/access_rights.h), and both are weighed for each operation
/// in startup/operations.h.
struct Rights {
    bool ViewDoc = false, EditDoc = false, CreateDoc = false, CreatePart = false, ViewPart = false;
    bool Release = false, Issue = false, GenRep = false, Del = false, EditDB = false, Super = false;
    bool ViewHist = false, ViewPartL = false, EditPartL = false, ViewDist = false, Timing = false;
    bool Approve = false;

    /// Those of the person who is logged on.
    [[nodiscard]] static Rights ofUser();
};
