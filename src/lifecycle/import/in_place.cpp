#include "lifecycle/import/in_place.h"

#include <QRegularExpression>
#include <QScopeGuard>

#include "docfiles/application_papers.h"
#include "docfiles/document_moves.h"
#include "docfiles/file_copies.h"
#include "docfiles/in_use_mark.h"
#include "docfiles/incoming_files.h"
#include "docfiles/numbering.h"
#include "docfiles/office_places.h"
#include "docfiles/outdated_files.h"
#include "foundation/db_access.h"
#include "foundation/paths.h"
#include "foundation/read_together.h"
#include "foundation/report.h"
#include "foundation/text.h"
#include "lifecycle/archive/succession.h"
#include "lifecycle/create/arriving_files.h"
#include "lifecycle/create/namesakes.h"
#include "lifecycle/create/pending_document.h"
#include "lifecycle/create/untold_revisions.h"
#include "lifecycle/gates.h"
#include "lifecycle/import/incoming_values.h"
#include "lifecycle/joint_transaction.h"
#include "lifecycle/placed_items.h"
#include "lifecycle/properties/properties.h"
#include "parts/side_files.h"
#include "platform/database/reach.h"
#include "platform/files/files.h"
#include "platform/values/failure.h"
#include "platform/values/values.h"
#include "register/change.h"
#include "register/desk_list.h"
#include "register/doc_fields.h"
#include "register/document_marks.h"
#include "register/history.h"
#include "register/read.h"
#include "register/receipts.h"
#include "startup/operations.h"
#include "viewer/markups.h"

using Next = ImportPlan::Next;

