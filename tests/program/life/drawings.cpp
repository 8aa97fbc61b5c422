// Making drawings, working on them and dropping them.

#include "config/state.h"
#include "docfiles/file_moves.h"
#include "docfiles/numbering.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/recovery.h"
#include "program/life/deeds.h"
#include "register/exchange_file.h"
#include "register/read.h"

namespace life {

namespace {

Outcome create(Step& step) {
    // A few drawings with long lives meet each other more often than many.
    if (step.before.documents.size() > 14 && !step.chance.oneIn(5)) return Outcome::NotOffered;
    ChosenNumber chosen =
        proposeNumber(step.chance.oneIn(4) ? "SCHOOL" : "BRIDGE", step.chance.among(registers::all));
    if (chosen.drawingRegister == registers::numbers) chosen.revision = "7";
    if (!objectionTo(chosen).isEmpty()) return Outcome::NotOffered;
    const DocRecord prepared{.DWGNO = chosen.whole(),
                             .TITLE = "Drawing " + chosen.number,
                             .REVDESCRIPTION = chosen.revision,
                             .DRAWINGREGISTER = chosen.drawingRegister,
                             .SHEETNO = chosen.sheet,
                             .PROJECT = chosen.project};
    step.isAbout(prepared);
    step.say("makes the drawing " + prepared.DWGNO);
    step.think();
    const RegisterOptions options{.own = step.chance.oneIn(3),
                                  .restrictAccess = step.chance.oneIn(6),
                                  .asFolder = step.chance.oneIn(4),
                                  .numberFrom = NumberFrom::Proposal};
    return outcomeOf(registerPrepared(step, prepared, step.office.fileFromOutside("new.TXT"), options));
}

Outcome createSheet(Step& step) {
    const auto selected =
        step.pickAny([](const DocRecord& document) { return isInRegister(document, u"MAIN"); });
    if (!selected || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    const DocRecord sheet = nextSheetOf(*selected);
    step.isAbout(sheet);
    step.say("makes sheet " + sheet.SHEETNO + " of " + named(*selected));
    step.think();
    return outcomeOf(
        registerPrepared(step, sheet, step.office.fileFromOutside("new.TXT"),
                         {.original = {GetDocKey(*selected), true}, .numberFrom = NumberFrom::NextSheet}));
}

Outcome beginToEdit(Step& step) {
    if (ReadSessionRecord()) return Outcome::NotOffered;
    auto document = step.pick(Operation::Edit);
    if (!document) return Outcome::NotOffered;
    step.say("opens " + named(*document));
    if (refused(objectionTo(Operation::Edit, *document))) return Outcome::Refused;
    if (checkOut(*document, {.sourceBase = document->FILEDESC, .edits = true}) != CheckedOut::Done)
        return Outcome::Refused;
    step.office.write(workingBase() + document->EXT);
    return Outcome::Done;
}

Outcome endEdit(Step& step) {
    const auto session = ReadSessionRecord();
    const DocRecord* document = session ? step.before.find(session->document) : nullptr;
    if (!session) return Outcome::NotOffered;
    step.goesInParts = true;  // the document and the working set lie in different places
    CheckIn wanted;
    if (document) {
        step.isAbout(*document);
        wanted.status = step.chance.oneIn(2) ? step.chance.among(subLoadIssueLevels(*document)) : QString();
    }
    step.think();
    if (step.chance.oneIn(5)) {
        step.say("gives up his changes to " + session->document.DWGNO);
        step.givesUp(workingBase() + (document ? document->EXT : ".TXT"));
        return outcomeOf(abandonSession(*session, wanted));
    }
    step.say("checks " + session->document.DWGNO + " in" +
             (wanted.status.isEmpty() ? QString() : " as " + wanted.status));
    return outcomeOf(CheckInDoc(*session, wanted) == CheckedIn::Done);
}

Outcome changeTitle(Step& step) {
    const auto document = step.pick(Operation::Change);
    if (!document || !lockOnField(*document, "TITLE").isEmpty()) return Outcome::NotOffered;
    DocRecord edited = *document;
    edited.TITLE = QString("Title %1").arg(step.chance.below(100));
    step.say("gives " + named(*document) + " another title");
    step.think();
    return outcomeOf(subSaveDocProperties(*document, edited));
}

/// Each person's markups lie in a file of his own.
Outcome drawMarkup(Step& step) {
    const auto document = step.pick(Operation::View, [](const DocRecord& one) { return !isOffline(one); });
    if (!document || !step.objection.isEmpty() || glb_strRedlineExt.isEmpty()) return Outcome::NotOffered;
    step.say("draws a markup on " + named(*document));
    step.office.write(document->FILEDESC + '.' + QString(glb_strRedlineExt).remove('.'));
    return Outcome::Done;
}

Outcome recycle(Step& step) {
    const auto document = step.pick(Operation::Recycle);
    if (!document) return Outcome::NotOffered;
    step.endsForce = step.changesLinks = true;
    step.say("recycles " + named(*document));
    return outcomeOf(subRecycleDoc(*document));
}

}  // namespace

QString named(const DocRecord& document) {
    return sheetName(document) + " (" + document.ISSUE + ')';
}

bool registerPrepared(Step& step, const DocRecord& prepared, const QString& file,
                      const RegisterOptions& options) {
    WriteTalloxXml(prepared);
    PendingDocument pending(ReadTalloxXml());
    if (prepared.SEEDFILE.isEmpty()) pending.attach(file);
    DocRecord record = pending.record();
    record.SEEDFILE = file;
    const bool done = subRegisterDoc(record, options);
    step.isAbout(record);  // perhaps under the next free number
    return done;
}

QList<Deed> deedsOnDrawings() {
    return {{"create", 8, create},           {"sheet", 2, createSheet}, {"edit", 6, beginToEdit},
            {"check in", 10, endEdit},       {"title", 2, changeTitle}, {"recycle", 2, recycle},
            {"draw a markup", 3, drawMarkup}};
}

}  // namespace life
