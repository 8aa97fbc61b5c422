// Where documents and their files lie.

#include "foundation/user.h"
#include "lifecycle/batch/operations.h"
#include "lifecycle/properties/actions.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "register/read.h"

namespace life {

namespace {

Outcome archive(Step& step) {
    auto document = step.pick(Operation::Archive);
    if (!document) return Outcome::NotOffered;
    step.endsForce = isInForce(*document);
    step.say("archives " + named(*document));
    return outcomeOf(archiveOnRequest(*document));
}

Outcome archiveWithOthers(Step& step) {
    const auto document = step.pick(Operation::ArchiveInBatch);
    if (!document) return Outcome::NotOffered;
    step.endsForce = isInForce(*document);
    step.say("archives " + named(*document) + " from the batch window");
    return outcomeOf(archiveInBatch(*document).done);
}

Outcome takeOffline(Step& step) {
    const auto document = step.pick(Operation::TakeOffline,
                                    [](const DocRecord& one) { return fits(Relocation::TakeOffline, one); });
    if (!document) return Outcome::NotOffered;
    step.say("takes " + named(*document) + " off line");
    return outcomeOf(relocate(*document, {.folder = medium, .note = "Disc 7"}).done);
}

Outcome bringOnline(Step& step) {
    const auto document = step.pick(Operation::MoveFiles,
                                    [](const DocRecord& one) { return fits(Relocation::BringOnline, one); });
    if (!document) return Outcome::NotOffered;
    step.say("brings " + named(*document) + " back on line");
    return outcomeOf(relocate(*document, {.operation = Relocation::BringOnline, .folder = medium}).done);
}

Outcome changeProject(Step& step) {
    const auto document = step.pick(Operation::MoveFiles);
    if (!document) return Outcome::NotOffered;
    const QString project = document->PROJECT == u"BRIDGE" ? "SCHOOL" : "BRIDGE";
    step.say("moves " + named(*document) + " to the project " + project);
    return outcomeOf(moveToProject(*document, project).done);
}

}  // namespace

QList<Deed> deedsOnPlaces() {
    return {{"archive", 3, archive},
            {"archive in a batch", 2, archiveWithOthers},
            {"take off line", 2, takeOffline},
            {"bring on line", 4, bringOnline},
            {"change the project", 3, changeProject}};
}

}  // namespace life
