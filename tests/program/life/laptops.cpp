// Taking documents along, working on them elsewhere, and bringing them back.

#include "docfiles/session/edit_session.h"
#include "foundation/user.h"
#include "platform/clock/clock.h"
#include "platform/files/files.h"
#include "program/life/deeds.h"
#include "register/document_state.h"
#include "register/read.h"
#include "transmittals/inbound/delivery.h"
#include "transmittals/remote/run.h"

namespace life {

namespace {

Laptop* pickLaptop(Step& step) {
    const auto* one = step.chance.among(step.office.laptops,
                                        [](const std::unique_ptr<Laptop>& laptop) { return laptop->name; });
    return one ? one->get() : nullptr;
}

struct Connected {
    Connected(const Office& office, const Laptop& laptop) : portable(office.dataSetOf(laptop), silence) {}
    Silence silence;
    Portable portable;
};

/// People make a .PDF of a drawing just before it goes somewhere.
void plotFirst(Step& step, const DocRecord& document) {
    const bool isPdf = values::same(document.EXT, u".PDF");
    if (isPdf || isInUse(document) || !files::exists(document.DWGFILE) || step.chance.oneIn(2)) return;
    step.givesUp(document.FILEDESC + ".PDF");  // perhaps somebody's own file
    step.office.plot(document.DWGFILE);
    step.say("makes a .PDF of " + named(document));
}

Outcome copyOut(Step& step) {
    const Laptop* laptop = pickLaptop(step);
    if (!laptop) return Outcome::NotOffered;
    QList<TransferRow> rows;
    for (int number = step.chance.oneIn(3) ? 2 : 1; number > 0; --number)
        if (const auto again =
                step.chance.oneIn(2) ? step.pick(Operation::CopyOut, isCopiedOut) : std::nullopt,
            document = again ? again : step.pick(Operation::CopyOut);
            document) {
            if (step.objection.isEmpty()) plotFirst(step, *document);
            rows.append({GetDocKey(*document)});
            step.say("copies " + named(*document) + " to " + laptop->name);
        }
    if (rows.isEmpty()) return Outcome::NotOffered;
    if (rows.size() > 1) step.objection.clear();  // the other may go all the same
    step.goesInParts = true;
    step.think();
    Connected to(step.office, *laptop);
    (void)subRW_CopyOut(rows, to.portable, newSessionName(), to.silence);
    return outcomeOf(std::ranges::any_of(rows, &TransferRow::actioned));
}

QList<DocRecord> copiesOn(const Laptop& laptop) {
    QList<DocRecord> copies;
    Databases there(laptop.data.set);
    auto row = there.connection("MAIN").read("SELECT * FROM [NEWMAIN]");
    while (row.next()) copies.append(documentOf(row, "MAIN"));
    return copies;
}

/// Who is away for weeks goes on from one revision to the next.
void goOnAway(Step& step, QString deed) {
    static const QMap<QString, QString> next = {{"create", "edit"},    {"sheet", "edit"},
                                                {"release", "edit"},   {"edit", "check in"},
                                                {"check in", "issue"}, {"issue", "release"}};
    for (int more = step.chance.below(8); more > 0 && next.contains(deed); --more) {
        deed = next[deed];
        step.office.letTimePass(3700);
        (void)step.playWithin(*deedNamed(deed), State::of({}));
    }
}

/// What people do at the office, they do there, too.
Outcome workAway(Step& step) {
    static const QStringList usual = {
        "edit",          "check in",       "edit",          "check in",
        "create",        "sheet",          "issue",         "release",
        "delete change", "properties",     "draw a markup", "create from another",
        "plot anew",     "plot anew",      "recycle",       "archive",
        "approve",       "collect a file", "make a folder", "file",
        "trustees",      "take off line",  "bring on line", "change the project",
        "import a file", "refer"};
    const Laptop* laptop = pickLaptop(step);
    if (!laptop) return Outcome::NotOffered;
    if (laptop->isSpoilt) return Outcome::NotOffered;  // its people would work on whatever it names
    const AtLaptop there(step.office, *laptop);
    const State state = State::of({});
    if (state.documents.isEmpty()) return Outcome::NotOffered;
    step.say("works at " + laptop->name);
    Outcome outcome = Outcome::NotOffered;
    QString deed = ReadSessionRecord() ? "check in" : step.chance.among({"edit", "release"});
    if (step.chance.oneIn(2)) deed = step.chance.among(usual);
    for (int tries = 0; tries < 12 && outcome == Outcome::NotOffered; ++tries) {
        if (tries > 0) deed = step.chance.among(usual);
        outcome = step.playWithin(*deedNamed(deed), state);
    }
    if (outcome != Outcome::NotOffered) goOnAway(step, deed);
    return outcome;
}

Outcome bringBack(Step& step) {
    const Laptop* laptop = pickLaptop(step);
    if (!laptop) return Outcome::NotOffered;
    Connected to(step.office, *laptop);
    const QString session = step.chance.among(to.portable.sessions());
    if (session.isEmpty()) return Outcome::NotOffered;
    step.goesInParts = step.receives = true;
    QList<TransferRow> rows;
    for (const DocRecord& copy : to.portable.documentsOf(session)) {
        rows.append({GetDocKey(copy)});
        step.isAbout(copy);
        plotFirst(step, copy);
        step.say("brings " + named(copy) + " back from " + laptop->name);
    }
    // With a folder comes what was made there.
    for (const DocRecord& copy : copiesOn(*laptop)) step.isAbout(copy);
    for (const DocRecord& document : step.before.documents)
        if (remote::sessionOfHost(document) == session) step.isAbout(document);
    const CopyInOptions options{.session = session, .deleteRemote = step.chance.oneIn(2)};
    if (!options.deleteRemote) step.say("leaves the copy there");
    step.think();
    Delivery delivery;
    subRW_CopyIn(rows, to.portable, options, delivery, to.silence);
    return outcomeOf(std::ranges::any_of(rows, &TransferRow::actioned));
}

}  // namespace

QList<Deed> deedsOnLaptops() {
    return {{"copy out", 5, copyOut}, {"work away", 6, workAway}, {"bring back", 5, bringBack}};
}

}  // namespace life