namespace {

QHash<QString, bool>* wantedOfAll = nullptr;  // by their sender and the drawings' author

/// Whether people would take one that lies beside the document for another form of it: a .PDF beside a
/// drawing, or a drawing beside its .PDF.
bool isOtherForm(const ArrivingFile& one, const DocRecord& ours) {
    // That includes an earlier one, .PDF~.
    const auto isPlot = [](const QString& extension) {
        return extension.startsWith(u".PDF", Qt::CaseInsensitive);
    };
    return isPlot(fnSafeTrim(ours.EXT)) ? isPlotted(one.extension) : isPlot(one.extension);
}

/// Once the file lies there, it is too late to find that the document's row can't name its type.
void requireType(const DocRecord& target, const QString& type) {
    const BorrowedTable documents("NEWMAIN", target.DBSOURCE);
    if (const auto column = documents->catalogue().column(documents.name(), "EXT"))
        std::ignore = storedText(*column, type);
}

/// Somebody may have worked on what is replaced. Gives where it is now.
QString keepReplaced(const DocRecord& target, const QString& file) {
    const QString own = fnSafeTrim(target.DWGFILE);
    return !files::exists(own) || isCopyOf(file, own) ? QString() : keepInRecycle(own, target);
}

/// What shows the drawing that came, and not ours: remarks on an earlier revision come with its .PDF. In the
/// place of ours, or beside it, everybody would see the earlier drawing.
bool showsAnotherRevision(const ArrivingFile& one, const DocRecord& incoming, const DocRecord& ours) {
    const bool isOurs =
        mayShowRevision(incoming, ours) || isCopyOf(incoming.SEEDFILE, fnSafeTrim(ours.DWGFILE));
    return !isOurs && isOtherForm(one, ours);
}

/// A consultation gives back our own documents.
bool isReturned(const DocRecord& incoming, const DocRecord& ours) {
    return values::same(fnSafeTrim(incoming.FILEDESC), fnSafeTrim(ours.FILEDESC));
}

/// People print a drawing that they were sent, and write on that. Beside ours, everybody would see it in the
/// drawing's place, or get it with that. Only who has made the drawing also sends other forms of it, and what
/// comes with another state of the drawing shows that.
bool mayHoldRemarks(const ArrivingFile& one, const DocRecord& incoming, const DocRecord& ours) {
    DocRecord alone = ours;
    alone.SEEDFILE = one.source;
    const bool showsOurs =
        values::same(incoming.SEEDFILE, one.source) || isCopyOf(incoming.SEEDFILE, fnSafeTrim(ours.DWGFILE));
    return isReturned(incoming, ours) || !showsOurs || !isOtherTypeOf(ours, alone) ||
           mayBeOursReturned(one.source, ours);
}

/// Also without remarks, a builder's print may show what he has changed.
bool isWantedFrom(const QString& sender, const QString& name, const DocRecord& ours) {
    const QString author = legibleName(fnSafeTrim(ours.DRAWNBY)), both = (sender + '\n' + author).toUpper();
    if (sender.isEmpty() || author.isEmpty() || values::same(sender, author)) return true;
    if (wantedOfAll && wantedOfAll->contains(both)) return wantedOfAll->value(both);
    const bool isWanted = ask::confirmed(name + " may hold remarks or changes: it comes from " + sender +
                                             ", but " + author + " has made " + sheetName(ours) +
                                             ". Everybody would see it in place of that drawing, and get it "
                                             "with the drawing.\r\n\r\nPut what " +
                                             sender + " sends beside the drawings of " + author + " ?",
                                         ask::Icon::Question, ask::productName, 2);
    if (wantedOfAll) wantedOfAll->insert(both, isWanted);
    return isWanted;
}

/// Whoever has no program for markups writes his remarks into the document itself. An earlier revision may
/// have come back as it was sent.
bool isKnown(const QString& file, const DocRecord& incoming, const DocRecord& ours) {
    if (hasBeside(ours, file)) return true;
    return std::ranges::any_of(std::array{"MAIN", "ARCH"}, [&](const char* source) {
        const auto theirs = findDocument(incoming.DWGNO, incoming.SHEETNO, source);
        return theirs && hasBeside(*theirs, file);
    });
}

/// Nobody else can know whether it is the plot of whoever has made the drawing.
bool isWanted(const QString& name, const DocRecord& ours) {
    return ask::confirmed(name + " may hold remarks. Everybody would see it in place of " + sheetName(ours) +
                              ", and get it with that.\r\n\r\nPut it there all the same ?",
                          ask::Icon::Question, ask::productName, 2);
}

/// Whoever has a drawing with its parts list sends both back with his remarks, also when ours have changed
/// since. Parts would be ordered by the earlier list.
bool isOtherPartsList(const ArrivingFile& one, const DocRecord& incoming, const DocRecord& ours) {
    if (!isPartsListFile(one.source) || one.source == incoming.SEEDFILE) return false;
    const QString drawing = RemoveExtension(incoming.SEEDFILE) + fnSafeTrim(ours.EXT);
    return files::exists(drawing) ? !isCopyOf(drawing, fnSafeTrim(ours.DWGFILE))
                                  : !mayShowRevision(incoming, ours);
}

/// Leaves out what nobody should see in the drawing's place. The person is to be told of each that we don't
/// have: somebody may have written his remarks into it.
QStringList leaveOutOtherViews(QList<ArrivingFile>& arriving, const DocRecord& incoming,
                               const DocRecord& ours) {
    QStringList told;
    arriving.removeIf([&](const ArrivingFile& one) {
        if (one.extension.endsWith('~')) return true;  // the plot of an earlier state
        const QString name = nameToShow(one.source);
        if (isOtherPartsList(one, incoming, ours)) {
            if (!isKnown(one.source, incoming, ours))
                told +=
                    name + " lists the parts of another state of " + sheetName(ours) + ", and is left out";
            return true;
        }
        if (showsAnotherRevision(one, incoming, ours)) {
            if (!isKnown(one.source, incoming, ours))
                told += name + " shows revision " + incoming.REVDESCRIPTION +
                        " and is left out. Look for remarks in it";
            return true;
        }
        if (!isOtherForm(one, ours) || hasBeside(ours, one.source)) return false;
        const bool mayGoThere = mayHoldRemarks(one, incoming, ours)
                                    ? !isReturned(incoming, ours) && isWanted(name, ours)
                                    : isWantedFrom(legibleName(fnSafeTrim(incoming.DRAWNBY)), name, ours);
        if (mayGoThere) return false;
        const bool isAlone = one.source == incoming.SEEDFILE || !files::exists(incoming.SEEDFILE);
        told += name + " may hold remarks, and is left out: everybody would see it in place of " +
                sheetName(ours) + ". To keep it, " +
                (isAlone ? QString() : "cancel " + nameToShow(incoming.SEEDFILE) + ", and then ") +
                "choose \"" + solutions::nextSheet + "\" for it";
        return true;
    });
    return told;
}

/// What lies beside a drawing goes out with it. A sender may have put letters there, or programs. Markups of
/// other offices may have figures for an ending, and consultations give remarks back as .RML.
void leaveOutStrangers(QList<ArrivingFile>& arriving, const QString& file, const DocRecord& ours) {
    const QStringList markups = markupExtsBeside(RemoveExtension(file), fnSafeTrim(ours.EXT));
    static const QRegularExpression others(R"(^\.(\d+|RML)$)", QRegularExpression::CaseInsensitiveOption);
    const auto isStrange = [&](const ArrivingFile& one) {
        return !one.extension.contains(others) && !isPartsListFile(one.source) && !isOtherForm(one, ours) &&
               !hasBeside(ours, one.source) && !markups.contains(one.extension.mid(1), Qt::CaseInsensitive);
    };
    QStringList names;
    for (const ArrivingFile& one : std::as_const(arriving))
        if (isStrange(one)) names += nameToShow(one.source);
    if (!names.isEmpty() &&
        !ask::confirmed("These are no markups:\r\n" + names.join("\r\n") + "\r\n\r\nWhoever is sent " +
                            sheetName(ours) + " may also get them. Put them beside it all the same ?",
                        ask::Icon::Question, ask::productName, 2))
        arriving.removeIf(isStrange);
}

}  // namespace

