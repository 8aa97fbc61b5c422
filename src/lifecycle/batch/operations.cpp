#include "lifecycle/batch/operations.h"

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
#include "foundation/user.h"
#include "lifecycle/archive/archive.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/gates.h"
#include "lifecycle/properties/properties.h"
#include "parts/side_files.h"
#include "platform/files/content.h"
#include "platform/files/file_set.h"
#include "platform/files/files.h"
#include "platform/files/links.h"
#include "platform/values/failure.h"
#include "register/document_files.h"
#include "register/document_marks.h"
#include "register/read.h"
#include "startup/operations.h"

namespace {

BatchOutcome leftOut(const QString& reason) {
    return {.reason = reason};
}

QString fileNameOf(const DocRecord& document, const RelocationOrder& order) {
    if (!order.nameByNumber) return files::cleanName(fnSafeTrim(document.DRGNO));
    return MakeRealFileName({}, fnSafeTrim(document.DWGNO), fnSafeTrim(document.SHEETNO),
                            fnSafeTrim(document.REVDESCRIPTION));
}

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

/// How a document's file was when it went to its medium, and came back, kept beside what went to laptops.
class Departure {
public:
    explicit Departure(const DocRecord& document)
        // It may be archived while it is away, and keeps its number then.
        : m_key({"OFFLINE", isInRegister(document, u"SCAN") ? "SCAN" : "MAIN", document.DWGNO,
                 document.SHEETNO}) {}

    void note(const QString& file) const {
        {
            database::Transaction whole(*m_table);
            m_table->execute("DELETE FROM " + m_table.quoted() + m_ofDocument + m_ofTime, m_key);
            insert({}, QString::number(timeOf(file)));
            whole.commit();
        }
        for (const QString& one : files::set(RemoveExtension(file))) noteContent(one);
    }
    /// Discs that are filled year by year may have an earlier state at the same place. People may have gone
    /// on with the right one there, and media tell the time only roughly.
    [[nodiscard]] bool hadLater(const QString& file) const {
        const qint64 then =
            m_table->value("SELECT [CONTENT] FROM " + m_table.quoted() + m_ofDocument + m_ofTime, m_key)
                .toLongLong();
        constexpr qint64 day = 24 * 60 * 60;
        return then - timeOf(file) > day;
    }

    void noteContent(const QString& file) const {
        if (!isKnown(file)) insert(fnGetFileExt(file), files::contentOf(file));
    }
    /// Whether the document, or what lies beside it, was like that when it went to a medium or came back.
    [[nodiscard]] bool isKnown(const QString& file) const {
        return m_table
            ->value("SELECT 1 FROM " + m_table.quoted() + m_ofDocument + " AND [CONTENT] = ?",
                    m_key + database::Values{files::contentOf(file)})
            .isValid();
    }

    /// False also where an earlier version hasn't noted that.
    [[nodiscard]] bool hasChanged(const QString& file) const {
        const bool isNoted =
            m_table
                ->value("SELECT 1 FROM " + m_table.quoted() + m_ofDocument + " AND [EXT] IS NOT NULL", m_key)
                .isValid();
        return isNoted && !isKnown(file);
    }

private:
    static qint64 timeOf(const QString& file) { return files::modified(file).toSecsSinceEpoch(); }
    void insert(const QVariant& extension, const QString& content) const {
        m_table->execute("INSERT INTO " + m_table.quoted() +
                             " ([SESSION],[DBSOURCE],[DWGNO],[SHEETNO],[EXT],[CONTENT]) VALUES (?,?,?,?,?,?)",
                         m_key + database::Values{extension, content});
    }

    const BorrowedTable m_table{"REMOTEFILES"};
    const database::Values m_key;
    const QString m_ofDocument = " WHERE [SESSION] = ? AND [DBSOURCE] = ? AND [DWGNO] = ? AND [SHEETNO] = ?",
                  m_ofTime = " AND [EXT] IS NULL";
};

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
            !Departure(document).isKnown(wanted + fnSafeTrim(document.EXT)))
            return;
        requireOfficePlace(wanted);
        files::moveSet(wanted, other);
        isFree = true;
    });
    return isFree ? wanted : other;
}

