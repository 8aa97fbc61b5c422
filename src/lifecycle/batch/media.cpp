#include "lifecycle/batch/media.h"

#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/file_moves.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/numbers.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "foundation/file_helpers.h"
#include "foundation/paths.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/away/returning_files.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/gates.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "register/document_state.h"
#include "register/read.h"
#include "register/remote.h"

namespace {

BatchOutcome storeLocation(InUseMark& mark, const QString& word, const QString& place, const QString& note) {
    try {
        mark.store([&](DocRecord& record) {
            record.ONLINE = word;
            record.LOCATION = place;
            record.LOCATIONNOTE = note;
        });
    } catch (const Failure& failure) {
        return leftOut(failure.description());
    }
    return {.done = true};
}

BatchOutcome markOnline(InUseMark& mark) {
    return storeLocation(mark, "ONLINE", "ONLINE", "n/a");
}

/// It may be archived while it is away, and keeps its number then.
DocKey keyOfTaken(const DocRecord& document) {
    return {document.DWGNO, document.SHEETNO, isInRegister(document, u"SCAN") ? "SCAN" : "MAIN"};
}

/// The document as it lies on its medium.
DocRecord onMedium(DocRecord document) {
    setFileBase(document, fnSafeTrim(document.LOCATION));
    return document;
}

/// What has stayed on media when the document came back, or was taken along again.
class Stayed {
public:
    explicit Stayed(const DocRecord& document)
        : m_key(keyOfTaken(document)), m_files(returnedCopies(mediumSession), m_key) {}

    void note(const WentOut::Contents& contents) { m_files.add(m_key, contents); }
    [[nodiscard]] bool has(const QString& file) const { return m_files.hasHad(m_key, file); }

private:
    const DocKey m_key;
    WentOut m_files;
};

/// Another document may have gone there under the number that this one has now.
bool holdsAnother(const QString& place) {
    return std::ranges::any_of(QStringList{"MAIN", "ARCH", "SCAN"}, [&](const QString& source) {
        const BorrowedTable documents("NEWMAIN", source);
        return documents->read("SELECT 1 FROM " + documents.quoted() + " WHERE [LOCATION] = ?", {place})
            .next();
    });
}

/// What the medium holds under a document's name may be the only copy of another one. What has stayed there
/// when this one came back gives way: people open the file that has the drawing's name, and nobody would look
/// for their work in it.
QString freePlace(const DocRecord& document, const QString& wanted) {
    if (holdsOnlyCopies(wanted, fnSafeTrim(document.FILEDESC))) return wanted;
    const QString other = freeBase(wanted);
    bool isFree = false;
    quietly([&] {
        const auto isLink = [](const QString& file) {
            return !files::leadsInto(SplitPath(file).folder, file);
        };
        if (std::ranges::any_of(files::set(wanted), isLink) || isNamedByAnother(document, wanted) ||
            !Stayed(document).has(wanted + fnSafeTrim(document.EXT)) || holdsAnother(wanted))
            return;
        requireOfficePlace(wanted);
        files::moveSet(wanted, other);
        isFree = true;
    });
    return isFree ? wanted : other;
}

bool isAway(const DocRecord& document) {
    return isOffline(document) || isOnRemovableMedium(document);
}

/// Discs that are filled year by year may have an earlier state at the same place. People may have gone on
/// with the right one there, and media tell the time only roughly.
bool isEarlierState(const QString& file, const WentOut& wentOut) {
    constexpr qint64 day = 24 * 60 * 60;
    return wentOut.writtenAt().isValid() && files::modified(file).secsTo(wentOut.writtenAt()) > day;
}

/// Puts files of the medium in the place of a document's own. Gives what the person must be told.
QStringList takeBack(const ReturningFiles::Work& work, const DocRecord& document) {
    const QString base = fnSafeTrim(document.FILEDESC), own = document.DWGFILE;
    QList<ArrivingFile> arriving;
    QStringList places, told;
    for (const QString& file : work.comes) {
        arriving.append({file, fnGetFileExt(file)});
        places += base + fnGetFileExt(file);
    }
    makeProjectFolder(SplitPath(base).folder);
    if (places.contains(own, Qt::CaseInsensitive)) {
        const QString earlier = files::exists(own) ? keepInRecycle(own, document) : QString();
        // People may have gone on here, too, where the medium is a removable one.
        if (!earlier.isEmpty() && work.rivals.contains(own, Qt::CaseInsensitive))
            told += sheetName(document) + " was changed here, too. That file is at " + earlier;
        outdatePlot(own, places);
        told += takeBackPublishing(document);
    }
    told += copyOver(arriving, document);
    return told;
}

/// What was done there and isn't taken over stays on the medium. Nobody would look for it there.
QStringList whatStays(const ReturningFiles::Work& work, const DocRecord& document) {
    QStringList told = work.heldBack + work.beside;
    for (const QString& file : work.clashes) told += noteOnStaying(document, "its newer file", file);
    const QString there = fnSafeTrim(document.LOCATION);
    const auto isPlot = [&](const QString& file) {
        return values::same(GetExtension(file), u".PDF") && !values::same(fnSafeTrim(document.EXT), u".PDF");
    };
    for (const QString& file : work.rivals)
        if (file.startsWith(there) && (!isPlot(file) || hasRemarks(file)))
            told += sheetName(document) + " has been changed here, too, so the earlier " +
                    GetFileNameOfPath(file) + " stays at " + file;
    return told;
}

/// Whoever had the medium may have made one to private files of this computer.
QString objectionToLinks(const DocRecord& taken) {
    for (const QString& file : files::set(taken.FILEDESC))
        if (!files::leadsInto(SplitPath(file).folder, file))
            return file + " is a link to another folder. Put the file itself there, or delete it";
    return {};
}

}  // namespace