PlotsOfAll::PlotsOfAll() : m_before(std::exchange(wantedOfAll, &m_wanted)) {}

PlotsOfAll::~PlotsOfAll() {
    wantedOfAll = m_before;
}

ImportPlan subImportMarkUpFiles(const DocRecord& incoming, const DocRecord& latest) {
    const QString file = incoming.SEEDFILE, ours = fnSafeTrim(latest.EXT);
    // Who was asked for remarks, or for a parts list, may send that file alone.
    const QStringList drawn = markupExtsBeside(RemoveExtension(file), ours);
    const auto isDrawn = [&](const QString& type) {
        return drawn.contains(type.mid(1), Qt::CaseInsensitive);
    };
    const bool isMarkup =
        isPartsListFile(file) || isOtherTypeOf(latest, incoming) || isDrawn(GetExtension(file));
    QList<ArrivingFile> markups = filesArrivingWith(file);
    QStringList told;
    const auto chosen = [&] {
        requireOfficePlace(fnSafeTrim(latest.FILEDESC));
        markups.removeIf([&](const ArrivingFile& one) {
            const bool isDocument = values::same(one.extension, ours);
            if (isDocument && !isKnown(one.source, incoming, latest))
                told += nameToShow(one.source) +
                        " isn't the file that we have, and is left out. Look for remarks in it";
            return isDocument || isCopyOf(one.source, fnSafeTrim(latest.FILEDESC) + one.extension + '~') ||
                   (!isMarkup && values::same(one.extension, GetExtension(file)) &&
                    !isOtherForm(one, latest));
        });
        told += leaveOutOtherViews(markups, incoming, latest);
        leaveOutStrangers(markups, file, latest);
        return true;
    };
    if (!permitted(Operation::View, latest, chosen)) return ImportPlan::cancelled();
    if (markups.isEmpty())
        return ImportPlan::cancelled(told.isEmpty() ? "There are no mark up files beside\r\n" + file
                                                    : told.join("\r\n"));
    if (!std::ranges::all_of(markups, isOwnMarkup, &ArrivingFile::extension) &&
        refused(objectionTo(Operation::Change, latest)))
        return ImportPlan::cancelled();
    told += noteOnNamesakes(markups, fnSafeTrim(latest.FILEDESC));
    told += copyOver(markups, latest);
    told.removeAll(QString());
    const QString revision = fnSafeTrim(incoming.REVDESCRIPTION);
    if (!values::same(revision, fnSafeTrim(latest.REVDESCRIPTION)) &&
        std::ranges::any_of(markups, isDrawn, &ArrivingFile::extension))
        told += "The remarks on revision " + revision + " are now on " + sheetName(latest) +
                ". Look whether they still hold";
    // A document that has been moved just now may have gone without them.
    if (const ChangeResult same = changeDocument(latest, latest, {"FILEDESC"}); !same)
        throw Failure(same.error);
    RefreshDesktopRow(latest);
    if (!told.isEmpty()) ask::message(told.join("\r\n"), ask::Icon::Information);
    return {Next::Finished, latest};
}

