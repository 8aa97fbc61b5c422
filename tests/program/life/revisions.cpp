// The way of a drawing from one revision in force to the next.

#include <QRegularExpression>

#include "docfiles/local_files.h"
#include "foundation/paths.h"
#include "foundation/user.h"
#include "lifecycle/issue/approval.h"
#include "lifecycle/issue/delete_change.h"
#include "lifecycle/issue/issue.h"
#include "lifecycle/issue/release.h"
#include "lifecycle/properties/actions.h"
#include "platform/database/driver.h"
#include "platform/files/files.h"
#include "platform/values/values.h"
#include "program/life/deeds.h"
#include "register/read.h"

namespace life {

namespace {

Outcome issue(Step& step) {
    auto document = step.pick(Operation::Issue);
    if (!document) return Outcome::NotOffered;
    step.givesUpMarkupsOf(*document);
    step.say("issues " + named(*document));
    return outcomeOf(IssueDoc(*document, IssuedFrom::Desktop));
}

Outcome release(Step& step) {
    const auto document = step.pick(Operation::Release);
    if (!document) return Outcome::NotOffered;
    step.say("releases " + named(*document) + " for change");
    auto wanted = PrepareRevision(*document);
    if (!wanted) return Outcome::Refused;
    DocRecord next = *document;  // perhaps under a number that he has typed
    next.DWGNO = database::storable(wanted->number);
    next.REVDESCRIPTION = wanted->legend;
    step.isAbout(next);
    wanted->reason = step.words("Wider");
    step.think();
    return outcomeOf(Releasedb(*wanted));
}

Outcome deleteChange(Step& step) {
    const auto document = step.pick(Operation::DeleteChange);
    if (!document) return Outcome::NotOffered;
    step.changesLinks = true;
    step.say("deletes the change " + named(*document));
    return outcomeOf(subDeleteChangeDoc(document->DWGNO, document->SHEETNO));
}

Outcome approve(Step& step) {
    auto document = step.pick(Operation::Approve);
    if (!document) return Outcome::NotOffered;
    step.say("approves " + named(*document));
    return outcomeOf(approveDocument(*document));
}

/// What was set aside when his computer had lost its power.
QString rescuedWork(Chance& chance) {
    const QString folder = localFile("Orphans");
    const QString name = files::folderExists(folder)
                             ? chance.among(files::list(folder).filter(QRegularExpression("\\.(TXT|DWG)$")))
                             : QString();
    return name.isEmpty() ? name : folder + '\\' + name;
}

Outcome collectFile(Step& step) {
    auto document = step.pick(Operation::CollectFile);
    if (!document) return Outcome::NotOffered;
    step.givesUp(document->DWGFILE);
    step.stores(*document);
    step.say("replaces the file of " + named(*document));
    // Whose program has saved in another type is told to choose that.
    const QString beside = document->FILEDESC + ".DXF";
    const QString rescued = rescuedWork(step.chance);
    if (!rescued.isEmpty()) step.say("by " + GetFileNameOfPath(rescued));
    step.showsOthers = !rescued.isEmpty();  // it may be of a document that is kept from others
    const QString file = !rescued.isEmpty()      ? rescued
                         : files::exists(beside) ? beside
                                                 : step.office.fileFromOutside("collected.TXT");
    return outcomeOf(CollectFile(*document, [&] { return file; }));
}

}  // namespace

QList<Deed> deedsOnRevisions() {
    return {{"issue", 12, issue},
            {"release", 10, release},
            {"delete change", 4, deleteChange},
            {"approve", 4, approve},
            {"collect a file", 2, collectFile}};
}

}  // namespace life
