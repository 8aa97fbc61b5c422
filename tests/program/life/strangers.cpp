// What comes from people whom nobody here knows: files that were spoilt, by mistake or on purpose.

#include <QDir>

#include "config/doc_value.h"
#include "docfiles/file_moves.h"
#include "docfiles/incoming_files.h"
#include "docfiles/local_files.h"
#include "docfiles/session/edit_session.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/import/solution.h"
#include "lifecycle/session/open_document.h"
#include "platform/files/files.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "platform/zip/zip.h"
#include "program/life/deliveries.h"
#include "program/life/parcel.h"
#include "program/life/trouble.h"
#include "register/doc_key_list.h"
#include "register/read.h"
#include "startup/access_rights.h"
#include "transmittals/send/attachments.h"

namespace life {

namespace {

DocRecord spoilt(Step& step) {
    DocRecord document = incoming(step);
    document.TITLE = "From a stranger";
    document.PROJECT = "BRIDGE";
    if (!step.chance.oneIn(3)) Mischief(step.chance).spoil(document);
    return document;
}

void hide(Step& step) {
    for (const DocRecord& document : step.before.documents)
        if (!GetDocRights(document, glb_strUserName).Exist) step.hidden += GetDocKey(document);
}

Outcome take(Step& step, Delivery& delivery) {
    hide(step);
    for (const ImportFileRecord& row : delivery.rows())
        if (const auto received = ReadImportRec(row.StagingKey))
            step.say("gets " + named(*received) + " as " + row.SHORTFILE);
    return importReceived(step, delivery);
}

std::optional<Parcel> parcelOfSome(Step& step) {
    if (!glb_blnSecCreateDoc && !step.chance.oneIn(4)) return {};
    step.receives = step.goesInParts = true;
    std::optional<Parcel> parcel(std::in_place, step);
    for (int number = 1 + step.chance.below(3); number > 0; --number) parcel->add(spoilt(step));
    return parcel;
}

bool begin(Step& step, Delivery& delivery) {
    const QString sender = step.chance.oneIn(3) ? Mischief(step.chance).text("Stranger") : "Stranger";
    if (!delivery.fnCreateInboundTransmittal(inOneLine(sender))) return false;  // as people type it
    delivery.SetTransInValue("PROJECT", step.chance.oneIn(4) ? "SCHOOL" : "BRIDGE");
    return true;
}

Outcome receiveFiles(Step& step) {
    auto parcel = parcelOfSome(step);
    Delivery delivery;
    if (!parcel || !begin(step, delivery)) return Outcome::NotOffered;
    QStringList paths = parcel->paths();
    if (step.chance.oneIn(4)) paths = {parcel->zipped(incoming(step))};
    delivery.receive(paths);
    return take(step, delivery);
}

Outcome receivePackage(Step& step) {
    auto parcel = parcelOfSome(step);
    Delivery delivery;
    if (!parcel || !begin(step, delivery)) return Outcome::NotOffered;
    step.say("receives a package");
    delivery.receivePackage(parcel->packed());
    return take(step, delivery);
}

/// What the windows for a dropped file and for a new document do.
Outcome dropFile(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = true;
    hide(step);
    Parcel parcel(step);
    const DocRecord sent = spoilt(step);
    QString path = parcel.add(sent);
    if (step.chance.oneIn(4)) path = parcel.zipped(sent);
    DocRecord record = PrepareImportRec(path);
    if (record.SHEETNO.isEmpty()) record.SHEETNO = "01";
    step.say("drops " + GetFileNameOfPath(path) + " as " + named(record));
    isAboutReceived(step, record);
    ImportPlan plan =
        planImport(record, [&](const ImportStatus& status) { return chooseFrom(status, step, record); });
    if (plan.next == ImportPlan::Next::Register) applyImportDefaults(plan.record);
    return carryOut(step, plan);
}

/// A folder that was given to outsiders for their remarks comes back with more than that.
Outcome receiveConsultation(Step& step) {
    const auto application = step.pickAny();
    if (!application || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = step.goesInParts = true;
    Parcel parcel(step);
    for (int number = step.chance.below(4); number > 0; --number) {
        const auto document = step.pickAny();
        QString name = GetFileNameOfPath(document->DWGFILE);
        if (step.chance.oneIn(3)) name = Mischief(step.chance).fileName(name);
        step.chance.oneIn(5) ? parcel.addLink(name) : parcel.addFile(name);
        const QString markup = RemoveExtension(name) + step.chance.among(QStringList{".LEA", ".CHR", ".007"});
        if (step.chance.oneIn(2)) step.chance.oneIn(4) ? parcel.addLink(markup) : parcel.addFile(markup);
    }
    if (step.chance.oneIn(2)) parcel.add(spoilt(step));
    if (step.chance.oneIn(4)) parcel.addFile("ConsultationComments.TXT");
    step.say("gets a consultation about " + named(*application) + " back");
    Delivery delivery;
    delivery.addToApplication(*application);
    delivery.receiveConsultation(parcel.folder());
    return take(step, delivery);
}

/// Whoever had a laptop in his hands could change all that its databases say.
Outcome spoilLaptop(Step& step) {
    const auto* laptop = step.chance.among(step.office.laptops, [](const auto& one) { return one->name; });
    if (!laptop) return Outcome::NotOffered;
    static const QStringList tables = {"NEWMAIN",      "NEWMAIN",   "NEWMAIN",   "HISTORY",    "DEVHISTORY",
                                       "DISTRIBUTION", "FOLDERTBL", "REFERENCE", "SECURITYTBL"};
    const trouble::Calm calm;
    Databases there((*laptop)->data.set);
    const BorrowedTable table(tables[step.chance.below(int(tables.size()))], there.connection("MAIN"));
    QList<DocKey> copies;
    for (auto row = there.connection("MAIN").read("SELECT [DWGNO],[SHEETNO] FROM [NEWMAIN]"); row.next();)
        copies += DocKey{row.text(0), row.text(1), "MAIN"};
    const DocKey* copy = step.chance.among(copies, [](const DocKey& one) { return one.DWGNO; });
    QStringList changed;
    for (int columns = 1 + step.chance.below(9); copy && columns > 0; --columns)
        changed += Mischief(step.chance).spoil(table, *copy);
    changed.removeAll(QString());
    if (changed.isEmpty()) return Outcome::NotOffered;
    (*laptop)->isSpoilt = true;
    step.say("changes " + copy->DWGNO + " on " + (*laptop)->name + ": " + changed.join(", "));
    return Outcome::Done;
}

/// A link in a mail or on a page asks for a document.
Outcome followLink(Step& step) {
    if (ReadSessionRecord()) return Outcome::NotOffered;
    const auto document = step.pickAny();
    if (!document) return Outcome::NotOffered;
    step.goesInParts = true;
    QString number = document->DWGNO;
    if (step.chance.oneIn(2))
        number = Mischief(step.chance).text(number).section('\n', 0, 0).trimmed();  // a line is read
    step.say("follows a link to " + number.left(60));
    for (const DocRecord& known : step.before.documents)
        // What he was working on when he was cut off is free from then on.
        if (known.DWGNO.startsWith(number, Qt::CaseInsensitive) || known.USE.endsWith(glb_strUserName))
            step.isAbout(known);
    const QString request = localFile("VMLINK.REQ");
    step.givesUp(request);
    files::writeLines(request, {number});
    ResolveLinkRequest();
    return Outcome::Done;
}

/// What goes out may hold no more than what people here have put in.
Outcome sendOn(Step& step) {
    const auto document = step.pick(Operation::View);
    if (!document || !step.objection.isEmpty()) return Outcome::NotOffered;
    const QString keys = DocKeyList({GetDocKey(*document)}).text();
    const bool whole = step.chance.oneIn(2);
    const QString compression = step.chance.among(QStringList{"INTERNAL", "VMPACKAGE", ""});
    step.say("sends " + named(*document) + " on as " + compression);
    Attachments attachments(whole, {keys});
    const auto found = attachments.document(keys);
    const QString file = found ? attachments.file(*found, "ORIGINAL", compression) : QString();
    if (file.isEmpty()) return Outcome::Refused;
    if (compression.isEmpty()) return Outcome::Done;
    const QString sent = localFile("TEMP\\SENT");
    QDir(files::native(sent)).removeRecursively();
    files::createFolder(sent);
    zips::Unpacking watched;
    std::ignore = zips::unpack(file, sent, {}, watched);
    return Outcome::Done;
}

}  // namespace

QList<Deed> deedsOfStrangers() {
    return {{"receive from a stranger", 20, receiveFiles},
            {"receive a stranger's package", 20, receivePackage},
            {"drop a stranger's file", 15, dropFile},
            {"receive a consultation", 15, receiveConsultation},
            {"spoil a laptop", 10, spoilLaptop},
            {"follow a link", 5, followLink},
            {"send on", 8, sendOn}};
}

}  // namespace life
