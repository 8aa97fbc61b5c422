// What other offices send.

#include "config/state.h"
#include "foundation/user.h"
#include "lifecycle/create/import_plans.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "program/life/deeds.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/revisions.h"
#include "transmittals/inbound/delivery.h"

namespace life {

namespace {

/// The sender has drawings of the same numbers, and may be ahead of this office or behind it.
DocRecord incoming(Step& step) {
    DocRecord sent{.DWGNO = QString("EX-%1-A").arg(step.chance.below(3)),
                   .REVDESCRIPTION = "A",
                   .DRAWINGREGISTER = registers::letters,
                   .SHEETNO = "01"};
    if (const auto known = step.chance.oneIn(5) ? std::nullopt : step.pickAny()) {
        QString legend = known->REVDESCRIPTION;
        for (int steps = step.chance.below(4); steps > 0; --steps)
            if (const QString next = GetRegisterNextRev(known->DRAWINGREGISTER, legend); !next.isEmpty())
                legend = next;
        sent = {.DWGNO = numberAt(known->DWGNO, known->REVDESCRIPTION, legend),
                .REVDESCRIPTION = legend,
                .DRAWINGREGISTER = known->DRAWINGREGISTER,
                .SHEETNO = known->SHEETNO};
    }
    sent.ISSUE = step.chance.among(QStringList{"ISSUED", "ISSUED", "ISSUED", "60%-COMPLETE", "REGISTERED",
                                               "READY_FOR_REISSUE", "RELEASED_FOR_CHANGE", "ISSUED_"});
    step.isAbout(sent);
    return sent;
}

QString send(Step& step, const DocRecord& sent, int number) {
    const QString name = QString("Sent %1").arg(number);
    files::createFolder(Office::outside());
    files::writeLines(Office::outside() + '\\' + name + ".V_I",
                      {"Title File", "DWGNO", sent.DWGNO, "SHEETNO", sent.SHEETNO, "REVD",
                       sent.REVDESCRIPTION, "TITLE", "From the contractor", "ISSUE", sent.ISSUE, "REGISTER",
                       sent.DRAWINGREGISTER, "ISSUEBY", "CONTRACTOR", "DRAWNBY", "CONTRACTOR"});
    return step.office.fileFromOutside(name + ".TXT");
}

void giveUpReplaced(Step& step, const DocRecord& staged) {
    for (const char* source : {"MAIN", "ARCH"})
        if (const auto same = findDocument(staged.DWGNO, staged.SHEETNO, source))
            return step.givesUpFilesOf(*same);
    if (const auto latest = latestRevisionOf(staged)) step.givesUpFilesOf(*latest);
}

Outcome receive(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = step.goesInParts = true;
    Delivery delivery;
    if (!delivery.fnCreateInboundTransmittal("Contractor")) return Outcome::Refused;
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    QStringList paths;
    for (int number = step.chance.oneIn(3) ? 2 : 1; number > 0; --number) {
        const DocRecord sent = incoming(step);
        paths += send(step, sent, number);
        step.say("receives " + named(sent));
    }
    delivery.receive(paths);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        if (!delivery.SelectInXmitDocRow(row) || delivery.selected()->solutions.isEmpty()) continue;
        const QString solution = step.chance.among(delivery.selected()->solutions);
        step.makesSheets |= solution == solutions::nextSheet;
        if (solution == solutions::replace) giveUpReplaced(step, delivery.selected()->record);
        step.say("chooses \"" + solution + '"');
        delivery.chooseSolution(solution);
    }
    step.think();
    const auto [imported, failed] = delivery.RunImport();
    step.say(QString("%1 imported, %2 failed").arg(imported).arg(failed));
    return outcomeOf(imported > 0);
}

/// What the conflict window does. What is replaced, the person has seen there.
QString chooseFrom(const ImportStatus& status, Step& step, const DocRecord& incoming) {
    const QString solution = step.chance.among(status.solutions);
    step.think();
    step.makesSheets |= solution == solutions::nextSheet;
    if (solution == solutions::replace) giveUpReplaced(step, incoming);
    step.say("chooses \"" + solution + '"');
    return solution;
}

Outcome carryOut(Step& step, const ImportPlan& plan) {
    if (plan.next != ImportPlan::Next::Register) return outcomeOf(plan.next == ImportPlan::Next::Finished);
    return outcomeOf(registerPrepared(step, plan.record, plan.record.SEEDFILE,
                                      {.predecessor = plan.predecessor, .original = plan.original}));
}

Outcome importFile(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = true;
    DocRecord record = incoming(step);
    record.ISSUE = statusOnArrival(record.ISSUE);
    record.TITLE = "Dropped on the desktop";
    record.PROJECT = "BRIDGE";
    record.SEEDFILE = step.office.fileFromOutside("dropped.TXT");
    step.say("imports " + named(record));
    return carryOut(step, planImport(record, [&](const ImportStatus& status) {
                        return chooseFrom(status, step, record);
                    }));
}

Outcome collectRevision(Step& step) {
    const auto document = step.pickAny([](const DocRecord& one) {
        return isInRegister(one, u"MAIN") && values::same(one.ONLINE, u"ONLINE");
    });
    if (!document || !glb_blnSecRelease) return Outcome::NotOffered;
    step.receives = true;
    step.say("collects the next revision of " + named(*document));
    return carryOut(step, planNextRevision(*document, step.office.fileFromOutside("collected.TXT"),
                                           [&](const ImportStatus& status) {
                                               return chooseFrom(status, step, *document);
                                           }));
}

}  // namespace

QList<Deed> deedsOnDeliveries() {
    return {{"receive", 10, receive},
            {"import a file", 4, importFile},
            {"collect a revision", 4, collectRevision}};
}

}  // namespace life
