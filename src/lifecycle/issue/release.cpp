#include "lifecycle/issue/release.h"

#include "config/state.h"
#include "docfiles/file_copies.h"
#include "docfiles/numbering.h"
#include "docfiles/numbers.h"
#include "docfiles/orphans.h"
#include "foundation/capitals.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/user.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/joint_transaction.h"
#include "parts/catalogue.h"
#include "parts/document_part.h"
#include "platform/files/files.h"
#include "platform/files/lock.h"
#include "register/activity.h"
#include "register/add_to_desk.h"
#include "register/desk_list.h"
#include "register/doc_fields.h"
#include "register/made_from.h"
#include "register/read.h"
#include "startup/operations.h"

using ask::Icon;

namespace {

const QString heading = QStringLiteral("An error was encountered ");

std::optional<ask::Message> objectionTo(const Release& release) {
    if (const QString against = ::objectionTo(Operation::Release, release.document); !against.isEmpty())
        return ask::Message{against, Icon::Exclamation};
    if (release.reason.trimmed().isEmpty())
        return ask::Message{"You must specify a reason for change", Icon::Information};
    if (release.number.isEmpty())
        return ask::Message{"An update of the Database failed due to an invalid Document Number",
                            Icon::Critical};
    if (const QString tooLong =
            objectionToLength("name in \"Drawn By\"", release.drawnBy.trimmed(), u"DRAWNBY");
        !tooLong.isEmpty())
        return ask::Message{tooLong, Icon::Exclamation};
    return {};
}

bool mayHaveName(const DocRecord& next, const QString& source) {
    if (isNamedByAnother(next, next.FILEDESC)) return false;
    if (holdsOnlyCopies(next.FILEDESC, source)) return true;
    const files::Lock name(next.FILEDESC);
    return mayTakeOverName(next.FILEDESC);
}

/// Nothing when the file's name is another document's, which has been told.
std::optional<DocRecord> successorOf(const DocRecord& old, const Release& release) {
    DocRecord next = madeFrom(old, MadeAs::Revision);
    const PathParts file = SplitPath(fnSafeTrim(old.FILEDESC));
    if (glb_ServerSettings.RealNames) {
        next.DRGNO = GetNewFileNo({}, release.number, fnSafeTrim(old.SHEETNO), release.legend);
        if (next.DRGNO.isEmpty()) return {};
        const QString folder = fnSafeTrim(fnGetProjectPath(fnSafeTrim(old.PROJECT)).value_or(QString()));
        setFileBase(next, (folder.isEmpty() ? file.folder : fnAddBackslash(folder)) + next.DRGNO);
    } else {
        const QString name = files::cleanName(nextNumberedName(file.file, release.revision));
        next.DRGNO = name.mid(1);
        setFileBase(next, file.folder + name);
    }
    next.DWGNO = release.number;
    next.REVDESCRIPTION = release.legend;
    next.REV = release.revision;
    next.TMPOS = fnSafeTrim(old.DWGNO);
    next.ISSUE = "RELEASED_FOR_CHANGE";
    markAsNew(next);
    if (!release.drawnBy.trimmed().isEmpty()) next.DRAWNBY = release.drawnBy.trimmed();
    if (glb_ServerSettings.MapDwgToPartno && !fnSafeTrim(old.PARTNO).isEmpty()) next.PARTNO = release.number;

    if (refused(mayHaveName(next, fnSafeTrim(old.FILEDESC))
                    ? ""
                    : "The filename trying to be used already exists. It is being prevented"))
        return {};
    return next;
}

void inherit(const DocRecord& old, const DocRecord& next, const Release& release) {
    beginRevision(old, next, capitalsOf(release.reason.trimmed()),
                  release.citesNotes ? release.noteNumbers() : QString());
    if (!glb_ServerSettings.PartsEnabled) return;
    const DocKey to = GetDocKey(next);
    // The first sheet that is released makes the next part, and people work on it.
    if (next.PARTNO != old.PARTNO && !isPartOfOtherSheets(to)) PartDupe(fnSafeTrim(old.PARTNO), to.DWGNO);
}

/// A colleague may have corrected a title while the files were copied, which can take long.
void takeOverCorrections(const DocRecord& old, const DocRecord& now, DocRecord& next) {
    const DocRecord before = madeFrom(old, MadeAs::Revision), after = madeFrom(now, MadeAs::Revision);
    for (const DocField& field : docFields())
        if (field.value(before) != field.value(after)) field.set(next, field.value(after));
}

/// Gives the old revision as it is stored now.
DocRecord storeRows(const DocRecord& old, DocRecord& next, const Release& release) {
    const auto number = lockRevisions(next);
    JointTransaction whole({.before = partsDatabase(), .made = GetDocKey(next)});
    DocRecord superseded = old;
    superseded.ISSUE = "ISSUED_";
    superseded = require(changeDocument(old, superseded, {"FILEDESC", "EXT", "ONLINE"}));
    takeOverCorrections(old, superseded, next);
    require(fnSaveDoc(next, SaveMode::New));
    inherit(old, next, release);
    whole.commit();
    return superseded;
}

void showOnDesk(const DocRecord& old, const DocRecord& next) {
    require(addRevisionToDesk(next), "The new version could not be put on the desktop");
    RefreshDesktopRow(old);
    RefreshDesktopRow(next);
}

bool release(const Release& wanted, const std::function<void(const QString&)>& progress) {
    progress("Creating New Version");
    if (const auto objection = objectionTo(wanted)) {
        ask::message(*objection);
        return false;
    }
    DocRecord old = require(changeDocument(wanted.document, wanted.document,
                                           {"ISSUE", "REV", "REVDESCRIPTION", "ONLINE", "USE"}));
    // Whoever comes second is told that, rather than that the next number is taken.
    if (const QString why = objectionToNumber(wanted.number, fnSafeTrim(old.SHEETNO), GetDocKey(old));
        !why.isEmpty()) {
        ask::message(why, Icon::Critical);
        return false;
    }
    progress("Setting new file Name ..");
    auto next = successorOf(old, wanted);
    if (!next) return false;

    progress("Copying document files ...");
    const bool stored = copyThenStore(fnSafeTrim(old.FILEDESC), next->FILEDESC, [&] {
        progress("Updating Central DataBase ....");
        return attempt(
            heading, [&] { old = storeRows(old, *next, wanted); }, Icon::Exclamation);
    });
    if (!stored) return false;
    for (const QString extension : {".ILF", ".DEV"})
        if (!values::same(extension, fnSafeTrim(next->EXT))) fnDeleteFile(next->FILEDESC + extension);

    progress("Adding new version to current desktop ......");
    attempt(
        heading, [&] { showOnDesk(old, *next); }, Icon::Exclamation);
    progress("Adding entry into log .......");
    (void)AddLogEntry(old.DWGNO, fnSafeTrim(old.SHEETNO), old.PARTNO, "Released for change",
                      capitalsOf(wanted.reason.trimmed()));
    progress("New revision created ......");
    return true;
}

}  // namespace

QString Release::noteNumbers() const {
    QStringList numbers;
    for (const auto& note : changeNotes) numbers.append(note.DocId);
    return numbers.join(';');
}

QString Release::noteComments() const {
    QStringList comments;
    for (const auto& note : changeNotes) comments.append(note.ComApply);
    return comments.join(" . ");
}

QString nextNumberedName(const QString& name, int revision) {
    require(name.size() >= 2, "The document has no numbered file name");
    if (revision > 26) return name.chopped(2) + QChar('A' + revision % 26) + QChar('A' - 1 + revision / 26);
    return name.chopped(2) + QChar(name.at(name.size() - 2).unicode() + 1) + name.back();
}

bool Releasedb(const Release& wanted, const std::function<void(const QString&)>& progress) {
    bool done = false;
    attempt(
        heading, [&] { done = release(wanted, progress); }, Icon::Exclamation);
    return done;
}
