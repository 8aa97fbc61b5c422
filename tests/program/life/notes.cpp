// Issue notes and their signatures.

#include "config/state.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "program/life/deeds.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "workflow/actions.h"
#include "workflow/attachments.h"
#include "workflow/follow_up.h"
#include "workflow/lists.h"
#include "workflow/signed_by.h"
#include "workflow/start.h"
#include "workflow/store.h"
#include "workflow/transitions.h"

namespace life {

namespace {

std::optional<WorkflowNote> pickNote(Step& step, const std::function<bool(const WorkflowNote&)>& fits) {
    if (!glb_ServerSettings.WORKFLOW) return {};
    QList<WorkflowNote> notes;
    for (const WorkflowDocRecord& doc : subSearchWfDocs({}))
        if (const auto note = readNote(doc.DocId); note && fits(*note)) notes.append(*note);
    const WorkflowNote* one =
        step.chance.among(notes, [](const WorkflowNote& note) { return note.doc.DocId; });
    if (!one) return {};
    for (const DocKey& key : ParseDocList(one->doc.Document))
        if (const DocRecord* document = step.before.find(key)) step.isAbout(*document);
    return *one;
}

/// Whoever is away may have somebody act for him.
std::optional<WorkflowNote> pickWaiting(Step& step, workflow::Acting acting) {
    return pickNote(step, [&](const WorkflowNote& note) {
        const auto entry = workflow::currentEntry(note);
        return entry && workflow::mayAct(note, *entry, acting);
    });
}

workflow::Acting drawActing(Step& step) {
    return step.chance.oneIn(6) ? workflow::Acting::Override : workflow::Acting::Own;
}

Outcome finish(const workflow::Stored& stored) {
    if (!stored) return Outcome::Refused;
    workflow::announce(*stored);
    workflow::conclude(*stored);
    return Outcome::Done;
}

Outcome start(Step& step) {
    const auto document = step.pick(Operation::AttachToIssueNote,
                                    [](const DocRecord& one) { return !workflow::isBeyondIssue(one); });
    if (!document || !glb_ServerSettings.WORKFLOW || !step.objection.isEmpty()) return Outcome::NotOffered;
    const ActiveWorkflow active = ReturnActiveWorkFlow(*document, workflow::issueNote);
    if (!active.note) return Outcome::NotOffered;
    step.say("begins an issue note for " + named(*document));
    return Outcome::Done;
}

Outcome sign(Step& step) {
    const workflow::Acting acting = drawActing(step);
    const auto note = pickWaiting(step, acting);
    if (!note) return Outcome::NotOffered;
    QStringList seen;
    for (const DocKey& key : ParseDocList(note->doc.Document))
        if (const DocRecord* document = step.before.find(key))
            seen += signOf(step.before.files.value(files::native(document->DWGFILE)));
    const bool forAnother = acting == workflow::Acting::Override;
    step.say("signs " + note->doc.DocId + " for " + note->doc.Document +
             (forAnother ? " for somebody else" : ""));
    step.think();
    for (const DocKey& key : ParseDocList(note->doc.Document))
        if (const DocRecord* document = step.before.find(key)) step.givesUpMarkupsOf(*document);
    return finish(workflow::SignOff(*note, *workflow::currentEntry(*note),
                                    seen.join(' ') + ' ' + step.words("Agreed"), acting));
}

Outcome reject(Step& step) {
    const workflow::Acting acting = drawActing(step);
    const auto note = pickWaiting(step, acting);
    if (!note) return Outcome::NotOffered;
    step.say("rejects the issue note for " + note->doc.Document);
    step.think();
    return finish(workflow::Reject(*note, *workflow::currentEntry(*note), step.words("Wrong scale"), acting));
}

Outcome resubmit(Step& step) {
    const auto note = pickNote(step, [](const WorkflowNote& one) { return workflow::mayResubmit(one.doc); });
    if (!note) return Outcome::NotOffered;
    step.say("submits the issue note for " + note->doc.Document + " again");
    step.think();
    return finish(workflow::Resubmit(*note, step.words("Corrected")));
}

/// Somebody is away, or is to sign in place of his group.
Outcome changeSigner(Step& step) {
    const auto note =
        pickNote(step, [](const WorkflowNote& one) { return workflow::mayChangeWaiting(one.doc); });
    const QString party = note ? step.chance.among(workflow::waitingChoices(note->doc)) : QString();
    if (party.isEmpty()) return Outcome::NotOffered;
    step.say("lets the issue note for " + note->doc.Document + " wait for " + party);
    step.think();
    return finish(workflow::changeWaiting(*note, party));
}

/// Nobody will correct what was rejected.
Outcome close(Step& step) {
    const auto note =
        pickNote(step, [](const WorkflowNote& one) { return workflow::mayMarkComplete(one.doc); });
    if (!note) return Outcome::NotOffered;
    step.say("closes the issue note for " + note->doc.Document);
    step.think();
    return finish(workflow::markComplete(*note));
}

/// Its documents are chosen before its author signs it.
std::optional<WorkflowNote> pickBegun(Step& step) {
    const bool isAny = step.chance.oneIn(6);
    return pickNote(
        step, [&](const WorkflowNote& one) { return isAny || workflow::mayChangeAttachments(one.doc); });
}

Outcome attach(Step& step) {
    const auto note = pickBegun(step);
    const auto document = note ? step.pickAny() : std::nullopt;
    if (!document) return Outcome::NotOffered;
    step.say("attaches " + named(*document) + " to " + note->doc.DocId + " about " + note->doc.Document);
    const DocKeyList list = workflow::withDocuments(note->doc, {GetDocKey(*document)});
    step.think();
    return finish(workflow::subSaveAttachList(*note, list));
}

Outcome detach(Step& step) {
    const auto note = pickBegun(step);
    if (!note) return Outcome::NotOffered;
    const DocKeyList attached = ParseDocList(note->doc.Document);
    const DocKey* goes = step.chance.among(attached.keys(), [](const DocKey& key) { return key.DWGNO; });
    if (!goes) return Outcome::NotOffered;
    DocKeyList others = attached;
    others.remove(*goes);
    step.say("takes " + goes->DWGNO + " off " + note->doc.DocId);
    step.think();
    return finish(workflow::subSaveAttachList(*note, others));
}

Outcome askForChange(Step& step) {
    const auto document = step.pickAny();
    if (!document || !glb_ServerSettings.WORKFLOW || glb_ServerSettings.ChangeRequestWorkPath.isEmpty())
        return Outcome::NotOffered;
    step.say("asks for a change of " + named(*document));
    return outcomeOf(!raiseChangeRequest(GetDocKey(*document), step.words("Wider")).isEmpty());
}

Outcome drop(Step& step) {
    const auto note = pickNote(step, [](const WorkflowNote& one) { return workflow::mayDelete(one.doc); });
    if (!note) return Outcome::NotOffered;
    step.say("deletes the issue note for " + note->doc.Document);
    return outcomeOf(workflow::deleteNote(*note));
}

}  // namespace

QList<Deed> deedsOnNotes() {
    return {{"start a note", 4, start},
            {"sign", 14, sign},
            {"reject", 3, reject},
            {"resubmit", 4, resubmit},
            {"change the signer", 3, changeSigner},
            {"close a note", 4, close},
            {"attach", 10, attach},
            {"detach", 6, detach},
            {"ask for a change", 4, askForChange},
            {"delete a note", 3, drop}};
}

}  // namespace life