QString fileNameOf(const DocRecord& document, const RelocationOrder& order) {
    if (!order.nameByNumber) return files::cleanName(fnSafeTrim(document.DRGNO));
    return MakeRealFileName({}, fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO),
                            fnSafeTrim(document.REVDESCRIPTION));
}

BatchOutcome takeOffline(const DocRecord& document, const RelocationOrder& order, InUseMark& mark) {
    // Nobody would be led to what has been done there.
    if (isAway(document))
        return leftOut(sheetName(document) + " is at " + placeElsewhere(document) +
                       " already. Bring it online first");
    const QString source = fnSafeTrim(document.FILEDESC);
    if (!fnFileExists(source + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " could not be found");
    const QString wanted = fnAddBackslash(order.folder.trimmed()) + fileNameOf(document, order),
                  target = freePlace(document, wanted);
    quietly([&] {
        const DocKey key = keyOfTaken(document);
        const WentOut::Contents contents = WentOut::contentsOf(filesOf(document));
        WentOut wentOut(mediumSession, key);
        wentOut.forget(key);
        wentOut.add(key, contents);
        wentOut.addWritten(key, files::modified(source + fnSafeTrim(document.EXT)));
        Stayed(document).note(contents);
    });
    BatchOutcome outcome;
    outcome.done = copyThenStore(source, target, [&] {
        outcome =
            storeLocation(mark, order.removable ? "REMOVABLE" : "OFFLINE", target, order.note.trimmed());
        return outcome.done;
    });
    if (outcome.done && target != wanted)
        outcome.remark = sheetName(document) + " is at " + target + fnSafeTrim(document.EXT) +
                         ". Another file has its usual name there";
    return outcome;
}

BatchOutcome bringOnline(const DocRecord& document, InUseMark& mark) {
    if (!isAway(document)) return {};
    const DocRecord taken = onMedium(document);
    const QString target = fnSafeTrim(document.FILEDESC);
    if (!fnFileExists(taken.DWGFILE))
        return leftOut("The file of " + sheetName(document) + " is not at " + placeElsewhere(document));
    if (target.isEmpty()) return leftOut(sheetName(document) + " has no place for its files");
    if (isNamedByAnother(document, target) && !holdsOnlyCopies(target, taken.FILEDESC))
        return leftOut("The place of " + sheetName(document) + " is taken by the file of another document");
    QStringList told;
    try {
        const WentOut wentOut(mediumSession, keyOfTaken(document));
        if (isEarlierState(taken.DWGFILE, wentOut))
            return leftOut(sheetName(document) + " is on another medium, " +
                           fnSafeTrim(document.LOCATIONNOTE) + ". This one has an earlier state of it");
        requireOfficePlace(taken.FILEDESC);
        if (const QString against = objectionToLinks(taken); !against.isEmpty()) return leftOut(against);
        Stayed stayed(document);
        const ReturningFiles files(wentOut,
                                   [&](const DocRecord&, const QString& file) { return stayed.has(file); });
        const ReturningFiles::Work work = files.compare(taken, document);
        if (work.waits) return leftOut(work.heldBack.join("\r\n"));
        told = whatStays(work, document) + work.told + takeBack(work, document);
        told += files.eraseMarkups(taken, document);
        quietly([&] {
            QStringList back = filesOf(taken);
            back.removeIf([&](const QString& file) { return !isCopyOf(file, target + fnGetFileExt(file)); });
            stayed.note(WentOut::contentsOf(back));
        });
    } catch (const Failure& failure) {
        return leftOut(failure.description());
    }
    BatchOutcome outcome = markOnline(mark);
    told.removeAll(QString());
    outcome.remark = told.join("\r\n");
    return outcome;
}

/// For files that people have gone on with where they were. Of one that lies on the medium alone nobody would
/// know any more on which.
BatchOutcome recommission(const DocRecord& document, InUseMark& mark) {
    if (isAway(document) && !fnFileExists(fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " is at " + placeElsewhere(document) +
                       " alone. Bring it online instead");
    return markOnline(mark);
}
