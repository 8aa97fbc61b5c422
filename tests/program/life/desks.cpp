// What people keep at hand: the tray of a job, and the folders of the register trees.

#include "config/state.h"
#include "desktop/desk_documents.h"
#include "desktop/search/register_tree.h"
#include "desktop/tray_loader.h"
#include "program/life/deeds.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/state.h"
#include "register/trays.h"

namespace life {

namespace {

/// Some of them are ticked, to be sent or printed together.
Outcome putOnTray(Step& step) {
    const auto document = step.pickAny();
    if (!document) return Outcome::NotOffered;
    const bool ticked = step.chance.oneIn(2);
    step.ticks = true;
    step.say("puts " + named(*document) + " on the tray" + (ticked ? " and ticks it" : ""));
    glb_IntCurrentDesktop = jobTray;
    const auto [number, sheet, source] = GetDocKey(*document);
    if (!AddToDeskTable({.DWGNO = number, .SHEETNO = sheet, .DBSOURCE = source}, deskTable(jobTray)))
        return Outcome::Refused;
    if (ticked) SaveDeskDocMark(GetDocKey(*document), true);
    return Outcome::Done;
}

Outcome lookAtTray(Step& step) {
    if (step.before.tray.isEmpty()) return Outcome::NotOffered;
    step.say("looks at the tray");
    glb_IntCurrentDesktop = jobTray;
    const DeskColumns columns = LoadTitleGridKeys("DRAW", "DRAWING");
    return outcomeOf(LoadDesktop(jobTray, columns, Outlines(), {}, [](const QList<TrayRow>&) {}));
}

Outcome fileInTree(Step& step) {
    const auto document = step.pickAny([](const DocRecord& one) { return isInRegister(one, u"MAIN"); });
    if (!document) return Outcome::NotOffered;
    step.changesLinks = true;
    const QString folder =
        step.words(QString("Phase %1").arg(1 + step.chance.below(3))).left(50);  // as trees hold it
    step.say("files " + named(*document) + " in the tree under " + folder);
    const bool isThere = !stillThere({GetDocKey(*document)}).isEmpty();
    if (isThere) fileInFolder({GetDocKey(*document)}, folder);
    return outcomeOf(isThere);
}

}  // namespace

QList<Deed> deedsOnDesks() {
    return {{"put on a tray", 4, putOnTray},
            {"look at a tray", 4, lookAtTray},
            {"file in a tree", 3, fileInTree}};
}

}  // namespace life