namespace {

/// What has been done before a step is told also if that fails.
template <typename Step>
auto orTell(const QStringList& done, const Step& step) {
    try {
        return step();
    } catch (const Failure& failure) {
        QStringList told = QStringList(failure.description()) + done;
        told.removeAll(QString());
        throw Failure(told.join("\r\n\r\n"), failure.number());
    }
}

/// Whether somebody has sent it to us. Where that was noted, he who took it in may have chosen a paper size.
/// One of ours stays ours when a plot of it has come back in its place, or it was made on a laptop.
bool hasCome(const DocRecord& document) {
    if (document.DSIZE == importedBase) return true;
    bool has = false;
    quietly([&] { has = rowsAreThere({receiptsOf(GetDocKey(document))}).first(); });
    return has;
}

/// Until its row names the new type, the drawing is the one of before, and a plot that has come shows
/// another.
void keepAsEarlierPlot(const DocRecord& drawing, bool mayBeStored) {
    const QString plot = fnSafeTrim(drawing.FILEDESC) + ".PDF";
    quietly([&] {
        // Where nobody knows whether it was stored, the row may name the plot.
        if (mayBeStored && files::exists(plot)) return files::copy(plot, plot + '~');
        outdatePlot(fnSafeTrim(drawing.DWGFILE), {});
    });
}

/// Takes the place of the revision in force. Gives what the user must be told.
QString comeInForce(DocRecord& draft, const DocRecord& inForce, const DocRecord& incoming,
                    const QStringList& together) {
    DocRecord issued = draft;
    takeStatus(issued, incoming);
    issued.APPROVED.clear();  // what was applied for is given at the issue
    const auto now = bringInForce(inForce, draft, issued);
    if (!now) return {};
    draft = *now;
    QString told;
    attempt("Import:", [&] {
        const auto archived = findDocument(inForce.DWGNO, inForce.SHEETNO, "ARCH");
        told = recycleMarkups(draft, archived.value_or(DocRecord()), together);
    });
    return told;
}

/// The files that come to a document, and what they mean for those that are there.
struct Exchange {
    QList<ArrivingFile> arriving;
    QStringList together;      ///< the types of all that one delivery brings
    bool isChanged = false;    ///< the document's own file
    bool isOutdated = false;   ///< what was made from that
    bool givesWay = false;     ///< to a file of its name
    bool hasNewParts = false;  ///< in a parts list beside it
};

Exchange exchangeOf(const DocRecord& incoming, const DocRecord& target, const QStringList& delivered) {
    const QString file = incoming.SEEDFILE;
    Exchange exchange{.arriving = filesToBeginWith(file, fnSafeTrim(target.EXT)), .together = delivered};
    // One delivery may bring a drawing in two types, one after the other.
    if (delivered.isEmpty() || delivered.contains(GetExtension(file), Qt::CaseInsensitive))
        markEarlierFiles(exchange.arriving, GetExtension(file), target);
    for (const ArrivingFile& one : std::as_const(exchange.arriving)) {
        exchange.together += one.extension;
        exchange.hasNewParts |= isPartsListFile(one.source) && !hasBeside(target, one.source);
    }
    exchange.isChanged = !isCopyOf(file, fnSafeTrim(target.DWGFILE));
    exchange.isOutdated = exchange.isChanged && !staysBeside(target, incoming);
    exchange.givesWay = exchange.together.contains(fnSafeTrim(target.EXT), Qt::CaseInsensitive);
    return exchange;
}

/// Gives where the document's own file is now, if it was replaced, and adds what the user must be told.
QString putInPlace(const Exchange& exchange, const QString& file, const DocRecord& target,
                   QStringList& told) {
    if (fnSafeTrim(target.FILEDESC).isEmpty())
        throw Failure(sheetName(target) + " has no place for its files");
    requireOfficePlace(fnSafeTrim(target.FILEDESC));  // before anything is put aside for the new file
    if (exchange.isChanged) told += preventPublishing(target);
    const QString earlier = exchange.givesWay ? keepReplaced(target, file) : QString();
    // The comments of an earlier consultation may still be needed.
    if (!earlier.isEmpty() && isConsultationComments(target))
        told += "The earlier comments are at " + earlier;
    if (exchange.isChanged) outdatePlot(fnSafeTrim(target.DWGFILE), exchange.together);
    told += noteOnNamesakes(exchange.arriving, fnSafeTrim(target.FILEDESC));
    told += orTell(told, [&] { return copyOver(exchange.arriving, target); });
    return earlier;
}

}  // namespace

