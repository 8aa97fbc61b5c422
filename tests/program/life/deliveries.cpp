// What other offices send.

#include "program/life/deliveries.h"

#include <QRegularExpression>
#include <QScopeGuard>

#include "config/state.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/rows_of.h"
#include "foundation/user.h"
#include "lifecycle/create/arriving_files.h"
#include "platform/drawing/markup/markup_file.h"
#include "platform/files/file_set.h"
#include "platform/files/lines.h"
#include "platform/values/values.h"
#include "program/life/plots.h"
#include "program/life/trouble.h"
#include "register/document_marks.h"
#include "register/made_from.h"
#include "register/read.h"
#include "register/revisions.h"

namespace life {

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

namespace {

/// Some senders name their files as this office does, and some write down what each of them is.
QString send(Step& step, const DocRecord& sent, const QString& number) {
    const bool isNamed = step.chance.oneIn(3), isDrawn = step.chance.oneIn(4);
    const QString name =
        isNamed ? MakeRealFileName({}, sent.DWGNO, sent.SHEETNO, sent.REVDESCRIPTION) : "Sent " + number;
    const QString base = Office::outside() + '\\' + name;
    files::createFolder(Office::outside());
    for (const QString& earlier : files::set(base)) files::remove(earlier);
    if (!isNamed)
        files::writeLines(base + ".V_I", {"Title File", "DWGNO", sent.DWGNO, "SHEETNO", sent.SHEETNO, "REVD",
                                          sent.REVDESCRIPTION, "TITLE", "From the contractor", "ISSUE",
                                          sent.ISSUE, "REGISTER", sent.DRAWINGREGISTER, "ISSUEBY",
                                          "CONTRACTOR", "DRAWNBY", "CONTRACTOR"});
    if (isDrawn && step.chance.oneIn(2)) (void)leavePartsList(step, base);
    const QString type = isDrawn ? ".DWG" : step.chance.oneIn(4) ? ".PDF" : ".TXT";
    const QString file = step.office.fileFromOutside(name + type);
    if (step.chance.oneIn(3)) step.office.plot(file);
    return file;
}

/// People see the office's files in its folders, too.
bool isAtOffice(const QString& file) {
    return file.startsWith(glb_strCentralPath + '\\', Qt::CaseInsensitive);
}

/// Who sends remarks alone has drawn them on the plot. A stranger's may be a link to a file of somebody else.
void writeRemarks(const QString& file) {
    if (isAtOffice(file)) return;
    const QString plot = RemoveExtension(file) + ".PDF";
    const QFileInfo there(files::native(plot));
    if (there.exists() && !there.isSymLink() && !values::same(plot, file))
        files::write(plot, withRemarks(files::read(plot)));
}

/// Whoever takes the drawing itself has a plot without them made first. At the office it may be a document.
void putRemarksAway(const Step& step, const QString& file) {
    if (isAtOffice(file)) return;
    const QString base = RemoveExtension(file), plot = base + ".PDF";
    for (const QString& type : {QString(".TXT"), QString(".DWG"), GetExtension(file)})  // his own comes last
        if (files::exists(base + type) && files::exists(plot) &&
            Plotted{files::read(base + type), files::read(plot)}.isMisleading())
            step.office.plot(base + type);
}

void giveUpReplaced(Step& step, DocRecord staged) {
    staged.SHEETNO = sheetAsWritten(staged.DWGNO, staged.REVDESCRIPTION, staged.SHEETNO);
    for (const char* source : {"MAIN", "ARCH"})
        if (const auto same = findDocument(staged.DWGNO, staged.SHEETNO, source))
            return step.givesUpFilesOf(*same);
    if (const auto latest = latestRevisionOf(staged)) step.givesUpFilesOf(*latest);
}

/// The sender's names aren't ours: it is one that he knows, or another revision.
void describeSelected(Step& step, Delivery& delivery) {
    const DocRecord& listed = delivery.selected()->record;
    const auto known = step.chance.oneIn(2) ? step.pickAny() : std::nullopt;
    step.takesForAnother |= known.has_value();
    const QString legend = GetRegisterNextRev(listed.DRAWINGREGISTER, listed.REVDESCRIPTION);
    if (known)
        delivery.editSelected("SHORTDWGNO", withoutLegend(known->DWGNO, known->REVDESCRIPTION));
    else if (!legend.isEmpty())
        delivery.editSelected("REVDESCRIPTION", legend);
    isAboutReceived(step, delivery.selected()->record);
    step.say("takes it for " + named(delivery.selected()->record));
}

/// What holds for all of them, he types once.
void describeAll(Step& step, Delivery& delivery) {
    static const QMap<QString, QStringList> values = {{"PROJECT", {"BRIDGE", "SCHOOL"}},
                                                      {"ISSUE", {"ISSUED", "60%-COMPLETE", "REGISTERED"}},
                                                      {"REGISTER", registers::all}};
    const QString key = step.chance.among(values.keys()), value = step.chance.among(values[key]);
    step.say("gives all of them the " + key + ' ' + value);
    delivery.editHeader(key, value);
}

/// What somebody is about to import, by the paths of the rows and of the files that belong to them. A .PDF
/// may be the document, with somebody's remarks.
QMap<QString, QMap<QString, QByteArray>> filesBeside(const Delivery& delivery) {
    QMap<QString, QMap<QString, QByteArray>> beside;
    const auto isApart = [&](const QString& file, const ImportFileRecord& from) {
        return !drawing::isMarkupFile(file) &&
               std::ranges::any_of(delivery.rows(), [&](const ImportFileRecord& row) {
                   return row.file() == file && (row.ACTION == solutions::cancel || row.DWGNO != from.DWGNO ||
                                                 row.SHEETNO != from.SHEETNO);
               });
    };
    for (const ImportFileRecord& row : delivery.rows())
        for (const QString& file : files::set(RemoveExtension(row.file())))
            if (row.ACTION != solutions::cancel && !file.endsWith(".V_I", Qt::CaseInsensitive) &&
                (file == row.file() ? file.endsWith(".PDF", Qt::CaseInsensitive) : !isApart(file, row)))
                beside[row.file()][file] = files::read(file);
    return beside;
}

}  // namespace

void isAboutReceived(Step& step, const DocRecord& received) {
    step.isAbout(received);
    if (const auto latest = latestRevisionOf(received)) step.isAbout(*latest);
}

Outcome importReceived(Step& step, Delivery& delivery) {
    for (const ImportFileRecord& row : delivery.rows())
        if (const auto received = ReadImportRec(row.StagingKey)) isAboutReceived(step, *received);
    if (step.chance.oneIn(6)) describeAll(step, delivery);
    for (int row = 0; row < delivery.rows().size(); ++row) {
        if (step.chance.oneIn(12)) delivery.toggleTick(row);
        const QString chosen = delivery.rows()[row].ACTION;
        step.makesSheets |= chosen == solutions::nextSheet;
        // What he has chosen another day, he may not look at again.
        if (!chosen.isEmpty() && step.chance.oneIn(2)) {
            const auto staged = ReadImportRec(delivery.rows()[row].StagingKey);
            if (chosen == solutions::replace && staged) giveUpReplaced(step, *staged);
            continue;
        }
        if (!delivery.SelectInXmitDocRow(row)) continue;
        // A sender may tell it himself.
        if (!files::exists(RemoveExtension(delivery.rows()[row].file()) + ".V_I"))
            step.toldByWindow += {delivery.rows()[row].COMMENTS, delivery.selected()->record.TITLE};
        if (step.chance.oneIn(6)) describeSelected(step, delivery);
        if (delivery.selected()->solutions.isEmpty()) continue;
        const QString solution = step.chance.among(delivery.selected()->solutions);
        step.makesSheets |= solution == solutions::nextSheet;
        if (solution == solutions::replace) giveUpReplaced(step, delivery.selected()->record);
        step.say("chooses \"" + solution + '"');
        delivery.chooseSolution(solution);
    }
    for (const ImportFileRecord& row : delivery.rows())
        if (row.ACTION == solutions::markUps) writeRemarks(row.file());
    for (const ImportFileRecord& row : delivery.rows())
        if (row.ACTION != solutions::markUps && row.ACTION != solutions::cancel)
            putRemarksAway(step, row.file());
    step.think();
    QMap<QString, QByteArrayList> contents;  // names that differ in blanks are logged alike
    for (const ImportFileRecord& row : delivery.rows())
        if (files::exists(row.file())) contents[row.SHORTFILE.trimmed()] += files::read(row.file());
    QSet<QString> earlier;
    QStringList cancelled;  // by whoever went through the same delivery before
    for (const InTransEntry& entry : LoadTransInEntries(delivery.header().TransID)) {
        if (entry.Actioned) earlier += matchKey(entry.Dwgno, entry.Sheetno);
        if (entry.action == solutions::cancel) cancelled += entry.origfile.trimmed();
    }
    const QMap<QString, QMap<QString, QByteArray>> coming = filesBeside(delivery);
    const bool isForApplication = std::ranges::any_of(
        delivery.rows(), [](const ImportFileRecord& row) { return !row.folder.DWGNO.isEmpty(); });
    const auto [imported, failed] = delivery.RunImport();
    QSet<QString> left;
    for (const ImportFileRecord& row : delivery.rows()) left += row.file();
    for (const auto& [file, beside] : coming.asKeyValueRange())
        for (const auto& [one, content] : beside.asKeyValueRange())
            if (const QString name = GetFileNameOfPath(one);
                !left.contains(file) && !left.contains(one) && !cancelled.contains(name))
                step.takenIn[name] = content;
    for (const InTransEntry& entry : LoadTransInEntries(delivery.header().TransID))
        if (contents.contains(entry.origfile.trimmed()) && entry.Actioned &&
            !earlier.contains(matchKey(entry.Dwgno, entry.Sheetno)) && entry.action != solutions::cancel &&
            entry.action != solutions::markUps)
            step.received[matchKey(entry.Dwgno, entry.Sheetno)] = contents[entry.origfile.trimmed()];
    // Somebody may have taken the numbers that they were listed with.
    if (isForApplication)
        for (const InTransEntry& entry : LoadTransInEntries(delivery.header().TransID))
            if (const auto document = findDocument(entry.Dwgno, entry.Sheetno, "MAIN"))
                step.isAbout(*document);
    step.say(QString("%1 imported, %2 failed").arg(imported).arg(failed));
    return outcomeOf(imported > 0);
}

QString chooseFrom(const ImportStatus& status, Step& step, const DocRecord& incoming) {
    const QString solution = step.chance.among(status.solutions);
    step.think();
    step.makesSheets |= solution == solutions::nextSheet;
    if (solution == solutions::replace) giveUpReplaced(step, incoming);
    if (solution == solutions::markUps) writeRemarks(incoming.SEEDFILE);
    step.say("chooses \"" + solution + '"');
    return solution;
}

Outcome carryOut(Step& step, const ImportPlan& plan) {
    if (plan.next != ImportPlan::Next::Register) return outcomeOf(plan.next == ImportPlan::Next::Finished);
    return outcomeOf(registerPrepared(step, plan.record, plan.record.SEEDFILE,
                                      {.predecessor = plan.predecessor, .original = plan.original}));
}

namespace {

/// Lists what a contractor has sent.
bool list(Delivery& delivery, Step& step, const QString& day = {}) {
    if (!delivery.fnCreateInboundTransmittal("Contractor")) return false;
    delivery.SetTransInValue("PROJECT", "BRIDGE");
    QStringList paths;
    for (int number = step.chance.oneIn(3) ? 2 : 1; number > 0; --number) {
        const DocRecord sent = incoming(step);
        paths += send(step, sent, day + QString::number(number));
        step.say("receives " + named(sent));
    }
    delivery.receive(paths);
    return true;
}

Outcome receive(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = step.goesInParts = true;
    Delivery& delivery = step.office.pages().inbound;
    return list(delivery, step) ? importReceived(step, delivery) : Outcome::Refused;
}

/// He looks at it, and is called away.
Outcome leaveDelivery(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    Delivery& delivery = step.office.pages().inbound;
    if (!list(delivery, step, QString("%1-").arg(step.chance.below(100000)))) return Outcome::Refused;
    delivery.SaveGridXmitIn();
    for (int row = 0; row < delivery.rows().size(); ++row)
        if (delivery.SelectInXmitDocRow(row) && !delivery.selected()->solutions.isEmpty()) {
            const QString solution = step.chance.among(delivery.selected()->solutions);
            step.say("chooses \"" + solution + "\" for later");
            delivery.chooseSolution(solution);
        }
    return Outcome::Done;
}

Outcome goOnWithDelivery(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    Delivery& delivery = step.office.pages().inbound;
    delivery.LoadGridXmitIn({});
    const auto* one =
        step.chance.among(delivery.rows(), [](const ImportFileRecord& row) { return row.SHORTFILE; });
    const auto header = one ? ReadTransmittalInRec(one->TRANSID) : std::nullopt;
    if (!header) return Outcome::NotOffered;
    step.receives = step.goesInParts = true;
    step.say("goes on with the delivery " + header->TransID);
    delivery.LoadGridXmitIn(*header);
    return importReceived(step, delivery);
}

Outcome import(Step& step, const DocRecord& record) {
    step.say("imports " + named(record));
    return carryOut(step, planImport(record, [&](const ImportStatus& status) {
                        return chooseFrom(status, step, record);
                    }));
}

Outcome importFile(Step& step) {
    if (!glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = true;
    DocRecord record = incoming(step);
    record.ISSUE = statusOnArrival(record.ISSUE);
    record.TITLE = "Dropped on the desktop";
    record.PROJECT = "BRIDGE";
    record.SEEDFILE = step.office.fileFromOutside(step.chance.oneIn(4) ? "drawn.DWG" : "dropped.TXT");
    if (step.chance.oneIn(3)) step.office.plot(record.SEEDFILE);
    return import(step, record);
}

Outcome collectRevision(Step& step) {
    step.receives = true;
    const auto document = step.pickAny([](const DocRecord& one) {
        return isInRegister(one, u"MAIN") && values::same(one.ONLINE, u"ONLINE");
    });
    if (!document || !glb_blnSecRelease) return Outcome::NotOffered;
    step.say("collects the next revision of " + named(*document));
    DocRecord collected = *document;
    collected.SEEDFILE = step.office.fileFromOutside("collected.TXT");
    return carryOut(step, planNextRevision(*document, collected.SEEDFILE, [&](const ImportStatus& status) {
                        return chooseFrom(status, step, collected);
                    }));
}

/// What people have drawn on a document stays with that.
void lookForRemarksOf(Step& step, const QString& file) {
    const trouble::Calm calm;
    const QString base = RemoveExtension(file);
    if (!isFileOfOurs(base)) return;
    for (const DocRecord& made : State::of({}).documents)
        for (const QString& extension : markupExtsBeside(made.FILEDESC, made.EXT))
            if (const QString drawn = base + '.' + extension;
                !step.before.find(GetDocKey(made)) && files::exists(drawn) &&
                files::read(drawn) == files::read(made.FILEDESC + '.' + extension))
                step.misled += named(made) + " begins with remarks on another document, " + drawn;
}

/// What somebody finds in the office's folders he takes for something new: the file of another document, of
/// an earlier revision, or of one that was deleted.
Outcome takeInOfficeFile(Step& step) {
    static const QRegularExpression drawing("\\.(TXT|DWG|PDF)$", QRegularExpression::CaseInsensitiveOption);
    const QString folder = glb_strCentralPath + '\\' +
                           step.chance.among(
                               QStringList{"Projects\\Bridge", "Projects\\School", "OLDIDG", "Recycle"}),
                  name = step.chance.among(files::list(folder).filter(drawing)), file = folder + '\\' + name;
    if (name.isEmpty() || !glb_blnSecCreateDoc) return Outcome::NotOffered;
    step.receives = step.showsOthers = true;
    const auto after = qScopeGuard([&] { quietly([&] { lookForRemarksOf(step, file); }); });
    if (step.chance.oneIn(2)) {
        step.goesInParts = true;
        step.say("lists " + file);
        Delivery& delivery = step.office.pages().inbound;
        if (!delivery.fnCreateInboundTransmittal("Contractor")) return Outcome::Refused;
        delivery.SetTransInValue("PROJECT", "BRIDGE");
        delivery.receive({file});
        return importReceived(step, delivery);
    }
    DocRecord record = PrepareImportRec(file);
    if (record.DWGNO.isEmpty()) {  // numbered files tell nothing, so he types it
        record = incoming(step);
        record.ISSUE = statusOnArrival(record.ISSUE);
        record.SEEDFILE = file;
    }
    record.PROJECT = "BRIDGE";
    isAboutReceived(step, record);
    step.say("finds " + file);
    return import(step, record);
}

}  // namespace

QList<Deed> deedsOnDeliveries() {
    return {{"receive", 10, receive},
            {"leave a delivery", 3, leaveDelivery},
            {"go on with a delivery", 5, goOnWithDelivery},
            {"import a file", 4, importFile},
            {"collect a revision", 4, collectRevision},
            {"take in a file of the office's", 3, takeInOfficeFile}};
}

}  // namespace life