BatchOutcome takeOffline(const DocRecord& document, const RelocationOrder& order, InUseMark& mark) {
    const QString source = fnSafeTrim(document.FILEDESC);
    if (!fnFileExists(source + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " could not be found");
    const QString wanted = fnAddBackslash(order.folder.trimmed()) + fileNameOf(document, order),
                  target = freePlace(document, wanted);
    quietly([&] { Departure(document).note(source + fnSafeTrim(document.EXT)); });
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

/// Puts files of the medium in the place of a document's own. Gives what the person must be told.
QStringList takeBack(const QList<ArrivingFile>& arriving, const DocRecord& document) {
    const QString base = fnSafeTrim(document.FILEDESC), own = document.DWGFILE;
    QStringList places, told;
    for (const ArrivingFile& one : arriving) places += base + one.extension;
    makeProjectFolder(SplitPath(base).folder);
    if (places.contains(own, Qt::CaseInsensitive)) {
        // People may have gone on here, too, where the medium is a removable one.
        if (files::exists(own))
            told += "The earlier file of " + sheetName(document) + " is at " + keepInRecycle(own, document);
        outdatePlot(own, places);
    }
    told += copyOver(arriving, document);
    return told;
}

/// Who has no program for the drawing writes into its .PDF.
bool holdsRemarks(const QString& file) {
    return values::same(GetExtension(file), u".PDF") && hasRemarks(file);
}

struct Returning {
    QList<ArrivingFile> files;  ///< that take the place of those here
    QStringList told;           ///< why others stay on the medium
    QString whyNot;             ///< the document can't return at all
};

/// The files that stayed behind may have been worked on since, markups above all. What was issued, or is
/// being signed, is what lies here: nobody knows what has been done to the copies, or put beside them. People
/// print such a drawing, and write on that. Markups on it go on.
Returning whatReturns(const DocRecord& document) {
    const QString target = fnSafeTrim(document.FILEDESC);
    const bool isFixed = hasFixedStatus(document), isHere = files::exists(document.DWGFILE);
    const QStringList markups = markupExtsBeside(fnSafeTrim(document.LOCATION), fnSafeTrim(document.EXT));
    Returning returning;
    for (const QString& file : files::set(fnSafeTrim(document.LOCATION))) {
        // Whoever had the medium may have made one to private files of this computer.
        if (!files::leadsInto(SplitPath(file).folder, file)) {
            returning.whyNot = file + " is a link to another folder. Put the file itself there, or delete it";
            break;
        }
        const QString extension = fnGetFileExt(file), place = target + extension;
        const bool isOwn = values::same(extension, fnSafeTrim(document.EXT)),
                   isMarkup = markups.contains(extension.mid(1), Qt::CaseInsensitive);
        if (!files::exists(place)) {
            // People erase remarks that have been dealt with, and a draft's go with its issue.
            bool wasErased = false;
            if (isHere) quietly([&] { wasErased = Departure(document).isKnown(file); });
            if (wasErased) continue;
            bool isAnother = false;
            if (isFixed && isOwn) quietly([&] { isAnother = Departure(document).hasChanged(file); });
            if (isAnother)
                returning.told += sheetName(document) + " is " + fnSafeTrim(document.ISSUE) +
                                  ", but has been changed since it went to " + placeElsewhere(document) +
                                  ". Look at it before anybody uses it";
            if (!isFixed || !isHere || isMarkup)
                returning.files.append({file, extension});
            else if (isWorthTelling(file))
                returning.told += sheetName(document) + " is " + fnSafeTrim(document.ISSUE) +
                                  ", so what is new beside it stays at " + file;
            continue;
        }
        if (isFixed && !isMarkup) {
            if (isWorthTelling(file) && isNewerCopy(file, place) && !isCopyOf(file, place))
                returning.told += sheetName(document) + " is " + fnSafeTrim(document.ISSUE) +
                                  ", so its newer file stays at " + file;
        } else if (isNewerCopy(place, file) || isCopyOf(file, place)) {
            // People may have gone on with both, and nobody would look for the other one there.
            if (!isCopyOf(file, place) && (isOwn || isMarkup || holdsRemarks(file)))
                returning.told += sheetName(document) + " has a later " + GetFileNameOfPath(place) +
                                  " here, so the earlier one stays at " + file;
        } else if (isOwn && files::size(file) == 0) {  // the medium was pulled out too early
            returning.whyNot = sheetName(document) + " is empty there, and stays here as it is: " + file;
        } else {
            returning.files.append({file, extension});
        }
    }
    const auto isNewMarkup = [&](const ArrivingFile& one) {
        return isHere && markups.contains(one.extension.mid(1), Qt::CaseInsensitive);
    };
    if (std::ranges::any_of(returning.files, isNewMarkup)) returning.told += noteOnLateMarkups(document);
    QStringList files;
    for (const ArrivingFile& one : std::as_const(returning.files)) files += one.source;
    const QStringList others =
        madeFromOtherState(files, fnSafeTrim(document.LOCATION) + fnSafeTrim(document.EXT), document.DWGFILE);
    returning.files.removeIf([&](const ArrivingFile& one) { return others.contains(one.source); });
    for (const QString& file : others)
        if (holdsRemarks(file))
            returning.told +=
                sheetName(document) + " has been changed here, so the remarks on it stay at " + file;
    const auto isNewList = [&](const ArrivingFile& one) { return isHere && isPartsListFile(one.source); };
    if (std::ranges::any_of(returning.files, isNewList))
        returning.told += noteOnNewParts(GetDocKey(document));
    return returning;
}

BatchOutcome bringOnline(const DocRecord& document, InUseMark& mark) {
    if (!isOffline(document) && fnSafeTrim(document.ONLINE) != u"REMOVABLE") return {};
    const QString source = fnSafeTrim(document.LOCATION), target = fnSafeTrim(document.FILEDESC);
    if (!fnFileExists(source + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " is not at " + placeElsewhere(document));
    bool isEarlier = false;
    quietly([&] { isEarlier = Departure(document).hadLater(source + fnSafeTrim(document.EXT)); });
    if (isEarlier)
        return leftOut(sheetName(document) + " is on another medium, " + fnSafeTrim(document.LOCATIONNOTE) +
                       ". This one has an earlier state of it");
    if (target.isEmpty()) return leftOut(sheetName(document) + " has no place for its files");
    if (isNamedByAnother(document, target) && !holdsOnlyCopies(target, source))
        return leftOut("The place of " + sheetName(document) + " is taken by the file of another document");
    Returning returning;
    try {
        requireOfficePlace(source);
        returning = whatReturns(document);
        if (!returning.whyNot.isEmpty()) return leftOut(returning.whyNot);
        returning.told += takeBack(returning.files, document);
        returning.told.removeAll(QString());
    } catch (const Failure& failure) {
        return leftOut(failure.description());
    }
    quietly([&] {
        if (const QString there = source + fnSafeTrim(document.EXT); isCopyOf(there, document.DWGFILE))
            Departure(document).noteContent(there);
    });
    BatchOutcome outcome = markOnline(mark);
    outcome.remark = returning.told.join("\r\n");
    return outcome;
}

/// For files that people have gone on with where they were. Of one that lies on the medium alone nobody would
/// know any more on which.
BatchOutcome recommission(const DocRecord& document, InUseMark& mark) {
    const bool isAway = isOffline(document) || isOnRemovableMedium(document);
    if (isAway && !fnFileExists(fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " is at " + placeElsewhere(document) +
                       " alone. Bring it online instead");
    return markOnline(mark);
}

/// Nothing when it may be archived.
std::optional<BatchOutcome> refusedArchiving(const DocRecord& document) {
    const QList<Objection> against = objectionsTo(Operation::ArchiveInBatch, document);
    if (against.isEmpty()) return {};
    const Objection& first = against.first();
    if (first.kind == Objection::Workflow) return BatchOutcome{.inWorkflow = true};
    return first.kind == Objection::Register ? BatchOutcome() : leftOut(first.text);
}

BatchOutcome archiveBy(const std::function<bool(DocRecord&)>& archive, DocRecord document) {
    if (const auto refusal = refusedArchiving(document)) return *refusal;
    const bool done = archive(document);
    return {.done = done, .remark = done ? noteOnMissingFile(document) : QString()};
}

BatchOutcome moveToArchive(const DocRecord& document, const RelocationOrder& order) {
    const Archiving how{.fileName = order.nameByNumber ? fileNameOf(document, order) : "",
                        .relations = false,
                        .addedNote = " Moved to Archived "};
    return archiveBy([&](DocRecord& record) { return archiveDocument(record, how); }, document);
}

}  // namespace

QStringList relocationNames() {
    return {"Move Documents Offline", "Bring Documents Online", "Move to Archive Database",
            "Re-commission Documents"};
}

bool fits(Relocation operation, const DocRecord& document) {
    if (operation == Relocation::TakeOffline) return fnSafeTrim(document.ONLINE) == u"ONLINE";
    return operation == Relocation::MoveToArchive ? isInRegister(document, u"MAIN") : isOffline(document);
}

bool checkOrder(const RelocationOrder& order) {
    if (order.operation != Relocation::TakeOffline) return true;
    if (order.note.trimmed().isEmpty()) return !refused("You must specify where the documents are going");
    if (const QString folder = order.folder.trimmed();
        !folder.isEmpty() && files::folderExists(fnAddBackslash(folder)))
        return true;
    ask::message("Offline directory not available", ask::Icon::Critical);
    return false;
}

BatchOutcome relocate(const DocRecord& document, const RelocationOrder& order) {
    if (order.operation == Relocation::MoveToArchive) return moveToArchive(document, order);
    const Operation operation =
        order.operation == Relocation::TakeOffline ? Operation::TakeOffline : Operation::MoveFiles;
    if (const QString objection = objectionTo(operation, document); !objection.isEmpty())
        return leftOut(objection);
    std::optional<InUseMark> mark;
    try {
        mark.emplace(document, QStringList{"ONLINE", "LOCATION", "EXT"});
    } catch (const Failure& failure) {
        return leftOut(failure.description());
    }
    if (order.operation == Relocation::TakeOffline) return takeOffline(document, order, *mark);
    return order.operation == Relocation::BringOnline ? bringOnline(document, *mark)
                                                      : recommission(document, *mark);
}

BatchOutcome moveToProject(const DocRecord& document, const QString& project) {
    if (project == fnSafeTrim(document.PROJECT)) return {};
    if (const QString objection = objectionTo(Operation::MoveFiles, document); !objection.isEmpty())
        return leftOut(objection);
    if (fnSafeTrim(fnGetProjectPath(project).value_or(QString())).isEmpty())
        return leftOut("The project " + project + " has no path");
    if (!fnFileExists(fnSafeTrim(document.FILEDESC) + fnSafeTrim(document.EXT)))
        return leftOut("The file of " + sheetName(document) + " could not be found");
    DocRecord moved = document;
    moved.PROJECT = project;
    if (const QString objection = objectionToNewWorkflow(document, moved); !objection.isEmpty())
        return leftOut(objection);
    const bool done = storeInProject(document, moved);
    return {.done = done, .remark = done ? noteOnChangeLeftBehind(moved) : QString()};
}

BatchOutcome archiveInBatch(const DocRecord& document) {
    return archiveBy(ArchiveDocumentFull, document);
}