ImportPlan subImportReplace(const DocRecord& incoming, const DocRecord& target, const QString& conflict,
                            const QStringList& typed, const QStringList& delivered) {
    if (!mayBeSuperseded(target, Operation::ReplaceFile)) return ImportPlan::cancelled();
    const QString file = incoming.SEEDFILE;
    if (!files::exists(file)) throw Failure("File not found: " + file, failures::fileNotFound);
    requireType(target, GetExtension(file));

    const Replacing how = replacingBy(incoming, target);
    InUseMark mark(target, {"ISSUE", "ONLINE", "EXT", "CHECKED"});
    if (!hasToldFile(target, conflict))
        throw Failure("Somebody has stored " + sheetName(target) +
                      " meanwhile.\r\nLook at it before you replace its file");
    const Exchange exchange = exchangeOf(incoming, target, delivered);
    QStringList kept;
    const QString earlier = putInPlace(exchange, file, target, kept);
    QStringList inPlace = typed;
    const bool moves = inPlace.removeAll("PROJECT") > 0;
    const auto change = [&](DocRecord& record) {
        takeFile(record, incoming);
        record.NOTES = notesWithOurs(incoming, record);
        takeTyped(record, incoming, inPlace);
        if (how.takesStatus && !how.inForce) takeStatus(record, incoming);
    };
    const auto store = [&] {
        const auto revisions = lockRevisions(target);
        return mark.store(change, [&](const DocRecord& stored) {
            requirePlaceInForce(stored);
            if (!isIssued(stored)) return;
            (void)addIssueStep(stored);
            if (isIssued(target)) return;
            succeedArchived(stored);
            recipientsWaitAgain(stored);
        });
    };
    const database::Doubt doubt;
    auto unstored = qScopeGuard([&] {
        if (!exchange.givesWay && exchange.isOutdated) keepAsEarlierPlot(target, bool(doubt));
    });
    // Whoever has worked on it would go on with the other file, as nobody knows that it has come.
    const QString exchanged = earlier.isEmpty() ? QString()
                                                : "The new file is in the place of " + sheetName(target) +
                                                      " already. The earlier one is at " + earlier;
    DocRecord replaced = orTell(kept + QStringList{exchanged}, store);
    unstored.dismiss();
    if (exchange.hasNewParts) kept += noteOnNewParts(GetDocKey(replaced));
    if (exchange.isOutdated) {
        kept += recycleEarlierType(target, replaced, exchange.together);
        // Of our own .PDF, they are what it was made from.
        if (hasCome(target)) kept += recycleDrawingsOf(replaced, exchange.together);
    }
    if (how.inForce) kept += comeInForce(replaced, *how.inForce, incoming, exchange.together);
    if (DocRecord moved = replaced; moves) {
        moved.PROJECT = incoming.PROJECT;
        if (subSaveDocProperties(replaced, moved)) replaced = moved;
    }
    if (!isIssued(target)) itemsFollowFromArchive(replaced);
    RefreshDesktopRow(replaced);
    kept.removeAll(QString());
    if (!kept.isEmpty()) ask::message(kept.join("\r\n"), ask::Icon::Information);
    return {Next::Finished, replaced};
}
