// Making drawings, working on them and dropping them.

#include "config/doc_value.h"
#include "config/state.h"
#include "docfiles/applications.h"
#include "docfiles/backups.h"
#include "docfiles/file_moves.h"
#include "docfiles/local_files.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/owners.h"
#include "foundation/paths.h"
#include "foundation/text.h"
#include "foundation/user.h"
#include "lifecycle/access/locks.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/prepared_records.h"
#include "lifecycle/properties/actions.h"
#include "lifecycle/properties/properties.h"
#include "lifecycle/session/check_in.h"
#include "lifecycle/session/check_out.h"
#include "lifecycle/session/open_mode.h"
#include "lifecycle/session/recovery.h"
#include "parts/catalogue.h"
#include "parts/document_part.h"
#include "platform/database/driver.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "program/life/deeds.h"
#include "program/life/mischief.h"
#include "program/life/plots.h"
#include "program/life/trouble.h"
#include "register/exchange_file.h"
#include "register/read.h"
#include "startup/interrupted_session.h"

namespace life {

namespace {

/// Offices have ways of their own to number drawings.
void typeNumber(ChosenNumber& chosen, Chance& chance) {
    chosen.proposed = false;
    chosen.number = chance.among(QStringList{"A1.2", "26-014 101", "KP 12/3", "M&E_7", "Plan 3", "204",
                                             "br-1002", "A1-2", "S-03", "Schüler 1"});
    if (chance.oneIn(4)) chosen.number = inOneLine(Mischief(chance).text(chosen.number));
    if (chance.oneIn(3)) chosen.sheet = chance.among(QStringList{"1", "02", "A", "10"});
}

/// Who exports a plot of another drawing may take the name of the next one.
void leavePlotInItsPlace(const DocRecord& drawing) {
    const trouble::Calm calm;
    const QString folder = fnGetProjectPath(drawing.PROJECT).value_or(QString()),
                  base = folder + '\\' +
                         MakeRealFileName({}, drawing.DWGNO, drawing.SHEETNO, drawing.REVDESCRIPTION);
    // A spy may have written another folder into the project's row.
    const bool isOffices = files::folderExists(folder) && files::leadsInto(glb_strCentralPath, folder);
    if (isPrivate(base) || !isOffices || !files::set(base).isEmpty()) return;
    files::write(base + ".PDF", asPlotted("another drawing\n"));
    // Not beside a drawing that a colleague has made there just now.
    if (files::set(base).size() > 1) files::remove(base + ".PDF");
}

Outcome create(Step& step) {
    // A few drawings with long lives meet each other more often than many.
    if (step.before.documents.size() > 14 && !step.chance.oneIn(5)) return Outcome::NotOffered;
    ChosenNumber chosen =
        proposeNumber(step.chance.oneIn(4) ? "SCHOOL" : "BRIDGE", step.chance.among(registers::all));
    if (chosen.drawingRegister == registers::numbers) chosen.revision = "7";
    if (step.chance.oneIn(3)) typeNumber(chosen, step.chance);
    if (!objectionTo(chosen).isEmpty()) return Outcome::NotOffered;
    const bool onBlankSheet = step.chance.oneIn(4);
    DocRecord prepared{.DWGNO = chosen.whole(),
                       .TITLE = inOneLine(titleOfNew + step.words(chosen.number)).left(255),
                       .REVDESCRIPTION = chosen.revision,
                       .DRAWINGREGISTER = chosen.drawingRegister,
                       .SHEETNO = chosen.sheet,
                       .PROJECT = chosen.project};
    if (onBlankSheet) prepared.DSIZE = blankSheet;
    if (glb_ServerSettings.MapDwgToPartno) prepared.PARTNO = prepared.DWGNO;
    step.isAbout(prepared);
    step.say("makes the drawing " + prepared.DWGNO + (onBlankSheet ? " on a blank sheet" : ""));
    if (step.chance.oneIn(6)) leavePlotInItsPlace(prepared);
    step.think();
    const RegisterOptions options{.own = step.chance.oneIn(3),
                                  .restrictAccess = step.chance.oneIn(6),
                                  .asFolder = step.chance.oneIn(4),
                                  .numberFrom = chosen.proposed ? NumberFrom::Proposal : NumberFrom::Person};
    const QString name = step.chance.among(
        QStringList{"drawn.DWG", "drawn.DWG", "printed.PDF", "new.TXT", "new.TXT", "new.TXT"});
    const QString file = onBlankSheet ? QString() : step.office.fileFromOutside(name);
    if (!onBlankSheet && step.chance.oneIn(3)) step.office.plot(file);
    return outcomeOf(registerPrepared(step, prepared, file, options));
}

/// The part that a drawing shows gets into the catalogue, and is chosen in the drawing's properties.
Outcome detailPart(Step& step) {
    const auto document = step.pick(Operation::ChoosePart);
    if (!document) return Outcome::NotOffered;
    const QString number = glb_ServerSettings.MapDwgToPartno ? document->DWGNO.trimmed()
                                                             : QString("P-%1").arg(step.chance.below(5));
    step.types(*document);
    step.say("lets " + named(*document) + " detail the part " + number);
    return outcomeOf(attachPart(*document, [&] {
        step.think();
        (void)addNewPart({.PartNo = number, .DESC = document->TITLE});
        return number;
    }));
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

/// What he may look at when he begins, he may copy.
Outcome createFromAnother(Step& step) {
    if (step.before.documents.size() > 18) return Outcome::NotOffered;
    const auto selected =
        step.pickAny([](const DocRecord& document) { return isInRegister(document, u"MAIN"); });
    const auto based = selected && glb_blnSecCreateDoc ? basedOn(*selected) : std::nullopt;
    const ChosenNumber chosen = proposeNumber("BRIDGE", registers::letters);
    if (!based || !objectionTo(chosen).isEmpty()) return Outcome::NotOffered;
    DocRecord prepared = *based;
    prepared.DWGNO = chosen.whole();
    prepared.TITLE = "Like " + selected->TITLE;
    prepared.REVDESCRIPTION = chosen.revision;
    prepared.DRAWINGREGISTER = chosen.drawingRegister;
    prepared.SHEETNO = chosen.sheet;
    prepared.PROJECT = chosen.project;
    step.isAbout(prepared);
    step.showsOthers = true;
    step.say("makes the drawing " + prepared.DWGNO + " based on " + named(*selected));
    step.think();
    return outcomeOf(
        registerPrepared(step, prepared, prepared.SEEDFILE, {.numberFrom = NumberFrom::Proposal}));
}

/// A variant of a drawing, under a number that he thinks of.
Outcome createConfiguration(Step& step) {
    if (step.before.documents.size() > 18) return Outcome::NotOffered;
    const auto selected =
        step.pickAny([](const DocRecord& document) { return isInRegister(document, u"MAIN"); });
    if (!selected || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.answers.typed = QString("CF-%1-").arg(step.chance.below(3)) + selected->REVDESCRIPTION;
    const auto prepared = newConfigurationOf(*selected);
    step.answers.typed.reset();
    if (!prepared) return Outcome::NotOffered;
    step.isAbout(*prepared);
    step.showsOthers = true;
    step.say("makes the configuration " + prepared->DWGNO + " of " + named(*selected));
    step.think();
    return outcomeOf(registerPrepared(step, *prepared, prepared->SEEDFILE, {}));
}

/// His computer has lost its power, and he doesn't take his work up again at the next start.
Outcome setWorkAside(Step& step) {
    const auto session = ReadSessionRecord();
    if (!session) return Outcome::NotOffered;
    if (const DocRecord* document = step.before.find(session->document)) step.isAbout(*document);
    step.goesInParts = true;
    step.say("sets his work on " + session->document.DWGNO + " aside");
    return outcomeOf(BackupOrphanFiles(false));
}

/// Where he saves his work: now and then in a newer type, or under a name that he finds better.
QString savedAs(const DocRecord& document, Chance& chance) {
    if (!chance.oneIn(8)) return workingBase() + document.EXT;
    if (chance.oneIn(3)) return localFile("Mine" + document.EXT);
    return workingBase() + (document.EXT == u".DWG" ? ".DXF" : ".DOC");
}

Outcome beginToEdit(Step& step) {
    const auto left = ReadSessionRecord();
    if (left && !step.chance.oneIn(4)) return Outcome::NotOffered;
    auto document = step.pick(Operation::Edit);
    if (!document) return Outcome::NotOffered;
    step.say("opens " + named(*document));
    const auto cutOff = readSessionState();  // perhaps a check-out, whose document is freed now
    // What lies there is dealt with first.
    step.goesInParts = left || cutOff || !files::set(workingBase()).isEmpty();
    if (left) {
        step.say("while " + left->document.DWGNO + " is open there");
        if (const DocRecord* open = step.before.find(left->document)) step.isAbout(*open);
    }
    if (const DocRecord* marked = cutOff ? step.before.find(cutOff->document) : nullptr)
        step.isAbout(*marked);
    if (!vacateWorkingSet()) return Outcome::Refused;
    if (left || cutOff) {
        step.objection.clear();  // that edit has ended now, whatever stands against this one
        document = findDocument(document->DWGNO, document->SHEETNO, document->DBSOURCE);
        if (!document) return Outcome::Refused;
    }
    const OpenMode mode = DecideOpenMode(*document);
    if (mode == OpenMode::Cancelled || GetAppNameForExt(document->EXT).isEmpty()) return Outcome::Refused;
    const bool edits = mode == OpenMode::Edit;
    if (!edits) step.objection.clear();  // he is only shown it, and may draw on his copy all the same
    const QString note = edits && step.chance.oneIn(3) ? step.words("Moved the door") : "";
    if (checkOut(*document, {.sourceBase = document->FILEDESC, .edits = edits, .developmentNote = note}) !=
        CheckedOut::Done)
        return Outcome::Refused;
    const QString saved = savedAs(*document, step.chance);
    step.office.write(saved);
    step.say("saves " + GetFileNameOfPath(saved));
    if (step.chance.oneIn(2))
        step.office.plot(workingBase() + document->EXT, step.chance.oneIn(4) ? "-Layout1" : "");
    return Outcome::Done;
}

Outcome endEdit(Step& step) {
    const auto session = ReadSessionRecord();
    const DocRecord* document = session ? step.before.find(session->document) : nullptr;
    if (!session) return Outcome::NotOffered;
    if (!session->edits) {
        step.say("closes " + session->document.DWGNO + ", which he was only shown");
        discardSession(*session);
        if (step.answers.told.join(' ').contains("ALL Changes will be lost"))  // he has been warned
            for (const QString& file : files::set(workingBase())) step.givesUp(file);
        return Outcome::Done;
    }
    step.goesInParts = true;  // the document and the working set lie in different places
    CheckIn wanted;
    if (document) {
        step.isAbout(*document);
        step.stores(*document);
        wanted.status = step.chance.oneIn(2) ? step.chance.among(subLoadIssueLevels(*document)) : QString();
    }
    if (step.chance.oneIn(3)) wanted.developmentNote = step.words("As agreed on site");
    step.think();
    if (document && mayRecycle(*document) && step.chance.oneIn(8)) {
        step.endsForce = step.changesLinks = true;
        // A colleague may have put a file of another type in the drawing's place meanwhile.
        for (const QString& file : files::set(workingBase())) step.givesUp(file);
        step.say("recycles " + named(*document) + " instead of checking it in");
        return outcomeOf(recycleSession(*session));
    }
    if (step.chance.oneIn(5)) {
        step.say("gives up his changes to " + session->document.DWGNO);
        // When a colleague has tidied the drawing away, the working copy is the last one.
        const bool hasDrawing = !document || files::exists(document->DWGFILE);
        for (const QString& file : document&& files::exists(workingBase() + document->EXT)
                                       ? QStringList(workingBase() + document->EXT)
                                       : files::set(workingBase()))
            if (hasDrawing) step.givesUp(file);
        for (const char* type : {".DXF", ".DOC"}) step.givesUp(workingBase() + type);
        return outcomeOf(abandonSession(*session, wanted));
    }
    step.say("checks " + session->document.DWGNO + " in" +
             (wanted.status.isEmpty() ? QString() : " as " + wanted.status));
    if (document && session->edits && document->EXT == u".DWG" && step.chance.oneIn(2)) {
        wanted.withPartsList = true;
        const QStringList parts = leavePartsList(step, workingBase());
        step.say("with the parts " + parts.join("; "));
        for (const QString& part : parts) step.drawnParts[sheetName(*document)] += part.section(',', 1, 1);
    }
    return outcomeOf(CheckInDoc(*session, wanted) == CheckedIn::Done);
}

/// His program has crashed. Whoever starts it again at that computer is asked about the edit that was cut
/// off.
Outcome startAgain(Step& step) {
    if (!ReadSessionRecord()) return Outcome::NotOffered;
    step.say("starts the program again after a crash");
    const auto session = ReadRecoverInfo();
    const auto document =
        session ? findDocument(session->document.DWGNO, session->document.SHEETNO, session->document.DBSOURCE)
                : std::nullopt;
    if (!document) return Outcome::Refused;
    step.isAbout(*document);
    step.goesInParts = true;
    if (askToRecover(session->user, *document)) return endEdit(step);
    return outcomeOf(BackupOrphanFiles());
}

/// Of a working copy.
Outcome backUpOrRestore(Step& step) {
    const auto session = ReadSessionRecord();
    const DocRecord* document = session && session->edits ? step.before.find(session->document) : nullptr;
    if (!document) return Outcome::NotOffered;
    step.isAbout(*document);
    step.goesInParts = true;
    const QList<Backup> backups = backupsOf(document->DWGNO, document->SHEETNO);
    const Backup* backup = step.chance.among(backups, [](const Backup& one) { return one.number; });
    if (!backup || step.chance.oneIn(3)) {
        step.say("backs up " + named(*document));
        return outcomeOf(BackupDocFiles(document->DWGNO, document->SHEETNO, "Before", GetBackupNumber(),
                                        workingBase(), document->EXT));
    }
    step.say("goes back to a backup of " + named(*document));
    step.givesUp(workingBase() + document->EXT);
    return outcomeOf(restoreBackup(backup->number, document->EXT));
}

/// A text that a person types or picks for one of the fields that the window offers him.
QString valueFor(const Property& property, Step& step) {
    if (step.chance.oneIn(8)) return {};
    if (property.choices) return step.chance.among(property.choices());
    return property.isDate() ? QString("01/02/2021")
                             : step.words(QString("Text %1").arg(step.chance.below(30)));
}

Outcome changeProperties(Step& step) {
    const auto document = step.pick(Operation::Change);
    if (!document) return Outcome::NotOffered;
    DocRecord edited = *document;
    QStringList typed;
    for (int fields = 1 + step.chance.below(3); fields > 0; --fields) {
        PropertySheet sheet = editableProperties(edited);
        // Only who knows where a medium has been put says so. That a document was archived alone is told by
        // its notes.
        sheet.removeIf([&](const Property& one) {
            return one.locked || one.key == u"LOCATION" ||
                   (one.key == u"NOTES" && isInRegister(edited, u"ARCH"));
        });
        const Property* one = step.chance.among(sheet, [](const Property& each) { return each.key; });
        const QString value = one ? valueFor(*one, step) : QString();
        if (!one || !one->objectionTo(value).isEmpty()) return Outcome::NotOffered;
        step.say("gives " + named(*document) + " the " + one->key + " \"" + value + '"');
        if (!SetDocValue(edited, one->key, value)) return Outcome::Refused;
        typed += one->key;
    }
    step.isAbout(edited);
    step.types(edited);
    step.think();
    if (!subSaveDocProperties(*document, edited)) return Outcome::Refused;
    const trouble::Calm calm;
    if (const auto stored = findDocument(edited.DWGNO, edited.SHEETNO, edited.DBSOURCE);
        stored && !step.hasBadLuck)
        for (const QString& field : typed)
            if (GetDocValue(field, *stored) != database::storable(GetDocValue(field, edited)))
                step.misled += "The " + field + " \"" + GetDocValue(field, edited) + "\" was stored as \"" +
                               GetDocValue(field, *stored) + '"';
    return Outcome::Done;
}

/// Each person's markups lie in a file of his own.
Outcome drawMarkup(Step& step) {
    const auto document = step.pick(Operation::View, [](const DocRecord& one) { return !isOffline(one); });
    if (!document || !step.objection.isEmpty() || glb_strRedlineExt.isEmpty()) return Outcome::NotOffered;
    const QString markup = document->FILEDESC + '.' + QString(glb_strRedlineExt).remove('.');
    if (values::same(markup, document->DWGFILE))
        return Outcome::NotOffered;  // somebody has registered markups
    step.say("draws a markup on " + named(*document));
    step.office.write(markup);
    return Outcome::Done;
}

/// For those who can't open the drawing. Nobody does that while a colleague works on it.
Outcome plotAnew(Step& step) {
    const auto document = step.pick(Operation::View, [](const DocRecord& one) {
        return !isOffline(one) && !isInUse(one) && files::exists(one.DWGFILE) &&
               !values::same(one.EXT, u".PDF");
    });
    if (!document || !step.objection.isEmpty()) return Outcome::NotOffered;
    step.say("makes a .PDF of " + named(*document));
    step.givesUp(document->FILEDESC + ".PDF");  // perhaps somebody's own file
    step.office.plot(document->DWGFILE);
    // He may have opened it in that very moment.
    const auto now = findDocument(document->DWGNO, document->SHEETNO, document->DBSOURCE);
    const QString plot = document->FILEDESC + ".PDF";
    if (now && isInUse(*now) && files::exists(plot)) files::remove(plot);
    return Outcome::Done;
}

/// Though somebody may still work on it.
Outcome unlock(Step& step) {
    const auto document = step.pickAny(isInUse);
    if (!document || !glb_blnSecSuper) return Outcome::NotOffered;
    if (step.chance.oneIn(4)) {
        for (const DocRecord& one : step.before.documents)
            if (isInUse(one)) step.isAbout(one);
        step.say("unlocks all documents");
        clearFileLocks();
        return Outcome::Done;
    }
    step.say("unlocks " + named(*document));
    clearLock(*document);
    return Outcome::Done;
}

Outcome changeOwner(Step& step) {
    const auto document = step.pick(Operation::Change);
    if (!document) return Outcome::NotOffered;
    step.goesInParts = true;  // it may have an owner
    const bool isOwned = !GetDocOwner(document->DWGNO, document->SHEETNO).isEmpty();
    step.say((isOwned ? "makes public " : "becomes the owner of ") + named(*document));
    isOwned ? makePublic(*document) : setOwner(*document);
    const DocRecord now =
        findDocument(document->DWGNO, document->SHEETNO, document->DBSOURCE).value_or(*document);
    return outcomeOf(now.CHECKED != document->CHECKED);
}

Outcome recycle(Step& step) {
    const auto document = step.pick(Operation::Recycle);
    if (!document) return Outcome::NotOffered;
    step.endsForce = step.changesLinks = true;
    step.stores(*document);  // somebody may use its number again at once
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
    if (prepared.SEEDFILE.isEmpty() && !file.isEmpty()) pending.attach(file);
    DocRecord record = pending.record();
    if (!file.isEmpty()) record.SEEDFILE = file;
    const bool done = subRegisterDoc(record, options);
    step.isAbout(record);  // perhaps under the next free number
    return done;
}

QList<Deed> deedsOnDrawings() {
    return {{"create", 8, create},
            {"sheet", 2, createSheet},
            {"detail a part", 3, detailPart},
            {"create from another", 3, createFromAnother},
            {"create a configuration", 2, createConfiguration},
            {"edit", 6, beginToEdit},
            {"set work aside", 1, setWorkAside},
            {"check in", 10, endEdit},
            {"start again", 2, startAgain},
            {"back up or restore", 4, backUpOrRestore},
            {"properties", 8, changeProperties},
            {"unlock", 1, unlock},
            {"change the owner", 2, changeOwner},
            {"recycle", 2, recycle},
            {"draw a markup", 3, drawMarkup},
            {"plot anew", 3, plotAnew}};
}

}  // namespace life
